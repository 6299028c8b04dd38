/** Keeps the copy in the app's own Dropbox folder, through version 2 of Dropbox's API. */
import { DROPBOX_API, DROPBOX_CONTENT } from '../../core/settings';
import { COPY_NAME, parse, type StorageAdapter } from '../adapter';
import {
  asObjects,
  asText,
  jsonOf,
  postJson,
  requireOk,
  withToken,
  type ApiRequest,
  type Json,
} from '../signin/http';
import { dropboxSignOut, dropboxToken, expireDropboxToken, hasDropboxSignIn } from './auth';

/** Dropbox uses this status for every endpoint-specific error, including a missing file. */
const CONFLICT = 409;

export const dropboxAdapter = (): StorageAdapter => ({
  id: 'dropbox',
  label: 'Dropbox',
  where: 'the folder Apps › Zarn',
  // A sign-in leaves the page, so it always starts from `dropboxBegin` instead.
  ready: async () => hasDropboxSignIn(),
  read: async () => parse(await download(COPY_NAME)),
  write: text => upload(COPY_NAME, text, 'Dropbox write failed'),
  writeExtra: (name, text) => upload(name, text, 'Dropbox backup write failed'),
  readExtra: download,
  writeAux: ({ name, text }) => upload(name, text, 'Dropbox feed write failed'),
  shareLink,
  signOut: dropboxSignOut,
});

async function download(name: string): Promise<string | null> {
  const response = await dropboxFetch(`${DROPBOX_CONTENT}/2/files/download`, {
    method: 'POST',
    headers: { 'Dropbox-API-Arg': JSON.stringify({ path: `/${name}` }) },
  });
  // Only a missing file counts as no copy. After any other refusal, the engine would write over a copy it never read.
  if (response.status === CONFLICT && asText((await jsonOf(response)).error_summary).includes('not_found'))
    return null;
  requireOk(response, 'Dropbox read failed');
  return response.text();
}

async function upload(name: string, text: string, failure: string): Promise<void> {
  const response = await dropboxFetch(`${DROPBOX_CONTENT}/2/files/upload`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/octet-stream',
      // `mute` keeps Dropbox's own apps from notifying the user of every sync.
      'Dropbox-API-Arg': JSON.stringify({ path: `/${name}`, mode: 'overwrite', mute: true }),
    },
    body: text,
  });
  requireOk(response, failure);
}

async function shareLink(name: string): Promise<string> {
  const path = `/${name}`;
  let link = await sharing('create_shared_link_with_settings', { path });
  if (!link.url && JSON.stringify(link).includes('already_exists'))
    link = asObjects((await sharing('list_shared_links', { path, direct_only: true })).links)[0] ?? {};
  if (!asText(link.url)) throw new Error('Dropbox did not return a link');
  const url = new URL(asText(link.url));
  // Without this the link serves Dropbox's preview page instead of the file.
  url.searchParams.set('dl', '1');
  return url.href;
}

async function sharing(endpoint: string, body: Json): Promise<Json> {
  const response = await dropboxFetch(`${DROPBOX_API}/2/sharing/${endpoint}`, postJson(body));
  if (response.status === 401 || response.status === 403)
    throw new Error(
      'Your Dropbox app needs the sharing.write permission (add it in the Dropbox App Console, then reconnect).',
    );
  if (response.status !== CONFLICT) requireOk(response, 'Dropbox link failed');
  return jsonOf(response);
}

/**
 * Sends an authorised request. After a 401 it refreshes the token and retries once: a revoked sign-in then asks the
 * user to sign in again, instead of failing until the access token expires hours later.
 */
async function dropboxFetch(url: string, request: ApiRequest): Promise<Response> {
  const token = await dropboxToken();
  const response = await fetch(url, withToken(token, request));
  if (response.status !== 401) return response;
  expireDropboxToken(token);
  return fetch(url, withToken(await dropboxToken(), request));
}
