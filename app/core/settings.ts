/** Build settings, including every outside address that the app uses. */

/** The product's public web address, ending in "/": shared links made outside a web page are built on it. */
export const SITE = 'https://zarn.example/';
/** Public source and documentation. */
export const REPO = 'https://zarn.example/source';
/** The developer's support address. */
export const SUPPORT = 'support@zarn.example';

/** The Android app in Google Play shows the web app, with this referrer. */
export const ANDROID_APP = 'android-app://app.fenbrook.zarn';

/** The port of the desktop shell's server. The stored data and the services' redirect URIs belong to this origin. */
export const DESKTOP_PORT = 47831;
/** The desktop shell adds this token to its user agent. */
export const DESKTOP_TOKEN = 'ZarnDesktop/';
/** The folder to which the desktop app's installers are published. Installed copies look here for updates. */
export const UPDATE_FEED = 'https://downloads.zarn.example/desktop/';
export const DOWNLOAD_PAGE = `${SITE}download.html`;

export const GOOGLE_MAPS = 'https://www.google.com';
export const APPLE_MAPS = 'https://maps.apple.com';
/** Finds the coordinates of an address. */
export const GEOCODER = 'https://nominatim.openstreetmap.org';
export const MAP_TILES = 'https://tile.openstreetmap.org';
/** The hosts from which the page may load map images. */
export const MAP_TILE_HOSTS = [MAP_TILES, 'https://*.tile.openstreetmap.org'];
export const FORECAST = 'https://api.open-meteo.com';
/**
 * Tells a device its public address, which helps two devices to link across networks. On one network they link without
 * it.
 */
export const STUN_SERVER = 'stun:stun.l.google.com:19302';

/** The personal pay pages that an invoice's Pay buttons open. */
export const PAY_HOSTS = {
  paypal: 'https://paypal.me',
  venmo: 'https://venmo.com',
  cashapp: 'https://cash.app',
  revolut: 'https://revolut.me',
  monzo: 'https://monzo.me',
};
/** Placeholders for the payment links that users paste. */
export const PAY_LINK_EXAMPLES = {
  stripe: 'https://buy.stripe.com/…',
  square: 'https://square.link/…',
  wise: 'https://wise.com/pay/…',
};

/** The web calendars that "Add to calendar" links to. */
export const CALENDAR_HOSTS = {
  google: 'https://calendar.google.com',
  outlookPersonal: 'https://outlook.live.com',
  outlookWork: 'https://outlook.office.com',
  yahoo: 'https://calendar.yahoo.com',
};
/** Ends the UID of every event in a calendar file. Never change it: subscribed calendars would show each event twice. */
export const UID_DOMAIN = 'zarn.example';
/** Names the app in a calendar file's PRODID. */
export const CALENDAR_PRODUCT = 'Production organiser';

export const GOOGLE_SIGN_IN = 'https://accounts.google.com';
/** Serves the script of Google's file picker. */
export const GOOGLE_API = 'https://apis.google.com';
/** Serves the frame of Google's file picker. */
export const GOOGLE_DOCS = 'https://docs.google.com';
/** The REST APIs of Google Drive and Google Calendar. */
export const GOOGLE_REST = 'https://www.googleapis.com';
export const GOOGLE_DRIVE_WEB = 'https://drive.google.com';

export const DROPBOX_WEB = 'https://www.dropbox.com';
export const DROPBOX_API = 'https://api.dropboxapi.com';
export const DROPBOX_CONTENT = 'https://content.dropboxapi.com';

export const CLOUDKIT_API = 'https://api.apple-cloudkit.com';
/** Apple's sign-in window reports its result from one of these domains, or from a host under one of them. */
export const APPLE_SIGN_IN_DOMAINS = ['apple.com', 'icloud.com', 'apple-cloudkit.com'];

export const MICROSOFT_SIGN_IN = 'https://login.microsoftonline.com';
export const MICROSOFT_GRAPH = 'https://graph.microsoft.com';

/** The prefix of every OAuth `state`, by which `inline/signin-return.js` recognises the app's own sign-ins. */
type StatePrefix = `zarn${string}-`;
/**
 * The sign-ins that leave the app for a page of the service, which then redirects back to the app's address. The
 * desktop app opens these pages in the user's own browser, and no others.
 */
export const REDIRECT_SIGN_INS = {
  dropbox: { page: DROPBOX_WEB, statePrefix: 'zarn-' },
  microsoft: { page: MICROSOFT_SIGN_IN, statePrefix: 'zarnms-' },
} satisfies Record<string, { page: string; statePrefix: StatePrefix }>;
export type RedirectSignIn = keyof typeof REDIRECT_SIGN_INS;

/** The app's registrations with each service. They are public identifiers. An empty one turns its service off. */
interface CloudApps {
  icloud: {
    /** The CloudKit container identifier. */
    container: string;
    /** The API token whose sign-in redirects to the web app. */
    apiToken: string;
    /** The API token whose sign-in answers by postMessage, for the desktop shell. */
    desktopToken: string;
    /** "development" selects CloudKit's development environment. Anything else selects production. */
    environment?: string;
  };
  /** The Dropbox app key. */
  dropbox: string;
  /** The Google OAuth client id. */
  google: string;
  /** The Microsoft application (client) id. */
  microsoft: string;
  /** False withholds Google Calendar from the built-in Google registration. */
  googleCalendar: boolean;
  /** The API key of Google's file picker. */
  googlePickerKey: string;
}

// Vite's own configuration imports this file in Node, where `import.meta.env` is undefined.
const env: Record<string, string | undefined> = import.meta.env ?? {};

/** Set by environment variables at build time: see docs/turn-on-sign-in.md. */
export const CLOUD_APPS: CloudApps = {
  icloud: {
    container: env.VITE_ICLOUD_CONTAINER ?? '',
    apiToken: env.VITE_ICLOUD_API_TOKEN ?? '',
    desktopToken: env.VITE_ICLOUD_DESKTOP_TOKEN ?? '',
    environment: env.VITE_ICLOUD_ENVIRONMENT ?? '',
  },
  dropbox: env.VITE_DROPBOX_APP_KEY ?? '',
  google: env.VITE_GOOGLE_CLIENT_ID ?? '',
  microsoft: env.VITE_MICROSOFT_CLIENT_ID ?? '',
  googleCalendar: env.VITE_GOOGLE_CALENDAR !== 'false',
  googlePickerKey: env.VITE_GOOGLE_PICKER_KEY ?? '',
};
