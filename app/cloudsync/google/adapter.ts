/** Keeps the copy in Google Drive's hidden app-data folder, and the calendar feed as a visible, shared file. */
import { sha256 } from '../../core/base/crypto';
import { joinWithDots } from '../../core/base/text';
import { GOOGLE_DRIVE_WEB, GOOGLE_REST } from '../../core/settings';
import type { FeedFile } from '../../core/store/cloud';
import { lsGet, lsSet } from '../../core/store/device';
import { setWho, who } from '../account';
import { COPY_NAME, parse, UnreadCopy, type StorageAdapter } from '../adapter';
import { asObject, asText, fetchJson, postJson, withToken } from '../signin/http';
import {
  APP_DATA_FOLDER,
  createFile,
  DRIVE_FILES_URL,
  findFile,
  gfetch,
  hashOf,
  readFile,
  replaceFile,
  requireDriveOk,
  VISIBLE_DRIVE,
  type DriveSpace,
} from './drive-api';
import { DRIVE_APP, DRIVE_FILE, forgetDriveGrants, googleToken, liveToken } from './tokens';

const COPY_ID = 'huvo-gdrive-file';
const FEED_ID = 'huvo-gdrive-feed';
const FEED_ALLOWED = 'huvo-feed-drive';
const EMAIL = 'huvo-google-email';

export function gdriveAdapter(): StorageAdapter {
  let copyId = lsGet(COPY_ID);
  /** The SHA-256 of the copy that was read or written last. Null if there was none, undefined if that is unknown. */
  let hash: string | null | undefined;

  function remember(id: string | null): void {
    copyId = id;
    // An id that arrives after a sign-out must not be kept: the next account would inherit it.
    if (hasToken()) lsSet(COPY_ID, id);
  }

  async function download(): Promise<string | null> {
    const known = copyId ? await readFile(copyId) : null;
    if (known !== null) return known;
    // The copy may have been deleted in Drive and then created again by another device, with a new id.
    remember(null);
    remember(await findFile(APP_DATA_FOLDER, COPY_NAME));
    return copyId ? readFile(copyId) : null;
  }

  async function read(): Promise<object | null> {
    const text = await download();
    hash = text === null ? null : await sha256Hex(text);
    return parse(text);
  }

  const hasChanged = async (): Promise<boolean> => !copyId || !hash || (await hashOf(copyId)) !== hash;

  /** Drive has no conditional write, so another device's write can still slip in between the check and the upload. */
  async function write(text: string): Promise<void> {
    const failure = 'Drive write failed';
    const found = copyId && hash ? await hashOf(copyId) : '';
    if (found && found !== hash) throw new UnreadCopy();
    const response = copyId ? await replaceFile(APP_DATA_FOLDER, copyId, text) : null;
    if (response && response.status !== 404) requireDriveOk(response, failure);
    else {
      remember(null);
      const { id, isOurs } = await findOrCreate(APP_DATA_FOLDER, COPY_NAME, text, failure);
      if (!isOurs) throw new UnreadCopy();
      remember(id);
    }
    hash = await sha256Hex(text);
  }

  return {
    id: 'gdrive',
    label: 'Google Drive',
    kind: 'Google Drive',
    where: 'a private Zarn area of your Google Drive',
    ready,
    read,
    write,
    hasChanged,
    async writeExtra(name, text) {
      await writeByName(APP_DATA_FOLDER, name, text, 'Drive backup write failed');
    },
    async readExtra(name) {
      const id = await findFile(APP_DATA_FOLDER, name);
      return id ? readFile(id) : null;
    },
    writeAux: writeFeed,
    shareLink,
    async enableFeed() {
      await googleToken(DRIVE_FILE, true);
      lsSet(FEED_ALLOWED, '1');
    },
    get feedReady() {
      return isFeedAllowed();
    },
    signOut,
  };
}

/** Stores the account line, and the address that lets the next renewal skip Google's account chooser. Never fails. */
async function googleWho(token: string): Promise<void> {
  try {
    const url = `${GOOGLE_REST}/drive/v3/about?fields=user(displayName,emailAddress)`;
    const { ok, body } = await fetchJson(url, withToken(token));
    const user = asObject(body.user);
    if (!ok || !hasToken()) return;
    const email = asText(user.emailAddress);
    if (email) lsSet(EMAIL, email);
    setWho(joinWithDots(asText(user.displayName), email));
  } catch {
    // The name is only for display.
  }
}

const sha256Hex = async (text: string): Promise<string> =>
  Array.from(await sha256(text), byte => byte.toString(16).padStart(2, '0')).join('');

const hasToken = (): boolean => liveToken(DRIVE_APP) !== null;

async function ready(ask: boolean): Promise<boolean> {
  if (!ask) return hasToken();
  const token = await googleToken(DRIVE_APP, true);
  if (!lsGet(EMAIL) || !who()) void googleWho(token);
  return true;
}

/** Finds the file by name, or creates it with `text`. If `isOurs` is false, the returned file doesn't hold `text`. */
async function findOrCreate(
  space: DriveSpace,
  name: string,
  text: string,
  failure: string,
): Promise<{ id: string; isOurs: boolean }> {
  const id = await findFile(space, name);
  return id ? { id, isOurs: false } : createFile(space, name, text, failure);
}

/** Replaces the file with that name or creates it, and returns its id. */
async function writeByName(space: DriveSpace, name: string, text: string, failure: string): Promise<string> {
  const { id, isOurs } = await findOrCreate(space, name, text, failure);
  if (!isOurs) requireDriveOk(await replaceFile(space, id, text), failure);
  return id;
}

/** Google grants the feed's scope per device, while the feed's switch syncs to every device. */
const isFeedAllowed = (): boolean => lsGet(FEED_ALLOWED) === '1';

async function writeFeed({ name, text }: FeedFile): Promise<void> {
  if (!isFeedAllowed()) return;
  const failure = 'Drive feed write failed';
  const id = lsGet(FEED_ID);
  // A deleted feed file is reported, not recreated: a new file has a new URL, which no calendar subscribes to.
  if (id) return requireDriveOk(await replaceFile(VISIBLE_DRIVE, id, text), failure);
  const found = await writeByName(VISIBLE_DRIVE, name, text, failure);
  if (isFeedAllowed()) lsSet(FEED_ID, found);
}

async function shareLink(): Promise<string> {
  const stored = lsGet(FEED_ID);
  if (!stored) throw new Error('The feed file has not been written yet — add or edit a booking first');
  const id = encodeURIComponent(stored);
  const grant = postJson({ role: 'reader', type: 'anyone' });
  requireDriveOk(
    await gfetch(`${DRIVE_FILES_URL}/${id}/permissions`, grant, true, DRIVE_FILE),
    'Could not share the feed file',
  );
  return `${GOOGLE_DRIVE_WEB}/uc?export=download&id=${id}`;
}

function signOut(): void {
  forgetDriveGrants();
  for (const key of [COPY_ID, FEED_ID, FEED_ALLOWED, EMAIL, 'huvo-gdrive-on'] as const) lsSet(key, null);
  setWho('');
}
