/** Elements shared by the previews of a received shoot, contact card and equipment list. */
import { h, type Child } from '../../core/base/element';
import { groupBy } from '../../core/base/text';
import { cloud } from '../../core/store/cloud';
import { block } from '../../core/ui/block';
import { kv } from '../../core/ui/blocks';
import { facts } from '../../core/ui/facts';
import { counted, shortened } from '../../resources/gear/import/wording';
import type { Change } from './booking-changes';

export const localDate = (ms: number): string => new Date(ms).toLocaleDateString();

export const previewHead = (title: string, from: string, made: number): HTMLElement =>
  h(
    'div',
    { class: 'link-head' },
    h('h3', null, title),
    h(
      'p',
      { class: 'muted small' },
      facts(from ? `Shared by ${from}` : 'From a shared link', made > 0 && `sent ${localDate(made)}`),
    ),
  );

/** Something to know before the tap. */
export const note = (text: string): HTMLElement => h('p', { class: 'warn mild small' }, text);

/** Something that may be wrong with the link. */
export const warning = (text: string): HTMLElement => h('p', { class: 'warn small' }, text);

export const hint = (text: string): HTMLElement => h('p', { class: 'muted small' }, text);

type Row = [label: string, value: Child];

/** Rows of a label and a value, on a card. Empty values are left out. */
export function detailRows(rows: Row[]): Child {
  const list = sentences(rows);
  return list && h('div', { class: 'card' }, list);
}

/** The same rows without a card. */
export function sentences(rows: Row[]): HTMLElement | null {
  const list = kv(...rows);
  list?.classList.add('sentences');
  return list;
}

const EXCERPT = 160;
/** Above this many changes to one list, the rest are only counted. */
const MOST_CHANGES = 8;

/** Shows each new value with the one that it replaces. Returns null if nothing changes. */
export function changeRows(changes: Change[]): Child {
  const rows = [...groupBy(changes, ({ label }) => label)].map(([label, all]): Row => [
    label,
    [
      all.slice(0, MOST_CHANGES).map(changeLine),
      all.length > MOST_CHANGES && h('p', null, `and ${counted(all.length - MOST_CHANGES, 'more change')}`),
    ],
  ]);
  return rows.length ? group('What changes', 'What changes', sentences(rows)) : null;
}

function changeLine({ line, was, now }: Change): HTMLElement {
  const [before, after] = excerpts(was, now);
  return h(
    'p',
    null,
    line && `${line}: `,
    !was && 'new: ',
    now ? [h('b', null, after), replaced(before)] : ['removed: ', h('del', null, before)],
  );
}

const replaced = (was: string | undefined): Child => was && h('span', { class: 'muted' }, ` (was ${was})`);

/** Returns a value, with the one that it replaces if they differ. */
export const replacing = (now: string, was?: string): Child =>
  now && was && now !== was ? [now, replaced(was)] : now;

/** Cuts two long texts down to the part where they differ. */
function excerpts(...texts: [was: string, now: string]): string[] {
  const [was, now] = texts;
  let at = 0;
  while (at < was.length && was[at] === now[at]) at++;
  const start = at > EXCERPT / 2 ? at - EXCERPT / 4 : 0;
  return texts.map(text => (start ? '…' : '') + shortened(text.slice(start), EXCERPT));
}

/** @param name the group's name for screen readers */
export const group = (name: string, title: string, ...rows: Child[]): HTMLElement =>
  h('div', { role: 'group', 'aria-label': name }, block({ title, level: 3 }, rows));

/** Shown when the data changed under an open preview, so that the tap re-rendered it instead of adding. */
export const again = (what: 'Bookings' | 'Crew list' | 'Equipment'): HTMLElement =>
  note(
    `Your ${what} changed while this was open, so this has been worked out again. Check it, then tap again.`,
  );

/** Warns that the sync before the preview failed. Show it only where the tap would create a record. */
export function unread(): Child {
  const { adapter, status } = cloud;
  if (!adapter || (status !== 'needs-permission' && status !== 'error')) return null;
  const needs = adapter.id === 'file' ? 'your permission to use the file again' : 'you to sign in again';
  const why =
    status === 'error' ? '' : `: it needs ${needs} (the menu ☰ at the top, then Storage, sync & backups)`;
  return note(
    `Zarn could not sync with your cloud storage just now${why}, so this device may not have what your other devices have added. If one of them has added this already, adding it here makes a second copy.`,
  );
}

export const newerNote = ({ newer }: { newer: boolean }): Child =>
  newer &&
  note(
    'This link was made with a newer version of Zarn, so some of what it holds may be left out. Updating Zarn first is the safe way.',
  );

/** @param ask a smaller version that the sender could make */
export const noRoom = (what: string, done: string, ask?: string): string =>
  `This ${what} is bigger than the space Zarn has on this device, so nothing was ${done}. Free some space first (erase old logs and bookings)${ask ? `, or ask for ${ask}` : ''}.`;
