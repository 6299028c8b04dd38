/** The search panel: a search box, the results by page, and the keyboard's way through them. */
import { h, nodes } from '../../core/base/element';
import { count, groupBy } from '../../core/base/text';
import { revision, subscribe } from '../../core/store/database';
import { iconButton } from '../../core/ui/components';
import { sidewaysRow } from '../../core/ui/control-rows';
import { holdPageStill, onBackdropClick, settleApp } from '../../core/ui/cover';
import { announce, toast } from '../../core/ui/messages';
import { withMarks } from '../../core/ui/marks';
import { updateChildren } from '../../core/ui/redraw';
import { keepTabInside } from '../../core/ui/sheet';
import { dropDoubleClick } from '../../core/ui/tap-guard';
import { GROUPS, type GroupId } from './entry';
import { foundElsewhere, howToSearch, nothingFound, nothingToSearch } from './explanations';
import { find, forgetIndex, fresh } from './find';
import type { SearchResult, SearchTerm } from './match';
import { reach } from './open-result';
import { resultRow } from './result-row';
import './search.css';
import { isSearchShortcut } from './shortcut';

/** How many results each page shows while all pages are shown. */
const PER_GROUP = 5;
/** How many results are added at a time while one page is chosen. */
const PAGE = 60;

const TYPING_PAUSE_MS = 120;
const CHANGE_PAUSE_MS = 150;
/** Announcing every letter's results would talk over the typing. */
const ANNOUNCE_PAUSE_MS = 500;

/** The chosen page, or an empty string for all. */
type Filter = GroupId | '';

const LABELS = new Map<Filter, string>([['', 'All'], ...GROUPS.map(({ id, label }) => [id, label] as const)]);
const labelOf = (id: Filter): string => LABELS.get(id) ?? '';

const results = (amount: number): string => count(amount, 'result');

interface Row {
  el: HTMLElement;
  choose: () => void;
}

/** The results of one page. */
interface Group {
  el: HTMLElement;
  rows: Row[];
}

// ---- State ----

let open = false;
/** Whether the panel is open only for a walkthrough to point at, and isn't interactive. */
let shown = false;
let filter: Filter = '';
let limit = PAGE;
let rows: Row[] = [];
/** The index of the marked row, or -1. */
let active = -1;
/** The text that the results belong to. */
let searched = '';
let searchedRevision = -1;
/** Where the list was when the panel was closed, for returning to the same results. */
let place: { text: string; filter: Filter; limit: number; top: number } | null = null;
let opener: HTMLElement | null = null;
let runTimer = 0;
let announceTimer = 0;
let stopWatching: (() => void) | null = null;

// ---- Elements ----

const status = h('p', { id: 'searchStatus', class: 'search-status' });
const list = h('div', {
  id: 'searchList',
  class: 'search-list',
  role: 'listbox',
  'aria-label': 'Search results',
});
const field = h('input', {
  id: 'searchInput',
  type: 'text',
  role: 'combobox',
  placeholder: 'Search everything…',
  'aria-label': 'Search everything in Zarn',
  'aria-autocomplete': 'list',
  'aria-controls': list.id,
  'aria-describedby': status.id,
  'aria-expanded': 'false',
  autocomplete: 'off',
  autocapitalize: 'off',
  enterKeyHint: 'search',
  oninput: () => runIn(TYPING_PAUSE_MS),
});
field.spellcheck = false;
field.setAttribute('autocorrect', 'off');

const chips = sidewaysRow('chips search-chips', 'Show results from', []);
const blank = h('div', { class: 'search-blank' });
const panel = h(
  'div',
  { id: 'search', class: 'search-panel', role: 'dialog', 'aria-modal': true, 'aria-label': 'Search' },
  h(
    'div',
    { class: 'search-head' },
    h('span', { 'aria-hidden': true }, withMarks('⌕')),
    field,
    iconButton('✕', 'Close search', () => closeSearch()),
  ),
  chips,
  status,
  list,
  blank,
);
const back = h('div', { id: 'searchBack', class: 'search-back', hidden: true }, panel);

onBackdropClick(back, () => closeSearch());
holdPageStill(back, '.search-list, .search-chips, .search-blank');
// Keep the focus in the box, so that typing and the arrow keys go on after a press on the list.
list.addEventListener('mousedown', event => event.preventDefault());
// On a phone, the keyboard covers half of the results.
list.addEventListener('touchstart', () => field.blur(), { passive: true });

// ---- Opening and closing ----

export const isOpen = (): boolean => open;

/**
 * @param options.show opens the panel for a walkthrough to point at
 * @param options.query the text to put in the box. The last one stays if omitted.
 */
export function openSearch({ show = false, query }: { show?: boolean; query?: string } = {}): void {
  if (open && shown === show) {
    if (!show) field.focus({ preventScroll: true });
    else if (query !== undefined && query !== field.value) searchFor(query);
    return;
  }
  closeSearch();
  const app = document.getElementById('app');
  // A sheet or the lock screen may have opened while this module was loading.
  if (app?.inert && !show) return;

  open = true;
  shown = show;
  opener = document.activeElement instanceof HTMLElement ? document.activeElement : null;
  if (!back.isConnected) document.body.append(back);
  back.classList.toggle('shown', show);
  back.inert = show;
  back.hidden = false;
  document.getElementById('searchBtn')?.setAttribute('aria-expanded', 'true');
  document.body.classList.add('search-open');
  settleApp();
  if (show) return searchFor(query ?? field.value);

  if (query !== undefined) field.value = query;
  if (field.value !== searched) filter = '';
  const same = place?.text === field.value && place.filter === filter ? place : null;
  limit = same?.limit ?? PAGE;
  run();
  list.scrollTop = same?.top ?? 0;
  stopWatching = subscribe(() => {
    if (searchedRevision !== revision()) runIn(CHANGE_PAUSE_MS);
  });
  document.addEventListener('keydown', keys, true);
  field.focus({ preventScroll: true });
  // More may follow a text that was typed while the panel was loading.
  if (query === undefined) field.select();
}

/** Searches for a text that wasn't typed. */
function searchFor(text: string): void {
  field.value = text;
  filter = '';
  limit = PAGE;
  run();
}

/** @param forget whether to drop what was typed and found, as the lock requires */
export function closeSearch(forget = false): void {
  if (open) {
    place = shown ? null : { text: field.value, filter, limit, top: list.scrollTop };
    open = false;
    clearTimeout(runTimer);
    clearTimeout(announceTimer);
    stopWatching?.();
    stopWatching = null;
    document.removeEventListener('keydown', keys, true);
    back.hidden = true;
    back.inert = false;
    back.classList.remove('shown');
    document.getElementById('searchBtn')?.setAttribute('aria-expanded', 'false');
    document.body.classList.remove('search-open');
    settleApp();
    if (shown) field.value = filter = '';
    else {
      restoreFocus();
      // The second click of a double click would hit the page behind.
      dropDoubleClick();
    }
  }
  if (!forget) return;
  forgetIndex();
  place = null;
  field.value = searched = filter = '';
  showRows([]);
  for (const part of [chips, status, blank]) part.replaceChildren();
}

function restoreFocus(): void {
  const button = document.getElementById('searchBtn');
  const target = opener?.isConnected && opener !== document.body ? opener : button;
  opener = null;
  target?.focus({ preventScroll: true });
  // The opener may have been hidden or disabled meanwhile.
  if (document.activeElement !== target) button?.focus({ preventScroll: true });
}

// ---- Searching ----

function runIn(pause: number): void {
  clearTimeout(runTimer);
  runTimer = window.setTimeout(run, pause);
}

/** The results by page, in the order of each page's best result. */
type Found = ReadonlyMap<GroupId, readonly SearchResult[]>;

function run(): void {
  clearTimeout(runTimer);
  clearTimeout(announceTimer);
  const { terms, results: all } = find(field.value);
  const { rev, groups, entries } = fresh();
  const found: Found = groupBy(all, ({ entry }) => entry.group);
  searched = field.value;
  searchedRevision = rev;
  if (!groups.some(id => id === filter)) filter = '';

  const amountIn = (id: Filter): number => (id ? (found.get(id)?.length ?? 0) : all.length);
  drawChips(groups, terms.length ? amountIn : null);
  showRows([...found].filter(([id]) => !filter || id === filter).map(group => groupOf(...group, terms)));

  let spoken = '';
  if (rows.length) {
    const line = statusLine(found, amountIn(filter));
    status.textContent = line;
    blank.replaceChildren();
    spoken = filter ? line : `${results(all.length)}: ${amounts(groups, amountIn)}`;
  } else {
    const [heading, ...more] = !entries.length
      ? nothingToSearch()
      : !terms.length
        ? howToSearch()
        : all.length
          ? foundElsewhere(labelOf(filter), searched, results(all.length), () => setFilter(''))
          : nothingFound(searched);
    status.textContent = '';
    blank.replaceChildren(h('h2', null, heading), ...nodes(more));
    if (entries.length && terms.length) spoken = heading;
  }
  status.hidden = !rows.length;
  blank.hidden = !!rows.length;
  if (spoken && !shown) announceTimer = window.setTimeout(announce, ANNOUNCE_PAUSE_MS, spoken);
}

function statusLine(found: Found, amount: number): string {
  const [first = ''] = found.keys();
  const only = filter || (found.size === 1 && first);
  return `${results(amount)} ${only ? `in ${labelOf(only)}` : `on ${found.size} pages`}`;
}

/** "Bookings 3, Crew 1". */
const amounts = (groups: readonly GroupId[], amountIn: (id: Filter) => number): string =>
  groups
    .filter(amountIn)
    .map(id => `${labelOf(id)} ${amountIn(id)}`)
    .join(', ');

// ---- Chips ----

const chipOf = new Map<Filter, HTMLElement>();

/** @param amountIn returns a page's number of results. Null while nothing is searched for. */
function drawChips(groups: readonly GroupId[], amountIn: ((id: Filter) => number) | null): void {
  const ids: Filter[] = ['', ...groups];
  for (const id of ids) {
    const chip =
      chipOf.get(id) ?? h('button', { type: 'button', class: 'chip', onclick: () => setFilter(id) });
    chipOf.set(id, chip);
    const amount = amountIn?.(id);
    chip.replaceChildren(
      ...nodes(labelOf(id), amount !== undefined && [' ', h('span', { class: 'badge' }, amount)]),
    );
    chip.ariaLabel = amount === undefined ? labelOf(id) : `${labelOf(id)}, ${results(amount)}`;
    chip.ariaPressed = String(id === filter);
    chip.classList.toggle('dim', amount === 0);
  }
  // A chip that stays in place keeps the focus.
  updateChildren(
    chips,
    ids.flatMap(id => chipOf.get(id) ?? []),
  );
  chips.hidden = !groups.length;
}

function setFilter(id: Filter): void {
  filter = id;
  limit = PAGE;
  run();
  const chip = chipOf.get(id);
  if (document.activeElement !== field) chip?.focus({ preventScroll: true });
  chip?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

// ---- Results ----

function groupOf(id: GroupId, found: readonly SearchResult[], terms: readonly SearchTerm[]): Group {
  const most = filter ? limit : PER_GROUP;
  const rows: Row[] = found.slice(0, most).map(result => ({
    el: resultRow(result, terms),
    choose: () => void choose(result),
  }));
  const left = found.length - most;
  if (left > 0)
    rows.push(
      filter
        ? moreRow(`Show more (${left} more)`, showMore)
        : moreRow(`Show all ${found.length} in ${labelOf(id)}`, () => setFilter(id)),
    );
  const el = h(
    'div',
    { role: 'group', 'aria-label': `${labelOf(id)}, ${results(found.length)}` },
    h('div', { class: 'search-group', 'aria-hidden': true }, h('b', null, labelOf(id)), ` ${found.length}`),
    rows.map(row => row.el),
  );
  return { el, rows };
}

const moreRow = (words: string, choose: () => void): Row => ({
  el: h('div', { role: 'option', class: 'search-row search-more' }, words),
  choose,
});

function showRows(groups: readonly Group[]): void {
  rows = groups.flatMap(group => group.rows);
  for (const [at, { el, choose }] of rows.entries()) {
    el.id = `searchRow${at}`;
    el.ariaSelected = 'false';
    el.addEventListener('click', choose);
  }
  list.replaceChildren(...groups.map(({ el }) => el));
  list.hidden = !rows.length;
  list.scrollTop = 0;
  field.ariaExpanded = String(rows.length > 0);
  mark(-1);
}

/** Marks a row, which Enter opens. The focus stays in the box. */
function mark(at: number): void {
  const row = rows[at]?.el;
  const before = rows[active]?.el;
  if (before) before.ariaSelected = 'false';
  active = row ? at : -1;
  if (!row) return field.removeAttribute('aria-activedescendant');
  row.ariaSelected = 'true';
  field.setAttribute('aria-activedescendant', row.id);
  if (at) row.scrollIntoView({ block: 'nearest' });
  else list.scrollTop = 0;
}

/** The first new row takes the place of "Show more", also under the keyboard's mark. */
function showMore(): void {
  const [top, marked] = [list.scrollTop, active];
  limit += PAGE;
  run();
  mark(marked);
  list.scrollTop = top;
}

async function choose({ entry: { kind, id, title }, at }: SearchResult): Promise<void> {
  const opened = await reach(kind, id, at);
  if (opened === false) toast('That could not be opened. It may have been removed.');
  else if (opened) announce(`${opened === true ? title : opened} opened`);
}

// ---- Keyboard ----

const hasKeyboard = (): boolean => !matchMedia('(hover: none) and (pointer: coarse)').matches;

/** Runs in the capture phase, so that the keys don't reach the page behind. */
function keys(event: KeyboardEvent): void {
  if (event.isComposing) return;
  const { key } = event;
  // These keys are for the results of the text as it is now, and not for those of the text before.
  if (/^(Enter|ArrowUp|ArrowDown)$/.test(key) && field.value !== searched) run();
  if (key === 'Tab') keepTabInside(panel, event);
  else if (key === 'Escape') take(event, closeSearch);
  else if (isSearchShortcut(event)) takeInField(event, () => field.select());
  else if (key === 'ArrowDown') takeInField(event, () => mark(Math.min(active + 1, rows.length - 1)));
  else if (key === 'ArrowUp') takeInField(event, () => mark(active - 1));
  else if (key === 'Enter' && document.activeElement === field) take(event, openMarked);
  // The caret still moves.
  else if (!key.startsWith('Arrow')) return;
  event.stopPropagation();
}

function take(event: KeyboardEvent, act: () => void): void {
  event.preventDefault();
  act();
}

function takeInField(event: KeyboardEvent, act: () => void): void {
  field.focus({ preventScroll: true });
  take(event, act);
}

function openMarked(): void {
  const marked = rows[active];
  if (marked) marked.choose();
  else if (hasKeyboard()) mark(0);
  // Put the on-screen keyboard away, so that the results can be seen and tapped.
  else field.blur();
}
