import type { CallSheet } from '../core/store/model';
import { time } from '../core/store/shape';

/**
 * The `editedAt` for a change to a call sheet. It is always later than the previous one, even if a device whose clock
 * runs ahead set that, so an edit made after sending always counts as a change.
 */
export const editedNow = (sheet: CallSheet | undefined): number =>
  Math.max(Date.now(), time(sheet?.editedAt) + 1);
