/**
 * The cache in which the service worker leaves files that another app shared, unencrypted, until the app is unlocked and
 * picks them up.
 */
export const SHARE_CACHE = 'huvo-share';

/** The key of the first file. The others are numbered from 1: "shared-file-1". */
export const SHARED_FILE = 'shared-file';

/** Holds the file's name, encoded as a URI component. */
export const NAME_HEADER = 'X-Name';
