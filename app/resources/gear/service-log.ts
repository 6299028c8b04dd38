/** The sheet that lists an item's service history, and the form for adding an entry. */
import { fmtShort, todayISO } from '../../core/base/dates';
import { h, nodes, type Child } from '../../core/base/element';
import { by, joinWithDots, groupBy, uid } from '../../core/base/text';
import { same } from '../../core/store/compare';
import { byId, changeRecord } from '../../core/store/database';
import type { Amount, GearItem, ServiceEntry } from '../../core/store/model';
import { inMoney } from '../../core/store/queries';
import { blockCard, rowList, titleRow } from '../../core/ui/block';
import { button, nameFor } from '../../core/ui/components';
import { buttonRow } from '../../core/ui/control-rows';
import { facts } from '../../core/ui/facts';
import { removeIcon } from '../../core/ui/remove-icon';
import { openForm } from '../../core/ui/form/form';
import { toast } from '../../core/ui/messages';
import { redrawKeeping } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import { editGear } from './item-form';
import {
  fmtServiceDate,
  LOG_KINDS,
  serviceLogOf,
  serviceDue,
  serviceInterval,
  serviceState,
  type ServiceState,
} from './service';

/**
 * What the form returns. `firmware` belongs to the item and not to the log entry, so it is split
 * off on saving.
 */
interface TypedEntry {
  date: string;
  kind: string;
  note: string;
  cost: Amount;
  firmware: string;
}

/**
 * Opens a form dated today. `onDone` runs after a failed save too, which lets the sheet notice
 * that its item has been deleted and close.
 */
const addLogEntry = (item: GearItem, onDone?: () => void): void =>
  openForm<TypedEntry>({
    title: `Log entry: ${item.name ?? ''}`,
    values: { date: todayISO(), kind: 'service', note: '', cost: '', firmware: '' },
    fields: [
      { key: 'date', label: 'Date', type: 'date', required: true },
      { key: 'kind', label: 'What', type: 'select', options: LOG_KINDS },
      {
        key: 'note',
        label: 'Notes',
        type: 'textarea',
        rows: 2,
        placeholder: 'Where, what was done, who did it…',
      },
      { key: 'cost', label: 'Cost', type: 'number', min: 0, step: 'any' },
      {
        key: 'firmware',
        label: 'Firmware now (optional)',
        placeholder: 'Updates the item’s firmware version',
      },
    ],
    // Taking `firmware` out leaves exactly the fields that go into the log.
    onSave({ firmware, ...entry }) {
      const saved = changeRecord('gear', item.id, now => {
        // Builds on the log of the record being changed, not on `item`, so entries added while the
        // form was open are kept. A log that isn't an array is replaced by a new one.
        now.log = [...serviceLogOf(now), { id: uid(), ...entry }];
        // An empty field keeps the version already stored.
        if (firmware) now.firmware = firmware;
      });
      if (saved) toast('Logged');
      onDone?.();
      return saved;
    },
  });

/** Renders a service or warranty alert. The item's card uses it too. */
export const serviceAlertLine = ({ level, text }: ServiceState): HTMLElement =>
  h('p', { class: level === 'due' ? 'warn' : 'soon' }, `${level === 'due' ? '⚠' : '⏰'} ${text}`);

/**
 * Without a due date, the words tell the two causes apart: an interval with no day to count from,
 * or no interval of at least one month.
 */
function nextService(item: GearItem): string {
  const due = serviceDue(item);
  if (due) return `Next service due ${fmtServiceDate(due)}`;
  return serviceInterval(item)
    ? 'Log a service or enter when it was purchased to see when the next one is due'
    : 'No service interval set';
}

/**
 * Alerts replace the plain status line, so the next service, warranty and firmware are listed only
 * when nothing is due, soon or recently ended.
 */
function statusLines(item: GearItem): Child {
  const states = serviceState(item);
  if (states.length) return states.map(serviceAlertLine);
  const { warranty, firmware } = item;
  return h(
    'p',
    { class: 'muted' },
    joinWithDots(
      nextService(item),
      warranty && `warranty until ${fmtServiceDate(warranty)}`,
      firmware && `firmware ${firmware}`,
    ),
  );
}

const kindWords = new Map(LOG_KINDS);

const entryRow = ({ id, date, kind, cost, note }: ServiceEntry, remove: () => void): HTMLElement => {
  // Entries with a missing or unknown kind, such as `polish`, are labelled as `other`.
  const what = kindWords.get(kind ?? '') ?? kindWords.get('other');
  return titleRow(
    h(
      'div',
      null,
      h('b', null, what),
      h('p', { class: 'muted small as-typed' }, facts(date && fmtShort(date), inMoney(cost), note)),
    ),
    removeIcon(
      nameFor('Remove entry', [what, date && fmtShort(date)].filter(Boolean).join(', ')),
      remove,
      { list: 'service log', question: 'Remove this entry?' },
      { 'data-fk': `entry:${id}` },
    ),
  );
};

/**
 * Uses only the id and name of the item passed in. Each draw reads the record again, so the sheet
 * shows what has been saved since it opened.
 */
export function serviceSheet({ id, name = '' }: GearItem): void {
  const body = h('div', { class: 'stack' });
  const { close } = sheet(`Service log: ${name}`, body);
  const draw = (): void => {
    const item = byId('gear', id);
    // The item may have been deleted while the sheet was open, for example before a log entry was
    // saved.
    if (!item) return close();
    // Closes the sheet first, then looks the item up again so that the form starts from its
    // current values. If it is gone, no form opens.
    const edit = (): void => {
      close();
      const now = byId('gear', id);
      if (now) editGear(now);
    };
    // Passes `draw` as `onDone`, so a new entry and a changed due date appear as soon as the form
    // is saved.
    const actions = buttonRow(
      button('+ Log an entry', () => addLogEntry(item, draw), 'primary'),
      button('Edit item (interval, warranty, firmware)', edit),
    );
    redrawKeeping(body, () =>
      body.replaceChildren(...nodes(statusLines(item), actions, entriesOf(item, draw))),
    );
  };
  draw();
}

/** Renders the log entries, newest first and grouped by year. */
function entriesOf(item: GearItem, redraw: () => void): Child {
  // `toSorted` returns a copy, so the stored log keeps its order. Reversing a stable ascending
  // sort also puts the later-added of two entries with the same date first. Entries without a date
  // sort as empty text and end up last.
  const entries = serviceLogOf(item)
    .toSorted(by(({ date }) => date ?? ''))
    .reverse();
  if (!entries.length)
    return h(
      'p',
      { class: 'muted' },
      'Nothing logged yet. Services, sensor cleans, repairs, firmware updates and calibrations go here, so you know when each item was last looked after.',
    );
  // Filters the current log by comparing whole entries, not by position, because the positions on
  // screen are reversed and may be out of date. The callback returns whether anything was removed.
  const remove = (entry: ServiceEntry): void => {
    changeRecord('gear', item.id, now => {
      const before = serviceLogOf(now);
      now.log = before.filter(its => !same(its, entry));
      return now.log.length < before.length;
    });
    redraw();
  };
  // The current year gets no heading. With today in 2026, entries from 2026 come first without
  // one, followed by "2025" and so on. Undated entries share the empty key and are headed "Without
  // a date".
  const thisYear = todayISO().slice(0, 4);
  return [...groupBy(entries, ({ date }) => (date ?? '').slice(0, 4))].map(([year, its]) => [
    year !== thisYear && h('h3', null, year || 'Without a date'),
    blockCard(rowList(its.map(entry => entryRow(entry, () => remove(entry))))),
  ]);
}
