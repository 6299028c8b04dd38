/**
 * The release number that users see. package.json carries the same. After a large update, rewrite `help/whats-new/notes.ts`
 * too.
 */
export const VERSION = '1.5.2';
/** The first 7 characters of the source revision, written by vite.config.ts. "dev" if there is none. */
export const BUILD: string = import.meta.env?.ZARN_BUILD || 'dev';
/** The date of that revision as "YYYY-MM-DD", or "" if there is none. */
export const BUILT: string = import.meta.env?.ZARN_BUILT || '';
