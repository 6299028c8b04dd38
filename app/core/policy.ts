/**
 * Builds the pages' Content Security Policy. Used at build time. All hosts come from `settings.ts`; a service whose
 * scripts, frames or images a page loads has to be added here.
 */
import { DROPBOX_WEB, GOOGLE_API, GOOGLE_DOCS, GOOGLE_SIGN_IN, MAP_TILE_HOSTS } from './settings.ts';

const DIRECTIVES: Record<string, string[]> = {
  'default-src': ["'self'"],
  // WebAssembly is allowed for the PDF reader and text recognition, which load from the app's own folder.
  // Google's hosts also serve JSONP, which runs code that a URL names, so only these folders are allowed.
  'script-src': [
    "'self'",
    "'wasm-unsafe-eval'",
    `${GOOGLE_SIGN_IN}/gsi/`,
    `${GOOGLE_API}/js/`,
    `${GOOGLE_API}/_/scs/`,
  ],
  'worker-src': ["'self'", 'blob:'],
  // The user's WebDAV server can be at any https address.
  'connect-src': ["'self'", 'https:'],
  'img-src': ["'self'", 'data:', 'blob:', ...MAP_TILE_HOSTS],
  'style-src': ["'self'", "'unsafe-inline'", GOOGLE_SIGN_IN],
  'frame-src': [GOOGLE_SIGN_IN, GOOGLE_DOCS],
  'font-src': ["'self'"],
  'media-src': ["'self'", 'blob:'],
  'object-src': ["'none'"],
  'base-uri': ["'self'"],
  'form-action': ["'self'", DROPBOX_WEB],
  'manifest-src': ["'self'"],
};

/** Public pages show untrusted links, and need nothing but their own files. */
const PUBLIC_DIRECTIVES: Record<string, string[]> = {
  'default-src': ["'none'"],
  'script-src': ["'self'"],
  'style-src': ["'self'", "'unsafe-inline'"],
  'img-src': ["'self'", 'data:'],
  'connect-src': ["'self'"],
  'base-uri': ["'none'"],
  'form-action': ["'none'"],
};

/** @param inlineScripts the hashes of the page's inline scripts, as the policy writes them */
export const securityPolicy = (page: 'app' | 'public', inlineScripts: string[]): string =>
  Object.entries(page === 'public' ? PUBLIC_DIRECTIVES : DIRECTIVES)
    .map(([name, allowed]) => [name, ...allowed, ...(name === 'script-src' ? inlineScripts : [])].join(' '))
    .join('; ');
