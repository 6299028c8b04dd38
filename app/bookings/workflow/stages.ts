/** The eight stages that a booking moves through, from the first enquiry to the archive. */
import { STATUSES, type Booking, type Status } from '../../core/store/model';

/** A cancelled booking is at no stage. */
export type Stage = Exclude<Status, 'Cancelled'>;

export const STAGES: readonly Stage[] = STATUSES.filter(status => status !== 'Cancelled');

/** Something of each stage, by its name. */
export const ofStages = <T>(make: (stage: Stage) => T): Record<Stage, T> =>
  Object.fromEntries(STAGES.map(stage => [stage, make(stage)])) as Record<Stage, T>;

/** A status as part of a checklist line's id, and of the class `st-…` that colours it. */
export const slugStatus = (status: string | null | undefined): string =>
  (status || 'Enquiry').toLowerCase().replace(/\s+/g, '-');

/** Its place, counted from 0. What is no stage stands at the first. */
export const stageIndex = (name: string | null | undefined): number =>
  Math.max(
    0,
    STAGES.findIndex(stage => stage === name),
  );

/** The stage that a booking is shown at. */
export const stageOf = ({ status }: Pick<Booking, 'status'>): Stage =>
  STAGES[stageIndex(status)] ?? 'Enquiry';

export function PHASE(name: string | null | undefined): string {
  const at = stageIndex(name);
  return at < 4 ? 'Pre-production' : at === 4 ? 'Production' : 'Post-production';
}
