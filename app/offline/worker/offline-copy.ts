/**
 * The offline copy of this build's files. Every file is checked against its hash, so that neither an error page nor a
 * file of another build can get into it.
 */
import { SHARE_CACHE } from '../../core/share-cache';
import { BUILD, BUILD_HASH, SHELL, FIRST_USE } from './build';
import { address, scope } from './scope';

/** This build's cache. */
const CACHE = `huvo-${BUILD}-${BUILD_HASH}`;
/** The files that are stored when first used. Builds share this cache, so that an update needn't fetch them again. */
const FIRST_USE_CACHE = 'huvo-first-use';

/** The time that an activation, during which every page waits, gives to missing files, in ms. */
const REFILL_FOR = 20_000;

export interface BuildFile {
  readonly url: string;
  readonly hash: string;
  readonly cache: string;
  /** The key in the cache. */
  readonly key: string;
}

const fileOf =
  (cache: string) =>
  ([path, hash]: [string, string]): BuildFile => {
    const url = address(path);
    // Builds share the second cache, and can have different files at one address.
    return { url, hash, cache, key: cache === CACHE ? url : `${url}?${encodeURIComponent(hash)}` };
  };

const shell = Object.entries(SHELL).map(fileOf(CACHE));
const onFirstUse = Object.entries(FIRST_USE).map(fileOf(FIRST_USE_CACHE));
const byUrl = new Map([...shell, ...onFirstUse].map(file => [file.url, file]));

/** Returns this build's file at an address, whatever its query. The app's folder serves its page. */
export function buildFileAt({ origin, pathname }: URL): BuildFile | undefined {
  const url = origin + pathname;
  return byUrl.get(url === address('./') ? address('index.html') : url);
}

/** Resolves to undefined if the file isn't stored, or the browser's storage is damaged. */
export async function storedCopy({ cache, key }: BuildFile): Promise<Response | undefined> {
  try {
    // Opening the cache would create it again after a newer build has deleted it.
    return await caches.match(key, { cacheName: cache, ignoreVary: true });
  } catch {
    return undefined;
  }
}

/** Rejects if the server has no such file, or another version of it. */
export async function fetchBuildFile({ url, hash }: BuildFile): Promise<Response> {
  const response = await fetch(url, { cache: 'no-cache', integrity: `sha256-${hash}` });
  if (!response.ok) throw new Error(`${url}: ${response.status}`);
  // A browser refuses to navigate to a response that was redirected, as some hosts do from /terms.html to /terms.
  const { status, headers } = response;
  return response.redirected ? new Response(response.body, { status, headers }) : response;
}

export async function keep({ cache, key }: BuildFile, response: Response): Promise<void> {
  await (await caches.open(cache)).put(key, response);
}

const store = async (file: BuildFile): Promise<void> => keep(file, await fetchBuildFile(file));

/** Removes the hash that the bundler adds to a file's name. */
const withoutHash = (url: string): string => url.replace(/\?.*$/, '').replace(/-[\w-]{8}(?=\.\w+$)/, '');

/** Returns the files that this device should have but doesn't. */
async function missingFiles(): Promise<BuildFile[]> {
  const keysOf = async (cache: string): Promise<string[]> =>
    (await (await caches.open(cache)).keys()).map(({ url }) => url);
  const held = new Set(await keysOf(CACHE));
  const heldFirstUse = (await caches.has(FIRST_USE_CACHE)) ? await keysOf(FIRST_USE_CACHE) : [];
  // Whatever was used with an older build must also work offline with this one.
  const used = new Set(heldFirstUse.map(withoutHash));
  return [
    ...shell.filter(({ key }) => !held.has(key)),
    ...onFirstUse.filter(({ url, key }) => used.has(withoutHash(url)) && !heldFirstUse.includes(key)),
  ];
}

/**
 * Fetches the whole build. If a file fails, this rejects, and the build in charge stays. The files that did arrive are
 * kept for the next try.
 */
export async function install(): Promise<void> {
  const results = await Promise.allSettled((await missingFiles()).map(store));
  const failed = results.find(result => result.status === 'rejected');
  if (failed) throw failed.reason;
}

/** Fetches the files that have gone missing. One that can't be fetched is left for the next time. */
async function refill(): Promise<void> {
  await Promise.allSettled((await missingFiles()).map(store));
}

/** Whether the caches belong to another worker: a newer build that is being installed, or one that has taken over. */
const coming = (): boolean => {
  const { installing, waiting } = scope.registration;
  return !!(installing ?? waiting) || scope.serviceWorker?.state === 'redundant';
};

async function dropOld(): Promise<void> {
  const names = await caches.keys();
  if (coming()) return;
  const shared = [FIRST_USE_CACHE, SHARE_CACHE];
  // Other apps at this origin have caches too.
  const builds = names.filter(name => name.startsWith('huvo-') && !shared.includes(name));
  // The browser lists the newest cache last. If that isn't this build's, it holds what has arrived of a newer build.
  const old = builds.filter(name => name !== CACHE && name !== builds.at(-1));
  await Promise.all(old.map(name => caches.delete(name)));
  if (!names.includes(FIRST_USE_CACHE)) return;
  const current = new Set(onFirstUse.map(({ key }) => key));
  const firstUse = await caches.open(FIRST_USE_CACHE);
  for (const { url } of await firstUse.keys()) if (!current.has(url)) await firstUse.delete(url);
}

export async function takeOverPages(): Promise<void> {
  const timeout = new Promise(resolve => setTimeout(resolve, REFILL_FOR));
  await Promise.race([refill().catch(() => {}), timeout]);
  await dropOld();
}

/** Drops old builds and fetches missing files. Returns null if that has to wait for a newer build. */
export function tidy(): Promise<void> | null {
  if (coming()) return null;
  return dropOld()
    .then(refill)
    .catch(() => {});
}
