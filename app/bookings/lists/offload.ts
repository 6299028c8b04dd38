/** The way of a memory card from the camera to its next use. */
import type { MediaCard } from '../../core/store/model';

export const MEDIA_STEPS = [
  ['d1', 'Drive 1'],
  ['d2', 'Drive 2'],
  ['off', 'Offsite / cloud'],
  ['ver', 'Verified'],
  ['clr', 'Card cleared'],
] as const satisfies [keyof MediaCard, string][];

/** On two drives: the card may be cleared. */
export const isSafe = ({ d1, d2 }: MediaCard): boolean => !!d1 && !!d2;
