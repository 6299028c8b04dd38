/** Creates, duplicates and deletes project templates. */
import { daysBetween, ISO_DAY } from '../../core/base/dates';
import { uid } from '../../core/base/text';
import { changeRecords, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Booking, ProjectTemplate } from '../../core/store/model';
import { endOf } from '../../core/store/queries';
import { baseType, TEMPLATE_ICON, templateById, TYPES } from '../workflow/job-types';

/** A template's id is used as a booking's job type, so the prefix keeps it apart from the built-in keys. */
export const templateId = (): string => `tpl-${uid()}`;

/** Cuts an icon to four UTF-16 units, and drops a lone surrogate or joiner left at the cut. */
export const shortIcon = (typed: string | undefined): string =>
  (typed ?? '')
    .trim()
    .slice(0, 4)
    .replace(/[\uD800-\uDBFF]$/, '')
    .replace(/\u200D+$/, '') || TEMPLATE_ICON;

/** Returns the form values for a new template based on a booking. */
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
      dueDays: ISO_DAY.test(due) ? daysBetween(endOf(booking), due) : '',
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

/** Duplicates a template. Customised checklists are not copied, so the copy starts from its base type's. */
export const duplicateTemplate = (template: ProjectTemplate): true =>
  upsert('projectTemplates', {
    ...structuredClone(template),
    id: templateId(),
    name: `${template.name ?? ''} (copy)`,
  });

/** Deletes a template. Its bookings switch to the template's base type, so they keep the default checklists. */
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
