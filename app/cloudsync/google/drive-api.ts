/** The requests of Google Drive's API (version 3) that the adapter uses. */
import { GOOGLE_REST } from '../../core/settings';
import { signInAgain } from '../adapter';
import { asObject, asObjects, asText, jsonOf, requireOk, withToken, type ApiRequest } from '../signin/http';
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
export const APP_DATA: DriveSpace = {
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

export const FILES = `${GOOGLE_REST}/drive/v3/files`;
const UPLOAD = `${GOOGLE_REST}/upload/drive/v3/files`;

export async function gfetch(
  url: string,
  request: ApiRequest = {},
  interactive = false,
  scope = DRIVE_APP,
): Promise<Response> {
  const response = await fetch(url, withToken(await googleToken(scope, interactive), request));
  if (response.status !== 401) return response;
  forgetGoogleToken(scope);
  throw signInAgain(SIGN_IN_AGAIN);
}

/** Drive allows several files with one name. Every device takes the oldest, so that they all use the same file. */
export async function findFile(space: DriveSpace, name: string): Promise<string | null> {
  const query = space.search(`name='${name.replace(/['\\]/g, '\\$&')}'`);
  const response = await gfetch(
    `${FILES}?${query}&orderBy=createdTime&fields=files(id)`,
    {},
    false,
    space.scope,
  );
  requireOk(response, 'Drive lookup failed');
  return asText(asObjects((await jsonOf(response)).files)[0]?.id) || null;
}

/** Returns null if the file no longer exists. */
export async function readFile(id: string): Promise<string | null> {
  const response = await gfetch(`${FILES}/${encodeURIComponent(id)}?alt=media`);
  if (response.status === 404) return null;
  requireOk(response, 'Drive read failed');
  return response.text();
}

/** Returns the raw response, because callers treat a 404 differently. Check it with `requireUploaded`. */
export function replaceFile(space: DriveSpace, id: string, text: string): Promise<Response> {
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
  await requireUploaded(response, failure);
  const created = asText((await jsonOf(response)).id);
  const id = (await findFile(space, name)) ?? created;
  return { id, isOurs: id === created };
}

export async function requireUploaded(response: Response, failure: string): Promise<void> {
  if (response.ok) return;
  const error = asObject((await jsonOf(response)).error);
  const isFull =
    asObjects(error.errors).some(({ reason }) => reason === 'storageQuotaExceeded') ||
    /storage quota/i.test(asText(error.message));
  if (isFull)
    throw new Error(
      'Your Google storage is full. Free up some space in Google Drive, Gmail or Photos, or choose another way to keep a copy.',
    );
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
