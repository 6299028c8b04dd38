/** Making project templates out of what is there, and letting go of one. */
import { daysBetween, DAY_FORM } from '../../core/base/dates';
import { uid } from '../../core/base/text';
import { changeRecords, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Booking, ProjectTemplate } from '../../core/store/model';
import { endOf } from '../../core/store/queries';
import { baseType, TEMPLATE_ICON, templateById, TYPES } from '../workflow/job-types';

/** A template's id serves as a booking's job type, beside the keys of the built-in ones. */
export const templateId = (): string => `tpl-${uid()}`;

/** An icon has room for four UTF-16 units. What the cut leaves of half an emoji goes with it. */
export const shortIcon = (typed: string | undefined): string =>
  (typed ?? '')
    .trim()
    .slice(0, 4)
    .replace(/[\uD800-\uDBFF]$/, '')
    .replace(/\u200D+$/, '') || TEMPLATE_ICON;

/** The values of a new template made from a booking that went well. */
export function templateFromBooking(booking: Booking): Partial<ProjectTemplate> {
  const { callSheet = {}, deliverables = [], shots = [] } = booking;
  return {
    name: `${booking.title ?? ''} template`,
    icon: TEMPLATE_ICON,
    base: baseType(booking.type),
    start: booking.start ?? '',
    end: booking.end ?? '',
    breakMinutes: booking.breakMinutes ?? '',
    breakNote: booking.breakNote ?? '',
    kits: [...(booking.kits ?? [])],
    gear: [...(booking.gear ?? [])],
    gearQty: { ...booking.gearQty },
    crew: [...(booking.crew ?? [])],
    notes: booking.notes ?? '',
    deliverables: deliverables.map(({ name, duration = '', due = '' }) => ({
      name,
      duration,
      dueDays: DAY_FORM.test(due) ? daysBetween(endOf(booking), due) : '',
    })),
    shots: shots.map(({ text }) => text).join('\n'),
    schedule: (callSheet.schedule ?? []).map(({ time = '', item = '' }) => ({ time, item })),
    cs_generalCall: callSheet.generalCall ?? '',
    cs_lunch: callSheet.lunch ?? '',
    cs_wrap: callSheet.wrap ?? '',
    cs_dress: callSheet.dress ?? '',
    cs_emergency: callSheet.emergency ?? '',
    instructions: callSheet.notes ?? '',
  };
}

/** The copy's checklists start from its base again: the lists written for the first stay with that one. */
export const duplicateTemplate = (template: ProjectTemplate): true =>
  upsert('projectTemplates', {
    ...structuredClone(template),
    id: templateId(),
    name: `${template.name ?? ''} (copy)`,
  });

/** Its bookings fall back to the built-in type it started from, and so keep their checklists. */
export function removeTemplate(id: string): void {
  const base = templateById(id)?.base;
  const type = TYPES.some(([key]) => key === base) ? base : 'other';
  changeRecords(
    'bookings',
    booking => booking.type === id,
    booking => (booking.type = type),
  );
  remove('projectTemplates', id);
}
