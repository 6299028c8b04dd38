/** Shows what the import would do with the columns as they stand. */
import { h, type Child } from '../../../core/base/element';
import { capitalise, count } from '../../../core/base/text';
import { currency } from '../../../core/store/queries';
import { block, row, rowList, rowNote } from '../../../core/ui/block';
import { labelled, pill } from '../../../core/ui/components';
import { facts } from '../../../core/ui/facts';
import type { BuildResult } from './build-items';
import type { IncomingItem } from './incoming';
import { ACTIONS, type Action, type PlanRow } from './plan';
import { previewItems } from './preview-items';
import type { ImportReview } from './review';
import type { LoneWordChoice } from './row-kinds';
import { selectBox } from './select-box';
import {
  categoriesSentence,
  formatNumber,
  itemFacts,
  passedOverSentence,
  shortenedText,
  SHOWN,
  type RowWord,
} from './wording';

interface Refresh {
  /** Renders the results again. */
  paint: () => void;
  /** Updates only the counts. */
  tally: () => void;
}

const MOST_PROBLEMS_OPEN = 6;

const LONE_CHOICES: [LoneWordChoice, string][] = [
  ['auto', 'Headings only where written as one'],
  ['headings', 'Group headings, not items'],
  ['items', 'Items of their own'],
];

export function results(review: ImportReview, { paint, tally }: Refresh): Child {
  const { build, rowWord } = review;
  const ownSign = currency().trim();
  const foreignSign = build.items.length > 0 && build.currency !== ownSign && build.currency;
  const categories = categoriesSentence(build);
  const passedOver = passedOverSentence(build, rowWord);
  return [
    foundItems(build, rowWord),
    foreignSign &&
      h(
        'p',
        { class: 'warn mild' },
        `The values in this list are in ${foreignSign}. Zarn keeps the numbers as they are and shows them with your own currency sign (${ownSign}): nothing is converted.`,
      ),
    categories && h('p', { class: 'small' }, h('b', null, 'Categories: '), categories),
    review.duplicates.length > 0 && duplicates(review, tally),
    build.problems.length > 0 && problems(review),
    build.lone.rows > 0 && loneChoice(review, paint),
    build.lone.rows > 1 &&
      review.layout.list &&
      h(
        'p',
        { class: 'hint' },
        'To change a single line, edit the list: 1x before a line makes it an item, and a colon after it makes it a heading.',
      ),
    passedOver && h('p', { class: 'hint' }, passedOver),
  ];
}

function group(name: string, title: string, ...rows: Child[]): HTMLElement {
  return h('div', { role: 'group', 'aria-label': name }, block({ title, level: 3 }, rows));
}

const itemLine = (item: IncomingItem, source = ''): Child => [
  h('b', null, item.name, Number(item.qty) > 1 && h('span', { class: 'import-qty' }, ` × ${item.qty}`)),
  h('p', { class: 'small' }, facts(source, ...itemFacts(item))),
  item.notes && h('p', { class: 'muted as-typed' }, shortenedText(item.notes, 160)),
];

function foundItems(build: BuildResult, rowWord: RowWord): HTMLElement {
  const total = build.items.length;
  if (!total)
    return h(
      'p',
      { class: 'warn' },
      'No items come out of these columns. One of them has to be the Name, or a Make and a Model.',
    );
  const all = total <= SHOWN.items;
  let title = total === 1 ? 'The item found' : `The ${total} items found`;
  if (!all) title = `${SHOWN.items} of the ${formatNumber(total)} items found`;
  const lines = previewItems(build, SHOWN.items).map(({ item, n, doubt }) =>
    row(
      itemLine(item, all ? '' : `${capitalise(rowWord)} ${formatNumber(n)}`),
      doubt && h('p', { class: 'small' }, pill('Check', 'pending'), ' ', capitalise(doubt)),
    ),
  );
  return group(
    'Items found',
    title,
    !all && rowNote('From the whole list, with any doubtful ones first.'),
    rowList(lines),
  );
}

function duplicates(review: ImportReview, tally: () => void): HTMLElement {
  const all = review.duplicates;
  const single = all.length === 1 ? all[0] : undefined;
  const listed = all.slice(0, SHOWN.duplicates).map(duplicate => {
    const choose = (action: Action): void => {
      review.chooseFor(duplicate, action);
      tally();
    };
    const { item, action } = duplicate.row;
    const select = single
      ? null
      : selectBox(ACTIONS, action, choose, { 'aria-label': `What to do with ${item.name}` });
    return {
      select,
      line: row(itemLine(item), h('p', { class: 'muted' }, matchReason(duplicate.row)), select),
    };
  });
  const chooseForAll = (action: Action): void => {
    review.chooseForAll(action);
    for (const { select } of listed) if (select) select.value = action;
    tally();
  };
  // A lone duplicate has no select of its own, but may still carry a choice from before the columns changed.
  const forAll = selectBox(ACTIONS, single?.row.action ?? review.everyDuplicate, chooseForAll, {
    'aria-label': `What to do with ${single?.row.item.name ?? 'every item you already have'}`,
  });
  const unlisted = all.length - listed.length;
  return group(
    'Items you already have',
    `Already in your Equipment (${formatNumber(all.length)})`,
    row(labelled(single ? 'What to do with it: ' : 'All of these: ', forAll)),
    rowList(listed.map(({ line }) => line)),
    unlisted > 0 && rowNote(`And ${formatNumber(unlisted)} more, which follow “All of these”.`),
  );
}

function matchReason({ why, match }: PlanRow): string {
  const name = match?.name ?? '';
  if (why === 'serial') return `Same serial number as your “${name}”`;
  if (why === 'name') return `Same name as your “${name}”, and neither has a serial number`;
  return `The same item as your “${name}”`;
}

function problems({ build, rowWord }: ImportReview): HTMLElement {
  const total = build.problems.length;
  const listed = build.problems
    .slice(0, SHOWN.problems)
    .map(({ n, text }) => h('li', null, h('b', null, `${capitalise(rowWord)} ${n}: `), text));
  return h(
    'details',
    { class: 'fold import-problems', open: total <= MOST_PROBLEMS_OPEN },
    h('summary', null, h('b', null, `${count(total, rowWord)} to look at`)),
    h(
      'div',
      { class: 'fold-body small' },
      h('ul', { class: 'list' }, listed),
      total > listed.length && h('p', { class: 'muted' }, `And ${formatNumber(total - listed.length)} more.`),
    ),
  );
}

function loneChoice(review: ImportReview, paint: () => void): HTMLElement {
  const { rows, headings, example } = review.build.lone;
  const taken = headings === rows ? 'headings' : headings ? 'auto' : 'items';
  const choose = (lone: LoneWordChoice): void => {
    const host = select.closest('.import-results');
    review.setLone(lone);
    paint();
    host?.querySelector<HTMLElement>('[data-fk="import-lone"]')?.focus();
  };
  const options = LONE_CHOICES.filter(([choice]) => choice !== 'auto' || taken === 'auto');
  const select = selectBox(options, taken, choose, { 'data-fk': 'import-lone' });
  return labelled(`${count(rows, review.rowWord)} with only a name, such as “${example}”: `, select);
}
