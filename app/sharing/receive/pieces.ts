/** Elements shared by the previews of a received shoot, contact card and equipment list. */
import { h, type Child } from '../../core/base/element';
import { cloud } from '../../core/store/cloud';
import { block } from '../../core/ui/block';
import { kv } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';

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

export type DetailRow = [label: string, value: Child];

/** Rows of a label and a value, on a card. Empty values are left out. */
export function detailRows(rows: DetailRow[]): Child {
  const list = detailList(rows);
  return list && h('div', { class: 'card' }, list);
}

/** The same rows without a card. */
export function detailList(rows: DetailRow[]): HTMLElement | null {
  const list = kv(...rows);
  list?.classList.add('sentences');
  return list;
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
