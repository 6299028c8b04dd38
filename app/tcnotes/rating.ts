import type { LogNote } from '../core/store/model';

/** Returns a take's rating. One that this version doesn't know counts as none. */
export const ratingOf = ({ rate }: Pick<LogNote, 'rate'>): 'good' | 'ng' | undefined =>
  rate === 'good' || rate === 'ng' ? rate : undefined;
