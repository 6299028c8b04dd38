/** What a problem report says about the app and the device. Nothing from the user's records may get into it. */
import { isApp } from '../../core/native';
import { displayMode, inAndroidApp, inDesktopShell } from '../../core/platform';
import { cloud } from '../../core/store/cloud';
import '../../core/ui/hooks';
import { prefsSummary } from '../../core/ui/prefs';
import { BUILD, BUILT, VERSION } from '../../core/version';
import { withoutQuotes } from './without-quotes';

/**
 * Builds the whole report in one expression, so an exception in one helper would lose all of it.
 * That is why the helpers that may fail catch their own errors.
 */
export const details = (): string =>
  [
    version(),
    `Running as: ${where()}`,
    `Browser: ${navigator.userAgent}`,
    `Window: ${innerWidth} × ${innerHeight}, pixel ratio ${(devicePixelRatio || 1).toFixed(2)}`,
    `Display: ${display()}`,
    `Language: ${navigator.language || 'not known'}${timeZone()}`,
    `Storage: ${storage()}`,
    `Connection: ${navigator.onLine ? 'online' : 'offline'}`,
    errors(),
  ].join('\n');

function version(): string {
  if (!BUILD || BUILD === 'dev') return `Zarn ${VERSION}`;
  // An empty BUILT makes the `&&` yield the empty string, so the brackets go with it.
  return `Zarn ${VERSION}, build ${BUILD}${BUILT && ` (${BUILT})`}`;
}

/** Where the app runs, in words. */
export function where(): string {
  // The order decides: the desktop app can also report a display mode such as "standalone", and
  // would pass for an installed web app if that were checked first.
  if (inDesktopShell()) return `the desktop app on ${desktopSystem(navigator.userAgent)}`;
  if (isApp) return 'the iPhone app';
  const mode = displayMode();
  if (inAndroidApp()) return `the Google Play app (display mode ${mode})`;
  if (mode !== 'browser') return `the web app, installed from the browser (display mode ${mode})`;
  return 'the website, in a browser';
}

function desktopSystem(userAgent: string): string {
  if (userAgent.includes('Windows')) return 'Windows';
  // Whatever is neither Windows nor a Mac counts as Linux.
  return /Macintosh|Mac OS X/.test(userAgent) ? 'a Mac' : 'Linux';
}

function display(): string {
  try {
    return prefsSummary();
  } catch {
    return 'standard';
  }
}

/**
 * Brings its own leading comma, so the line reads well with or without a zone: "en-GB, time zone
 * Europe/London", or just "en-GB".
 */
function timeZone(): string {
  try {
    const { timeZone: name } = Intl.DateTimeFormat().resolvedOptions();
    return name ? `, time zone ${name}` : '';
  } catch {
    return '';
  }
}

/**
 * Gives the adapter's kind and leaves out its label, which can contain a name or an address. An
 * adapter without a kind is "linked", as in "linked, synced".
 */
function storage(): string {
  if (!cloud.adapter) return 'this device only';
  const { kind = 'linked' } = cloud.adapter;
  return cloud.status ? `${kind}, ${cloud.status}` : kind;
}

function errors(): string {
  const title = 'Errors since Zarn opened:';
  // A page that opened before an update can lack the list, and still load this file from the new build.
  const list = window.__zarnErrors;
  if (!list) return `${title} not recorded (this page opened before an update; reload Zarn to record them)`;
  if (!list.length) return `${title} none`;
  // The newest errors are at the end of the list: of five, the third to the fifth are shown.
  return [title, ...list.slice(-3).map(line => `- ${withoutQuotes(line)}`)].join('\n');
}
