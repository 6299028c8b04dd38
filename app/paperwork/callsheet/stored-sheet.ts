/** Reads the part of a call sheet that the user typed, with its defaults filled in. */
import type { Booking, CallSheet, Draft, ScheduleLine } from '../../core/store/model';

type SentMark = 'sentBoard' | 'sentEdited' | 'sentHash' | 'sentCast';
export type IncludedBlocks = typeof INCLUDE;
export type TextField = keyof typeof BLANK_TEXTS;

/** A writable copy of a booking's `callSheet`. */
export type FullCallSheet = Draft<
  Required<Omit<CallSheet, SentMark | 'include'>> & Pick<CallSheet, SentMark> & { include: IncludedBlocks }
>;

const BLANK_TEXTS = {
  generalCall: '',
  lunch: '',
  wrap: '',
  attendees: '',
  weather: '',
  dress: '',
  emergency: '',
  notes: '',
};
const BLANK = { ...BLANK_TEXTS, version: 0, editedAt: 0, sentAt: 0 };

/** The optional sections. `notes` means the booking's notes, not the sheet's own instructions. */
export const INCLUDE = { scenes: true, sun: true, rules: true, contacts: true, kit: true, notes: true };

/** Returns a fresh copy: changing it never changes the booking. */
export function sheetOf({ callSheet }: Pick<Booking, 'callSheet'>): FullCallSheet {
  const include = { ...INCLUDE };
  for (const flag of Object.keys(INCLUDE) as (keyof IncludedBlocks)[])
    include[flag] = callSheet?.include?.[flag] !== false;
  return {
    ...BLANK,
    ...callSheet,
    include,
    schedule: (callSheet?.schedule ?? []).map(line => ({ ...line })),
  };
}

export const hasContent = (sheet: FullCallSheet): boolean =>
  sheet.schedule.length > 0 || (Object.keys(BLANK_TEXTS) as TextField[]).some(field => sheet[field]);

export const isFilled = (line: ScheduleLine): boolean => !!(line.time || line.item);
