/** The requests of Google Drive's API (version 3) that the adapter uses. */
import { GOOGLE_REST } from '../../core/settings';
import { permissionError, webPageInstead } from '../adapter';
import {
  asObject,
  objectsIn,
  asText,
  fetchText,
  jsonIn,
  statusError,
  requireOk,
  withToken,
  type ApiRequest,
  type TextResponse,
} from '../signin/http';
import { DRIVE_APP, DRIVE_FILE, forgetGoogleToken, googleToken, SIGN_IN_AGAIN } from './tokens';

/** Where a file lives, with the scope and the content type that go with that place. */
export interface DriveSpace {
  scope: string;
  type: string;
  /** What a new file's metadata holds besides its name. */
  metadata: object;
  /** The query that finds a file there, given the `name='…'` condition. */
  search(condition: string): string;
}

/** The hidden app-data folder, for the copy and its side files. */
export const APP_DATA_FOLDER: DriveSpace = {
  scope: DRIVE_APP,
  type: 'application/json',
  metadata: { parents: ['appDataFolder'] },
  search: condition => `spaces=appDataFolder&q=${encodeURIComponent(condition)}`,
};

/** The top of the user's visible Drive. The feed lives there, because app data can't be shared. */
export const VISIBLE_DRIVE: DriveSpace = {
  scope: DRIVE_FILE,
  type: 'text/calendar',
  metadata: { mimeType: 'text/calendar' },
  search: condition => `q=${encodeURIComponent(`${condition} and trashed=false`)}`,
};

export const DRIVE_FILES_URL = `${GOOGLE_REST}/drive/v3/files`;
const UPLOAD = `${GOOGLE_REST}/upload/drive/v3/files`;

export async function gfetch(
  url: string,
  request: ApiRequest = {},
  interactive = false,
  scope = DRIVE_APP,
): Promise<TextResponse> {
  const response = await fetchText(url, withToken(await googleToken(scope, interactive), request));
  if (response.status !== 401) return response;
  forgetGoogleToken(scope);
  throw permissionError(SIGN_IN_AGAIN);
}

/** Drive allows several files with one name. Every device takes the oldest, so that they all use the same file. */
export async function findFile(space: DriveSpace, name: string): Promise<string | null> {
  const query = space.search(`name='${name.replace(/['\\]/g, '\\$&')}'`);
  const response = await gfetch(
    `${DRIVE_FILES_URL}?${query}&orderBy=createdTime&fields=files(id)`,
    {},
    false,
    space.scope,
  );
  requireDriveOk(response, 'Drive lookup failed');
  const { files } = jsonIn(response.body);
  // Any other answer must not count as "no such file", or a second copy would be created.
  if (!Array.isArray(files)) throw webPageInstead();
  return asText(objectsIn(files)[0]?.id) || null;
}

/** Returns null if the file no longer exists. */
export async function readFile(id: string): Promise<string | null> {
  const response = await gfetch(`${DRIVE_FILES_URL}/${encodeURIComponent(id)}?alt=media`);
  if (response.status === 404) return null;
  requireDriveOk(response, 'Drive read failed');
  return response.body;
}

/** Returns the SHA-256 of a file's content in hexadecimal. Returns an empty string if Drive gives none. */
export async function hashOf(id: string): Promise<string> {
  const response = await gfetch(`${DRIVE_FILES_URL}/${encodeURIComponent(id)}?fields=sha256Checksum`);
  if (response.status === 404) return '';
  requireDriveOk(response, 'Drive read failed');
  return asText(jsonIn(response.body).sha256Checksum);
}

/** Returns the raw response, because callers treat a 404 differently. Check it with `requireDriveOk`. */
export function replaceFile(space: DriveSpace, id: string, text: string): Promise<TextResponse> {
  const request = { method: 'PATCH', headers: { 'Content-Type': space.type }, body: text };
  return gfetch(`${UPLOAD}/${encodeURIComponent(id)}?uploadType=media`, request, false, space.scope);
}

/**
 * Creates a file, and returns the id of the oldest file with that name, which all devices use. `isOurs` is false if
 * another device created that one first.
 */
export async function createFile(
  space: DriveSpace,
  name: string,
  text: string,
  failure: string,
): Promise<{ id: string; isOurs: boolean }> {
  const url = `${UPLOAD}?uploadType=multipart&fields=id`;
  const response = await gfetch(url, multipart(space, name, text), false, space.scope);
  requireDriveOk(response, failure);
  const created = asText(jsonIn(response.body).id);
  const id = (await findFile(space, name)) ?? created;
  return { id, isOurs: id === created };
}

const FULL =
  'Your Google storage is full. Free up some space in Google Drive, Gmail or Photos, or choose another way to keep a copy.';

/** Google explains a refusal in its reasons: a rate limit, for example, has the same status as a missing permission. */
export function requireDriveOk(response: TextResponse, failure: string): void {
  const error = response.ok ? {} : asObject(jsonIn(response.body).error);
  const reasons = objectsIn(error.errors).map(({ reason }) => asText(reason));
  if (reasons.includes('storageQuotaExceeded') || /storage quota/i.test(asText(error.message)))
    throw new Error(FULL);
  if (reasons.some(reason => reason.endsWith('LimitExceeded')))
    throw statusError(`${failure} (${response.status})`, 429);
  requireOk(response, failure);
}

function multipart(space: DriveSpace, name: string, text: string): ApiRequest {
  const boundary = `huvo${Date.now()}`;
  const part = (type: string, content: string): string =>
    `--${boundary}\r\nContent-Type: ${type}\r\n\r\n${content}\r\n`;
  const metadata = JSON.stringify({ name, ...space.metadata });
  return {
    method: 'POST',
    headers: { 'Content-Type': `multipart/related; boundary=${boundary}` },
    body: `${part('application/json', metadata)}${part(space.type, text)}--${boundary}--`,
  };
}
