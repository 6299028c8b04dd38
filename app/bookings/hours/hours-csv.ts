/** Exports shifts as a CSV file. */
import { fmtTime } from '../../core/base/dates';
import { csvText } from '../../core/base/csv';
import { byId } from '../../core/store/database';
import type { Booking, Shift } from '../../core/store/model';
import { shareOrDownload } from '../../core/ui/save-or-share';
import { breakMs, hrs, kindOf, MINUTE, workedMs } from './shifts';

const HEADER = 'Date,Project,Client,Kind,Start,Finish,Breaks (min),Worked (h),Note';
/** The byte order mark tells spreadsheet programs that the file is UTF-8. */
const BOM = '\uFEFF';

export function hoursCsv(
  shifts: Shift[],
  bookingOf: (shift: Shift) => Booking | undefined,
  now = Date.now(),
): string {
  const rows = shifts.map(shift => {
    const booking = bookingOf(shift);
    return [
      shift.date,
      csvText(booking?.title),
      csvText(booking?.client),
      kindOf(shift),
      fmtTime(shift.start),
      shift.end == null ? '' : fmtTime(shift.end),
      Math.round(breakMs(shift, now) / MINUTE),
      hrs(workedMs(shift, now)),
      csvText(shift.note),
    ].join(',');
  });
  return `${BOM}${[HEADER, ...rows].join('\n')}\n`;
}

/** Offers the CSV through the share sheet where there is one, and downloads it otherwise. */
export async function exportCsv(shifts: Shift[]): Promise<void> {
  const text = hoursCsv(shifts, ({ bookingId }) => byId('bookings', bookingId));
  await shareOrDownload(new File([text], 'zarn-hours.csv', { type: 'text/csv' }), {
    title: 'Zarn hours',
    saved: 'CSV saved',
  });
}
