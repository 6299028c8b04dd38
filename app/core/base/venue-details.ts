/**
 * The venue details that call sheets and crew links pass on, in reading order. To pass on another one, add it here, and to
 * `Venue` and the venue form. Call sheets, their "changed since it was sent" mark, crew links and the crew page follow.
 */
export const VENUE_DETAILS = [
  { key: 'access', label: 'Access', inSentence: 'the venue’s access notes', longest: 2000 },
  { key: 'parking', label: 'Parking', inSentence: 'the venue’s parking', longest: 1000 },
  { key: 'power', label: 'Power', inSentence: 'the venue’s power', longest: 1000 },
  { key: 'hospital', label: 'Nearest hospital', inSentence: 'the venue’s nearest hospital', longest: 1000 },
] as const;

export type VenueDetail = (typeof VENUE_DETAILS)[number]['key'];

/** Makes a record with one entry for each detail. */
export const eachVenueDetail = <T>(
  make: (detail: (typeof VENUE_DETAILS)[number]) => T,
): Record<VenueDetail, T> =>
  Object.fromEntries(VENUE_DETAILS.map(detail => [detail.key, make(detail)])) as Record<VenueDetail, T>;
