/**
 * Collects the files that other apps hand to Zarn: from the phone shell as they come, and from the service worker's
 * cache at every start. This file is part of the first screen.
 */
import { files } from '../../core/native';
import { NAME_HEADER, SHARE_CACHE, SHARED_FILE } from '../../core/share-cache';
import { notLoaded, fetchOnce } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';

/** A file from the phone can launch the app, and arrive long before the unlock. */
let waiting: File[] = [];
let started = false;

const load = fetchOnce(() => import('./share-in'));

/** Resolves to undefined if the code can't be loaded, which the user is then told. */
const loadSheet = (): Promise<typeof import('./share-in') | undefined> =>
  load().catch((failure: unknown) => {
    console.error(failure);
    notLoaded('the shared file');
    return undefined;
  });

export const listenForFiles = (): void =>
  files.onShared(file => {
    waiting.push(file);
    if (started) void showWaiting();
  });

/** Shows the files that have arrived. Call it once the gates are passed. */
export function showHandedIn(): void {
  started = true;
  void showWaiting();
  showParked().catch(console.warn);
}

async function showWaiting(): Promise<void> {
  if (!waiting.length) return;
  const sheet = await loadSheet();
  // The files stay, for the next time that one arrives.
  if (!sheet) return;
  const found = waiting;
  waiting = [];
  for (const file of found) await sheet.arrived(file);
}

/** Every start looks, because the file may have been shared while the app was locked. */
async function showParked(): Promise<void> {
  const justShared = new URLSearchParams(location.search).get('share') === '1';
  if (justShared) history.replaceState(null, '', location.pathname);
  // `open` would create the cache.
  const cache =
    'caches' in window && (await caches.has(SHARE_CACHE)) ? await caches.open(SHARE_CACHE) : undefined;
  const parked = ((await cache?.keys()) ?? [])
    .map(request => ({ request, place: placeOf(request) }))
    .filter(({ place }) => place >= 0)
    .sort((a, b) => a.place - b.place);
  if (!cache || !parked.length) {
    if (justShared)
      toast('Nothing arrived from the other app: it was empty, or this device has no room for it.');
    return;
  }
  // Load the receiver first: a file that has left the cache exists only in memory.
  const sheet = await loadSheet();
  if (!sheet) return;
  const found: File[] = [];
  for (const { request } of parked) {
    const file = await take(cache, request).catch(console.warn);
    if (file) found.push(file);
  }
  // The first file's sheet ends on top.
  for (const file of found.reverse()) await sheet.arrived(file);
}

/** Returns the file's place in its share, or -1 for anything else in the cache. */
function placeOf({ url }: Request): number {
  const [, number] = new RegExp(`/${SHARED_FILE}(?:-(\\d+))?$`).exec(url) ?? [null, '-1'];
  return Number(number ?? 0);
}

/** Returns null if another window has taken the file. */
async function take(cache: Cache, request: Request): Promise<File | null> {
  const response = await cache.match(request);
  if (!response) return null;
  const name = decodeURIComponent(response.headers.get(NAME_HEADER) ?? 'shared.docx');
  const type = response.headers.get('Content-Type') ?? '';
  const file = new File([await response.arrayBuffer()], name, { type });
  return (await cache.delete(request)) ? file : null;
}
