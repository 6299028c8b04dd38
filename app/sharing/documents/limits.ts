/** Size limits of shared links. They are far above real use, and bound what a crafted link can add to a device. */

/** Characters of a pasted or opened link, not counting white space. */
export const LINK_MAX = 400_000;
/** Bytes of JSON once unpacked. */
export { MAX_LINK_BYTES as JSON_MAX } from '../../formats/packed-link';

/** Items in one equipment list. */
export const GEAR_MAX = 2000;
/** Kit entries (an item and its units) over all kits of one equipment list. */
export const PLACES_MAX = 5000;
/** Strips over all days of one shoot. */
export const STRIPS_MAX = 2500;
/** Different cast names in one shoot. */
export const CAST_MAX = 1000;
