/** The call sheet as one element tree, for the page, the printout and the saved web page. With `edit`, it is the editor. */
import { fmtShort } from '../../core/base/dates';
import { typedText, withFooter } from '../../core/base/document-parts';
import { h, type Child } from '../../core/base/element';
import { OUTSIDE_LINK, telUrl } from '../../core/base/links';
import { facts } from '../../core/ui/facts';
import type { Booking } from '../../core/store/model';
import { CHECK_NOTICE } from './check-notice';
import { holdsOneNumber, withContactLinks } from './contact-links';
import { callSheetData, type CallSheetData } from './data';
import {
  callTimeInput,
  fieldRow,
  hint,
  includeToggles,
  scheduleEditor,
  timeInput,
  type EditHooks,
  type Editing,
} from './inputs';
import { dateLabel, footerLine, versionLabel } from './labels';
import {
  COLUMNS,
  isShown,
  outline,
  timeBoxes,
  type OutlineBlock,
  type OutlineRow,
  type SheetSection,
  type OutlineTable,
} from './outline';
import { INCLUDE, sheetOf, type FullCallSheet } from './stored-sheet';

interface DocOptions {
  /**
   * When left out, the sheet comes from `sheetOf(booking)`.
   */
  cs?: FullCallSheet;
  crewCall?: Record<string, string>;
  /** Adds advice for the user, which the sheet's readers must not see. */
  inApp?: boolean;
  /** Turns on edit mode. Inputs write into `cs` and `crewCall`; nothing is saved here. */
  edit?: EditHooks;
}

/**
 * Builds the whole sheet in one pass: `callSheetData` gathers the facts, `outline` orders them
 * into sections, and each section becomes either text or inputs. An editor has to pass its own
 * `cs` and `crewCall`. The default `crewCall` is a copy, so typing into it would not reach the
 * caller's draft.
 */
export function renderDoc(
  booking: Booking,
  { cs = sheetOf(booking), crewCall = { ...booking.crewCall }, inApp = false, edit }: DocOptions = {},
): HTMLElement {
  // Holds the same `cs` and `crewCall` objects that the caller passed, so what the inputs write
  // lands in the draft. It stays undefined without `edit`, and the code below tests it to tell
  // editing from reading.
  const editing = edit && { ...edit, booking, cs, crewCall };
  // The flags decide what is sent. The editor shows everything.
  const data = callSheetData(booking, editing ? { ...cs, include: INCLUDE } : cs, crewCall);
  // An empty box comes back falsy, so the strip of times is dropped below when no box has anything
  // to show.
  const times = timeBoxes(data).map(box => timeBox(box, editing));
  return h(
    'article',
    { class: 'cs-doc' },
    h(
      'header',
      { class: 'cs-head' },
      h(
        'div',
        null,
        h('div', { class: 'cs-brand' }, data.producer),
        h('div', { class: 'cs-kicker' }, 'CALL SHEET'),
      ),
      h('div', { class: 'cs-when' }, h('b', null, dateLabel(booking, fmtShort)), versionLabel(cs)),
    ),
    h('h2', null, booking.title),
    booking.client && h('p', { class: 'cs-sub' }, booking.client),
    editing && includeToggles(editing),
    times.some(Boolean) && h('div', { class: 'cs-times' }, times),
    withFooter(
      outline(data).map(section => {
        const content = editing
          ? editableContent(section, data, editing)
          : sectionContent(section, data, inApp);
        // A section without content loses its heading too.
        return content.length > 0 && h('section', { class: 'cs-sec' }, h('h4', null, section.title), content);
      }),
      facts(footerLine(data.producerLine)),
      !editing && h('p', { class: 'cs-check' }, CHECK_NOTICE),
    ),
  );
}

/**
 * While editing, a box with a `field` is an input even when its time is empty, since it could not
 * be filled in otherwise. In any other case an empty `text` removes the box together with its
 * label.
 */
function timeBox({ label, text, field }: OutlineRow, editing?: Editing): Child {
  const value = editing && field ? timeInput(editing, field, label) : text && h('b', null, text);
  return value && h('div', { class: 'cs-time' }, h('span', null, label), value);
}

function sectionContent({ id, blocks }: SheetSection, { crew }: CallSheetData, inApp: boolean): Child[] {
  // This must come before the blocks are filtered, or a booking without crew would lose the
  // section instead of saying so. The advice to add people is only for the user.
  if (id === 'crew' && !crew.length)
    return [
      h(
        'p',
        null,
        'No crew assigned yet.',
        inApp && ' Add people on the booking and they appear here with their call times.',
      ),
    ];
  return blocks.filter(isShown).map(renderBlock);
}

function editableContent(section: SheetSection, data: CallSheetData, editing: Editing): Child[] {
  const { id, blocks } = section;
  // The schedule is editable even when it has no lines, because the button that adds the first one
  // is inside the editor.
  if (id === 'schedule') return [scheduleEditor(editing)];
  // Blocks with a `field` become inputs whether or not they are filled. The others follow the same
  // `isShown` test as the finished sheet.
  if (id === 'contacts' || id === 'notes')
    return blocks.map(block =>
      block.type !== 'table' && block.field
        ? fieldRow(editing, block.field)
        : isShown(block) && renderBlock(block),
    );
  const [first] = blocks;
  // Inputs are matched to table rows by position, so the rows must be in the order of `data.crew`.
  // With no crew, the code falls through to the message in `sectionContent`.
  if (id === 'crew' && first?.type === 'table' && data.crew.length)
    return [
      renderTable(
        first,
        data.crew.map(person => callTimeInput(editing, person)),
      ),
      hint('A blank call time means the general call.'),
    ];
  const content = sectionContent(section, data, true);
  return id === 'scenes' && content.length
    ? [content, hint('From the stripboard: arrange the scenes there.')]
    : content;
}

/**
 * Each fact is searched for contacts on its own, so a link can't run across a separator.
 */
const linkedFacts = (text: string): Child[] => facts(...text.split(' · ').map(withContactLinks));

function renderBlock(block: OutlineBlock): HTMLElement {
  switch (block.type) {
    // A row with an `href` is one link as a whole, so its text isn't searched for contacts.
    case 'row': {
      const { label, text, href } = block;
      return h(
        'div',
        { class: href ? 'cs-kv on-screen' : 'cs-kv' },
        h('span', null, label),
        h('b', null, href ? h('a', { href, ...OUTSIDE_LINK }, text) : linkedFacts(text)),
      );
    }
    case 'table':
      return renderTable(block);
    case 'typed':
      return typedText(block.text, withContactLinks(block.text));
    default:
      return h('p', { class: block.type === 'day' && 'cs-day' }, linkedFacts(block.text));
  }
}

/** @param callInputs one input per row, which replaces the text in the "Call" column */
function renderTable({ name, rows }: OutlineTable, callInputs: HTMLElement[] = []): HTMLElement {
  // The key order of `COLUMNS[name]` is the column order, and the cells of each row must follow
  // it.
  const titles = Object.keys(COLUMNS[name]);
  // An input wins in the "Call" column. A phone cell that holds one number becomes a single call
  // link, and other text has its contacts linked where they occur.
  const cell = (text: string, row: number, title?: string): HTMLElement =>
    h(
      'td',
      { class: (title === 'Phone' || title === 'Email') && 'free' },
      (title === 'Call' && callInputs[row]) ||
        (title === 'Phone' && holdsOneNumber(text)
          ? h('a', { href: telUrl(text) }, text)
          : withContactLinks(text)),
    );
  return h(
    'table',
    { class: `cs-${name}` },
    h(
      'thead',
      null,
      h(
        'tr',
        null,
        titles.map(title => h('th', null, title)),
      ),
    ),
    h(
      'tbody',
      null,
      rows.map((cells, row) =>
        h(
          'tr',
          null,
          cells.map((text, column) => cell(text, row, titles[column])),
        ),
      ),
    ),
  );
}
