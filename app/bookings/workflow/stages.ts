/** The stages that a booking moves through, from the first enquiry to the archive. */
import { STATUSES, type Booking, type Status } from '../../core/store/model';

/** "Cancelled" is a status but not a stage. */
export type Stage = Exclude<Status, 'Cancelled'>;

export const STAGES: readonly Stage[] = STATUSES.filter(status => status !== 'Cancelled');

/** Builds a record with one value per stage. */
export const recordByStage = <T>(make: (stage: Stage) => T): Record<Stage, T> =>
  Object.fromEntries(STAGES.map(stage => [stage, make(stage)])) as Record<Stage, T>;

/** Returns the status as a slug, used in checklist line ids and in the `st-…` colour classes. */
export const slugStatus = (status: string | null | undefined): string =>
  (status || 'Enquiry').toLowerCase().replace(/\s+/g, '-');

/** Returns the stage's index, or 0 for an unknown name. */
export const stageIndex = (name: string | null | undefined): number =>
  Math.max(
    0,
    STAGES.findIndex(stage => stage === name),
  );

/** The stage that a booking is shown at. */
export const stageOf = ({ status }: Pick<Booking, 'status'>): Stage =>
  STAGES[stageIndex(status)] ?? 'Enquiry';

const PHASES: Record<Stage, 'Pre-production' | 'Production' | 'Post-production'> = {
  Enquiry: 'Pre-production',
  Quoted: 'Pre-production',
  Confirmed: 'Pre-production',
  Prepped: 'Pre-production',
  Shot: 'Production',
  'In post': 'Post-production',
  Delivered: 'Post-production',
  Archived: 'Post-production',
};

/** Returns the phase of a stage. An unknown name counts as an enquiry. */
export const PHASE = (name: string | null | undefined): string =>
  PHASES[STAGES[stageIndex(name)] ?? 'Enquiry'];
