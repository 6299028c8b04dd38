import { SITE } from '../settings';

/**
 * The base address of shared links, ending in "/". On the web it is this copy's own folder. The shells serve the app
 * from addresses that a recipient can't reach, so they use the public site.
 */
export const siteBase = (): string =>
  'zarnDesktop' in globalThis || !/^https?:$/.test(location.protocol)
    ? SITE
    : new URL('./', location.href).href;
