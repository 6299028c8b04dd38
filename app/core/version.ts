/** The release number that people see. */
export const VERSION = '1.5.2';
/** The first 7 characters of the source revision, written at every deploy; "dev" in a build that never was deployed. */
export const BUILD: string = '4d5e0ce';
/** The day of the deploy. */
export const BUILT = '2026-11-30';
