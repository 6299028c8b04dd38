/** The import sheet's second step: checking the columns, with the results below them. */
import { h, nodes, type Child } from '../../../core/base/element';
import { count } from '../../../core/base/text';
import { button, labelled } from '../../../core/ui/components';
import { facts } from '../../../core/ui/facts';
import { announce } from '../../../core/ui/messages';
import { sheetFoot } from '../../../core/ui/sheet';
import { guardDoubleTap } from '../../../core/ui/tap-guard';
import { LIMITS } from '../../../formats/table';
import { planCounts } from './plan';
import { results } from './results';
import type { ImportReview } from './review';
import { selectBox } from './select-box';
import { TARGETS, type Target } from './targets';
import { addButtonLabel, columnLetters, countsSentence, formatNumber, shortenedText } from './wording';

interface PreviewActions {
  /** Resolves to 'no-room' when the list doesn't fit on the device. */
  add(): Promise<'no-room' | undefined>;
  back(): void;
  cancel(): void;
}

/** @param focus The `data-fk` of the control to focus. The step's heading by default. */
export function preview(
  host: HTMLElement,
  review: ImportReview,
  actions: PreviewActions,
  focus = 'import-heading',
): void {
  const resultsHost = h('div', { class: 'import-results' });
  const counts = h('p', { class: 'import-counts', role: 'status' });
  const noRoom = h('p', { class: 'warn', role: 'alert', hidden: true });
  const addButton = button('', add, 'primary');

  async function add(): Promise<void> {
    if ((await actions.add()) !== 'no-room') return;
    noRoom.textContent =
      'This list is bigger than the space Zarn has on this device, so nothing was added. Import it in parts, or leave out a column such as Notes.';
    noRoom.hidden = false;
    noRoom.scrollIntoView({ block: 'nearest' });
  }

  function tally(): void {
    const planned = planCounts(review.plan);
    counts.textContent = countsSentence(planned);
    addButton.textContent = addButtonLabel(planned);
    addButton.disabled = planned.add + planned.update === 0;
  }

  function paint(): void {
    noRoom.hidden = true;
    resultsHost.replaceChildren(...nodes(results(review, { paint, tally })));
    tally();
  }

  paint();
  host.replaceChildren(
    ...nodes(
      source(review, key => preview(host, review, actions, key)),
      columnBoxes(review, paint),
      resultsHost,
      counts,
      noRoom,
      // After Add or "Choose another list", an Undo button can appear in the same place. A double tap would press it.
      guardDoubleTap(
        sheetFoot(addButton, button('Choose another list', actions.back), button('Cancel', actions.cancel)),
      ),
    ),
  );
  if (focus === 'import-heading') host.parentElement?.scrollTo(0, 0);
  host.querySelector<HTMLElement>(`[data-fk="${focus}"]`)?.focus({ preventScroll: true });
}

/** Says what was read, and offers the choices that change which columns there are. */
function source(review: ImportReview, rerender: (focus: string) => void): Child {
  const { table, sheet, layout, rowWord } = review;
  const under = layout.header && !layout.list ? ' under the headings' : '';
  const sheetOptions = table.sheets.map(
    ({ name, rows }, index) => [index, `${shortenedText(name, 40)} (${count(rows.length, 'row')})`] as const,
  );
  const chooseSheet = (index: number): void => {
    review.chooseSheet(index);
    rerender('import-sheet');
  };
  const toggleHeadings = (): void => {
    review.useHeadings(!layout.header);
    rerender('import-headings');
  };
  return h(
    'div',
    { class: 'import-source' },
    h('h3', { tabIndex: -1, 'data-fk': 'import-heading' }, 'Check the columns'),
    h(
      'p',
      { class: 'muted' },
      `${shortenedText(table.name, 60)}: ${count(layout.body.length, rowWord)}${under}.`,
    ),
    sheet.truncated &&
      h(
        'p',
        { class: 'warn mild' },
        `This list is longer than Zarn reads in one go: only its first ${formatNumber(LIMITS.rows)} rows are here. Import the rest from a second file.`,
      ),
    sheetOptions.length > 1 &&
      labelled(
        'Sheet: ',
        selectBox(sheetOptions, table.sheets.indexOf(sheet), chooseSheet, { 'data-fk': 'import-sheet' }),
      ),
    !layout.list &&
      h(
        'label',
        { class: 'check' },
        h('input', {
          type: 'checkbox',
          checked: layout.header,
          'data-fk': 'import-headings',
          onchange: toggleHeadings,
        }),
        h('span', null, 'The first row holds the headings'),
      ),
  );
}

/** The boxes are updated in place when a target changes, so that the focus stays in the select. */
function columnBoxes(review: ImportReview, onChange: () => void): Child {
  const { layout, live, targets } = review;
  const boxes = live.map(column => {
    const heading = shortenedText(layout.head?.[column] ?? '', 60) || `Column ${columnLetters(column)}`;
    const select = selectBox(TARGETS, targets[column] ?? '', target => setCol(column, target), {
      'aria-label': `What the column “${heading}” is`,
    });
    const examples = review.examples(column).map(example => shortenedText(example, 28));
    const box = h(
      'div',
      { class: targets[column] ? 'import-column' : 'import-column skipped' },
      h('b', null, heading),
      h('span', { class: 'muted small' }, facts(...examples)),
      select,
    );
    return { column, heading, select, box };
  });

  function setCol(changed: number, target: Target): void {
    const displaced = review.setTarget(changed, target);
    for (const { column, heading, select, box } of boxes) {
      select.value = targets[column] ?? '';
      box.classList.toggle('skipped', !targets[column]);
      if (displaced.includes(column)) announce(`“${heading}” is now skipped: only one column can be that.`);
    }
    onChange();
  }

  const empty = layout.width - live.length;
  return h(
    'div',
    { class: 'stack' },
    h(
      'p',
      { class: 'hint' },
      'This is what Zarn takes each column for. Change any it has wrong, or set it to Skip.',
    ),
    h(
      'div',
      { class: 'import-columns' },
      boxes.map(({ box }) => box),
    ),
    empty > 0 &&
      h('p', { class: 'hint' }, `${count(empty, 'empty column')} ${empty === 1 ? 'is' : 'are'} not shown.`),
  );
}
