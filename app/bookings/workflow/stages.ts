/** The eight stages that a booking moves through, from the first enquiry to the archive. */
import type { Booking, Status } from '../../core/store/model';

export { STATUSES } from '../../core/store/model';

/** A cancelled booking is at no stage. */
export type Stage = Exclude<Status, 'Cancelled'>;

export const STAGES: readonly { name: Stage; slug: string }[] = [
  { name: 'Enquiry', slug: 'enquiry' },
  { name: 'Quoted', slug: 'quoted' },
  { name: 'Confirmed', slug: 'confirmed' },
  { name: 'Prepped', slug: 'prepped' },
  { name: 'Shot', slug: 'shot' },
  { name: 'In post', slug: 'in-post' },
  { name: 'Delivered', slug: 'delivered' },
  { name: 'Archived', slug: 'archived' },
];

/** A status as part of a checklist line's id, and of the class `st-…` that colours it. */
export const slugStatus = (status: string | null | undefined): string =>
  (status || 'Enquiry').toLowerCase().replace(/\s+/g, '-');

/** Its place, counted from 0. What is no stage stands at the first. */
export const stageIndex = (name: string | null | undefined): number =>
  Math.max(
    0,
    STAGES.findIndex(stage => stage.name === name),
  );

/** The stage that a booking is shown at. */
export const stageOf = ({ status }: Pick<Booking, 'status'>): Stage =>
  STAGES[stageIndex(status)]?.name ?? 'Enquiry';

export function PHASE(name: string | null | undefined): string {
  const at = stageIndex(name);
  return at < 4 ? 'Pre-production' : at === 4 ? 'Production' : 'Post-production';
}
