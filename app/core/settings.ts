/** The settings of the build: every outside address the app uses. The page's security policy is made from them. */

/** The product's public web address, ending in "/": shared links made outside a web page are built on it. */
export const SITE = 'https://zarn.example/';
/** Public source and documentation. */
export const REPO = 'https://zarn.example/source';
/** Where people can write to the developer. */
export const SUPPORT = 'support@zarn.example';

export const GOOGLE_MAPS = 'https://www.google.com';
export const APPLE_MAPS = 'https://maps.apple.com';
/** Finds the coordinates of an address. */
export const GEOCODER = 'https://nominatim.openstreetmap.org';
export const MAP_TILES = 'https://tile.openstreetmap.org';
/** Hosts whose pictures the page may show. */
export const MAP_TILE_HOSTS = [MAP_TILES, 'https://*.tile.openstreetmap.org'];
export const FORECAST = 'https://api.open-meteo.com';

export const GOOGLE_SIGN_IN = 'https://accounts.google.com';
export const GOOGLE_API = 'https://apis.google.com';
export const GOOGLE_DOCS = 'https://docs.google.com';
export const DROPBOX_WEB = 'https://www.dropbox.com';
