/** Applies a project template to a booking: initial form values first, then missing items once it is saved. */
import { addDays, ISO_DAY } from '../../core/base/dates';
import { typedLines, uid } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import type {
  Booking,
  Deliverable,
  Draft,
  ProjectTemplate,
  ScheduleLine,
  Shot,
  TemplateDeliverable,
} from '../../core/store/model';
import { endOf } from '../../core/store/queries';
import { editedNow } from '../edited-now';

/** Returns the new booking's values merged with the template's. Nothing is stored. */
export function applyTemplateDefaults<T extends Partial<Booking>>(values: T, template?: ProjectTemplate): T {
  if (!template) return values;
  const { id, start, end, breakMinutes, breakNote, kits, gear, gearQty, crew, notes } = template;
  return {
    ...values,
    type: id,
    ...(start && { start }),
    ...(end && { end }),
    ...(breakMinutes !== '' && breakMinutes != null && { breakMinutes }),
    ...(breakNote && { breakNote }),
    ...(kits?.length && { kits: [...kits] }),
    ...(gear?.length && { gear: [...gear], gearQty: { ...gearQty } }),
    ...(crew?.length && { crew: [...crew] }),
    ...(notes && !values.notes && { notes }),
  };
}

/**
 * Adds the template's deliverables, shots and call-sheet lines that the booking lacks, and fills what is empty on its call
 * sheet. Applying it again adds nothing.
 * @returns how many lines were added
 */
export function applyTemplateExtras(bookingId: string, template?: ProjectTemplate): number {
  let added = 0;
  if (template)
    changeRecord('bookings', bookingId, booking => {
      const deliverables = missingDeliverables(booking, template);
      const shots = missingShots(booking, template);
      const schedule = missingSchedule(booking, template);
      if (deliverables.length) booking.deliverables = [...(booking.deliverables ?? []), ...deliverables];
      if (shots.length) booking.shots = [...(booking.shots ?? []), ...shots];
      fillCallSheet(booking, template, schedule);
      added = deliverables.length + shots.length + schedule.length;
    });
  return added;
}

/** Returns the wanted items that the booking doesn't have yet, ignoring case. */
const without = <T>(has: string[], wanted: T[], key: (item: T) => string): T[] => {
  const known = new Set(has.map(text => text.toLowerCase()));
  return wanted.filter(item => !known.has(key(item).toLowerCase()));
};

function dueDate(booking: Booking, { dueDays }: TemplateDeliverable): string {
  const days = dueDays === '' || dueDays == null ? NaN : Number(dueDays);
  const due = Number.isFinite(days) ? addDays(endOf(booking), days) : '';
  return ISO_DAY.test(due) ? due : '';
}

const missingDeliverables = (booking: Booking, template: ProjectTemplate): Deliverable[] =>
  without(
    (booking.deliverables ?? []).map(({ name }) => name ?? ''),
    (template.deliverables ?? []).filter(({ name }) => name),
    ({ name }) => name ?? '',
  ).map(planned => ({
    id: uid(),
    name: planned.name ?? '',
    duration: planned.duration ?? '',
    due: dueDate(booking, planned),
    status: 'Planned',
    link: '',
    delivered: '',
  }));

const missingShots = (booking: Booking, template: ProjectTemplate): Shot[] =>
  without(
    (booking.shots ?? []).map(({ text }) => text ?? ''),
    typedLines(template.shots),
    text => text,
  ).map(text => ({ id: uid(), text, done: false }));

const scheduleKey = ({ time, item }: { time?: string; item?: string }): string =>
  `${time ?? ''}|${item ?? ''}`;

function missingSchedule(booking: Booking, template: ProjectTemplate): ScheduleLine[] {
  // Schedule lines are only dated on a multi-day call sheet.
  const date = booking.endDate ? booking.date : '';
  return without(
    (booking.callSheet?.schedule ?? []).map(scheduleKey),
    (template.schedule ?? []).filter(({ time, item }) => time || item),
    scheduleKey,
  ).map(({ time = '', item = '' }) => ({ id: uid(), date, time, item }));
}

/** Maps each call sheet field to the template field that fills it. */
const SHEET_FIELDS = [
  ['generalCall', 'cs_generalCall'],
  ['lunch', 'cs_lunch'],
  ['wrap', 'cs_wrap'],
  ['dress', 'cs_dress'],
  ['emergency', 'cs_emergency'],
  ['notes', 'instructions'],
] as const;

function fillCallSheet(booking: Draft<Booking>, template: ProjectTemplate, schedule: ScheduleLine[]): void {
  const sheet = { ...booking.callSheet };
  const fields = SHEET_FIELDS.filter(([field, from]) => template[from] && !sheet[field]);
  if (!fields.length && !schedule.length) return;
  for (const [field, from] of fields) sheet[field] = template[from];
  if (schedule.length) sheet.schedule = [...(sheet.schedule ?? []), ...schedule];
  sheet.editedAt = editedNow(sheet);
  booking.callSheet = sheet;
}
