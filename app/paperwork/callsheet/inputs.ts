/** The inputs of the call sheet's edit mode. Each writes into the draft without re-rendering, so nothing moves while typing. */
import { ownCallTime, type Person } from '../../bookings/lists/confirmation';
import { DAY_LIMITS } from '../../core/base/dates';
import { h, type Attributes, type Child } from '../../core/base/element';
import { uid } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { removeIcon } from '../../core/ui/remove-icon';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { multiDay } from './labels';
import type { IncludedBlocks, FullCallSheet, TextField } from './stored-sheet';

export interface EditHooks {
  /** Tells the editor that the draft changed. */
  touch: () => void;
  /** Re-renders the page from the draft. */
  redraw: () => void;
}

/**
 * What each input needs. `cs` and `crewCall` are the draft itself and not copies, so they must be
 * changed in place.
 */
export interface Editing extends EditHooks {
  booking: Booking;
  cs: FullCallSheet;
  crewCall: Record<string, string>;
}

/**
 * The flags in the order in which their checkboxes appear.
 */
const TOGGLES: [keyof IncludedBlocks, string][] = [
  ['scenes', 'Scenes'],
  ['sun', 'Sun'],
  ['rules', 'Venue rules'],
  ['contacts', 'Contacts'],
  ['kit', 'Kit'],
  ['notes', 'Booking notes'],
];

/** A field with `rows` is a textarea. */
const FIELDS: Partial<Record<TextField, { label: string; placeholder: string; rows?: number }>> = {
  attendees: {
    label: 'On set',
    placeholder: 'Who is coming from the client or talent, when, and who looks after them',
    rows: 2,
  },
  emergency: { label: 'Emergency', placeholder: 'Emergency contact on the day: name · phone' },
  weather: { label: 'Weather', placeholder: 'e.g. 14°C, showers from 3pm — bring rain covers' },
  dress: { label: 'Dress / bring', placeholder: 'e.g. All black, sturdy boots, hi-vis for the yard' },
  notes: {
    label: 'Instructions',
    placeholder: 'Parking passes, radio channels, quiet zones, release forms, catering…',
    rows: 3,
  },
};

export const hint = (text: string): HTMLElement => h('p', { class: 'cs-hint hint' }, text);

export const includeToggles = ({ cs, touch }: Editing): HTMLElement =>
  h(
    'div',
    { class: 'cs-include', role: 'group', 'aria-label': 'Include' },
    h('span', { class: 'field-label' }, 'Include:'),
    TOGGLES.map(([flag, label]) => {
      const box = h('input', {
        type: 'checkbox',
        checked: cs.include[flag],
        // No redraw is needed, because the editor shows every section whatever the flags say.
        onchange: () => {
          cs.include[flag] = box.checked;
          touch();
        },
      });
      return h('label', { class: 'cs-toggle' }, box, label);
    }),
  );

/** A time input shows no placeholder, so the booking's time, which applies while the input is empty, is shown below. */
export function timeInput({ booking, cs, touch }: Editing, field: TextField, label: string): Child {
  // Only the general call and the wrap fall back to a time of the booking. For any other field
  // this is empty, and no hint is shown.
  const fromBooking = field === 'generalCall' ? booking.start : field === 'wrap' ? booking.end : '';
  const about = fromBooking && `If empty: ${fromBooking}`;
  return [
    bind(
      input(label, { type: 'time', 'aria-description': about }),
      cs[field],
      touch,
      value => (cs[field] = value),
    ),
    about && h('small', { class: 'hint' }, about),
  ];
}

/**
 * Draws the input for one text field from its entry in `FIELDS`. A field without an entry still
 * works, but has no label or placeholder.
 */
export function fieldRow({ cs, touch }: Editing, field: TextField): HTMLElement {
  const { label, placeholder = '', rows } = FIELDS[field] ?? {};
  const box = rows
    ? h('textarea', { class: 'cs-in', rows, placeholder, 'aria-label': placeholder })
    : input(placeholder, { type: 'text', placeholder });
  return h(
    'label',
    { class: 'cs-kv' },
    h('span', null, label),
    bind(box, cs[field], touch, value => (cs[field] = value)),
  );
}

/**
 * Clearing the input stores an empty string in the draft. The editor leaves such entries out when
 * it saves, so the person is back on the general call.
 */
export const callTimeInput = ({ crewCall, touch }: Editing, { id, name = '' }: Person): HTMLElement =>
  bind(
    input(`${name} call time`, { type: 'time', 'data-fk': `cs-call:${id}` }),
    ownCallTime({ crewCall }, id),
    touch,
    value => (crewCall[id] = value),
  );

/**
 * Adding or removing a line changes the number of rows, so these two actions redraw the page,
 * while typing in a row does not.
 */
export function scheduleEditor(editing: Editing): HTMLElement {
  const { booking, cs, touch, redraw } = editing;
  const addLine = (): void => {
    // The id is made first because it is needed again after the redraw, to find the new row.
    const id = uid();
    // The button is below the last line, so a new line gets that line's date.
    const day = cs.schedule.at(-1)?.date || booking.date;
    // The line starts blank. If it stays so, it is dropped from what gets saved.
    cs.schedule.push({ id, date: multiDay(booking) ? day : '', time: '', item: '' });
    touch();
    redraw();
    // This has to follow `redraw`, which builds the row. The selector matches the start of the
    // key, so the focus goes to the row's first input: the date on a booking of several days, else
    // the time.
    document.querySelector<HTMLElement>(`[data-fk^="cs-line:${id}:"]`)?.focus();
  };
  return h(
    'div',
    { class: 'cs-sched-edit' },
    cs.schedule.map(line => lineRow(editing, line)),
    guardDoubleTap(button('+ Add line', addLine, 'small')),
    hint('Crew call, set-up, first shot, interviews, lunch, company moves, wrap… one line each.'),
  );
}

function lineRow(
  { booking, cs, touch, redraw }: Editing,
  line: FullCallSheet['schedule'][number],
): HTMLElement {
  // Built from the line's id and not its position, so a key still belongs to the same line after
  // another one is removed.
  const key = (part: string): Attributes => ({ 'data-fk': `cs-line:${line.id}:${part}` });
  // The fallback is only displayed. A line without a date shows the booking's first day, but
  // `line.date` stays empty until someone changes the input.
  const cell = (
    field: 'date' | 'time' | 'item',
    label: string,
    attributes: Attributes<'input'>,
    fallback = '',
  ): HTMLElement =>
    bind(
      input(label, { ...attributes, ...key(field) }),
      line[field] || fallback,
      touch,
      value => (line[field] = value),
    );
  const remove = (): void => {
    // Compares the objects themselves, so exactly this line goes even if another has the same
    // text. It puts a new array into the draft, so code that runs later must read `cs.schedule`
    // again and not keep the old array.
    cs.schedule = cs.schedule.filter(other => other !== line);
    touch();
    redraw();
  };
  return h(
    'div',
    { class: 'row-edit', role: 'group', 'aria-label': 'Schedule line' },
    multiDay(booking) && cell('date', 'Date', { type: 'date', ...DAY_LIMITS }, booking.date),
    cell('time', 'Time', { type: 'time' }),
    cell('item', 'What happens', { type: 'text', placeholder: 'What happens' }),
    removeIcon('Remove line', remove, { list: 'schedule', what: () => line.item }, key('remove')),
  );
}

/**
 * The given attributes come last, so they can replace the defaults.
 */
const input = (label: string, attributes: Attributes<'input'>): HTMLInputElement =>
  h('input', { class: 'cs-in', autocomplete: 'off', 'aria-label': label, ...attributes });

/** Writes on every keystroke, because switching apps doesn't fire `change` and the draft is saved at that moment. */
function bind(
  box: HTMLInputElement | HTMLTextAreaElement,
  value: string,
  touch: () => void,
  write: (value: string) => void,
): HTMLElement {
  // Set as a property, which works for inputs and textareas alike and fires no event, so filling
  // the box doesn't mark the draft as changed.
  box.value = value;
  // Both events can report the same edit. Writing the same value twice does no harm.
  for (const type of ['input', 'change'])
    box.addEventListener(type, () => {
      write(box.value);
      touch();
    });
  return box;
}
