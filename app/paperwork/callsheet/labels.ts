/** Wording shared by the document, the plain text and the PDF. */
import { dateRange } from '../../bookings/display';
import { fmtLong } from '../../core/base/dates';
import { typedLines } from '../../core/base/text';
import type { Booking, Rental } from '../../core/store/model';
import { endOf } from '../../core/store/queries';
import type { FullCallSheet } from './stored-sheet';

/**
 * Compares the dates as text, which is right for ISO days: "2025-03-10" sorts after "2025-03-09".
 * A booking that ends on its first day is not multi-day.
 */
export const multiDay = (booking: Booking): boolean => endOf(booking) > booking.date;

export const dateLabel = (booking: Booking, format: (day: string) => string = fmtLong): string =>
  dateRange(booking, format);

export const sheetTitle = ({ title = '' }: Booking): string => `Call sheet — ${title}`;

/**
 * Version 0 reads "Draft" until the sheet is sent. After that it has no label.
 */
export const versionLabel = ({ version, sentAt }: FullCallSheet): string =>
  version ? `Version ${version}` : sentAt ? '' : 'Draft';

/** Joins a venue's rules, typed one per line, into one line. */
export const ruleLine = (rules: string | undefined): string =>
  typedLines(rules).reduce(
    (text, rule) => (text ? `${text}${/[.!?;:]$/.test(text) ? ' ' : '; '}${rule}` : rule),
    '',
  );

/**
 * Keeps the order of the map, as in "Camera: 2 · Audio: 3".
 */
export const kitCounts = (kit: Map<string, number>): string =>
  [...kit].map(([category, units]) => `${category}: ${units}`).join(' · ');

/**
 * The supplier is added only if there is one: "Crane (Depot), Dolly".
 */
export const rentedLine = (rentals: readonly Rental[]): string =>
  rentals.map(({ item = '', from }) => (from ? `${item} (${from})` : item)).join(', ');

/**
 * The default date is worked out anew on each call, in the format of the device's locale.
 */
export const footerLine = (producerLine: string, today = new Date().toLocaleDateString()): string =>
  `Produced by ${producerLine} · Made with Zarn on ${today}`;
