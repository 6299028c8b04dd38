/** Whether a call sheet has been sent, and whether it has changed since. */
import { by, shortHash } from '../../core/base/text';
import { VENUE_DETAILS, type VenueDetail } from '../../core/base/venue-details';
import type { Booking, Venue } from '../../core/store/model';
import { endOf } from '../../core/store/queries';
import { time } from '../../core/store/shape';
import { callSheetData } from './data';
import { stakeholderRows } from './outline';
import { sceneDays, sceneRow } from './scenes';
import { hasContent, sheetOf } from './stored-sheet';

export type SheetState = 'none' | 'draft' | 'sent' | 'changed';

export const STATE_LABEL: Record<SheetState, string> = {
  none: 'Not started',
  draft: 'Draft',
  sent: 'Sent',
  changed: 'Changed since it was sent',
};

export function sheetState(booking: Booking): SheetState {
  const sheet = sheetOf(booking);
  if (!sheet.sentAt) return hasContent(sheet) ? 'draft' : 'none';
  // A timestamp from a device whose clock runs ahead can be later than `sentAt` without any edit after the sending.
  const isNewer = (stamp: number, stampWhenSent = 0): boolean =>
    stamp > Math.max(sheet.sentAt, stampWhenSent);
  // `sentHash` and `sentCast` together cover what the sheet shows of the stripboard. If the sheet was sent without
  // them, any edit of the board counts as a change.
  const boardChanged = (): boolean =>
    sheet.sentHash && sheet.sentCast
      ? sheet.sentCast !== castFingerprint(booking)
      : isNewer(boardTime(booking), sheet.sentBoard);
  const changed =
    isNewer(sheet.editedAt, sheet.sentEdited) ||
    (sheet.include.scenes && boardChanged()) ||
    (!!sheet.sentHash && sheet.sentHash !== sentPrint(booking));
  return changed ? 'changed' : 'sent';
}

/** When the stripboard last changed. A restore renews `updatedAt`, and keeps the time of the real edit in `editedAt`. */
export const boardTime = ({ board }: Booking): number => time(board?.editedAt) || time(board?.updatedAt);

/** The venue details that every stored fingerprint covers, filled or not. This list must never change. */
const FIRST_DETAILS: readonly VenueDetail[] = ['access', 'parking', 'power', 'hospital'];

/** Details that were added since count only where they are filled, so that a sheet sent before them still matches. */
const laterDetails = (venue: Venue): string[][] =>
  VENUE_DETAILS.filter(({ key }) => !FIRST_DETAILS.includes(key)).flatMap(({ key }) =>
    venue[key] ? [[key, venue[key]]] : [],
  );

/**
 * A fingerprint of what the sheet shows. It must be the same on every device, so it holds no sun times, no localised
 * dates and not the device's saved location. It is stored: changing this list marks every sent sheet as changed.
 */
export function sentPrint(booking: Booking): string {
  const d = callSheetData(booking);
  const { v, cs, loc } = d;
  const { include } = cs;
  const venuePlace = include.sun && d.atVenue && loc && [loc.lat, loc.lon];
  return shortHash(
    JSON.stringify([
      booking.title,
      booking.client,
      booking.date,
      endOf(booking),
      d.generalCall,
      cs.lunch,
      d.wrap,
      d.address,
      d.breaks,
      d.producerLine,
      v
        ? [
            v.name,
            ...FIRST_DETAILS.map(key => v[key]),
            include.rules && v.rules,
            venuePlace,
            ...laterDetails(v),
          ]
        : 0,
      // By the clock, whatever order a version of the app shows the lines in.
      d.schedule
        .toSorted(by(({ date, time = '' }) => `${date} ${time}`))
        .map(line => [line.date, line.time, line.item]),
      d.crew.map(({ name, role, call, phone, email }) => [name, role, call, phone, email]),
      include.contacts && [stakeholderRows(d), cs.attendees, cs.emergency],
      include.kit && [[...d.kit], d.hires.map(({ item, from }) => [item, from])],
      cs.weather,
      cs.dress,
      cs.notes,
      include.notes && booking.notes,
      include.scenes ? sceneRows(booking) : null,
    ]),
  );
}

/** A fingerprint of the cast's names, which `sentPrint` leaves out. */
export const castFingerprint = (booking: Booking): string => shortHash(sceneDays(booking).castLine);

function sceneRows(booking: Booking): unknown[] {
  const { days, cast } = sceneDays(booking);
  return days.map(({ n, date, eighths, scenes }) => [
    n,
    date,
    eighths,
    scenes.map(scene => sceneRow(scene, cast)),
  ]);
}
