/** Keeps the copy in the app's own Dropbox folder, through version 2 of Dropbox's API. */
import { DROPBOX_API, DROPBOX_CONTENT } from '../../core/settings';
import { COPY_NAME, parse, UnreadCopy, type StorageAdapter } from '../adapter';
import {
  objectsIn,
  asText,
  fetchText,
  jsonIn,
  postJson,
  requireOk,
  withToken,
  type ApiRequest,
  type Json,
  type TextResponse,
} from '../signin/http';
import { dropboxSignOut, dropboxToken, expireDropboxToken, hasDropboxSignIn } from './auth';

/** Dropbox uses this status for every endpoint-specific error, including a missing file. */
const CONFLICT = 409;

type WriteMode = 'overwrite' | 'add' | { '.tag': 'update'; update: string };

export function dropboxAdapter(): StorageAdapter {
  /** The revision that was read or written last. Null if there was no copy, undefined if that is unknown. */
  let rev: string | null | undefined;

  async function read(): Promise<object | null> {
    const response = await download(COPY_NAME);
    rev = response && revIn(response.headers.get('dropbox-api-result'));
    return parse(response?.body);
  }

  async function write(text: string): Promise<void> {
    const mode = rev === undefined ? 'overwrite' : rev === null ? 'add' : updateOf(rev);
    const response = await upload(COPY_NAME, text, mode);
    if (mode !== 'overwrite' && errorIn(response).startsWith('path/conflict')) throw new UnreadCopy();
    requireUploaded(response, 'Dropbox write failed');
    rev = revIn(response.body);
  }

  /** A refusal counts as a change, because reading the copy then reports it. */
  async function hasChanged(): Promise<boolean> {
    if (!rev) return true;
    const request = postJson({ path: `/${COPY_NAME}` });
    return revIn((await dropboxFetch(`${DROPBOX_API}/2/files/get_metadata`, request)).body) !== rev;
  }

  const replace = async (name: string, text: string, failure: string): Promise<void> =>
    requireUploaded(await upload(name, text, 'overwrite'), failure);

  return {
    id: 'dropbox',
    label: 'Dropbox',
    kind: 'Dropbox',
    where: 'the folder Apps › Zarn',
    // A sign-in leaves the page, so it always starts from `dropboxBegin` instead.
    ready: async () => hasDropboxSignIn(),
    read,
    write,
    hasChanged,
    writeExtra: (name, text) => replace(name, text, 'Dropbox backup write failed'),
    readExtra: async name => (await download(name))?.body ?? null,
    writeAux: ({ name, text }) => replace(name, text, 'Dropbox feed write failed'),
    shareLink,
    signOut: dropboxSignOut,
  };
}

/** Only this revision is replaced. Otherwise Dropbox reports a conflict. */
const updateOf = (rev: string): WriteMode => ({ '.tag': 'update', update: rev });

const revIn = (metadata: string | null): string | undefined =>
  asText(jsonIn(metadata ?? '').rev) || undefined;

const errorIn = (response: TextResponse): string =>
  response.status === CONFLICT ? asText(jsonIn(response.body).error_summary) : '';

/** Returns null if the file doesn't exist. */
async function download(name: string): Promise<TextResponse | null> {
  const response = await dropboxFetch(`${DROPBOX_CONTENT}/2/files/download`, {
    method: 'POST',
    headers: { 'Dropbox-API-Arg': JSON.stringify({ path: `/${name}` }) },
  });
  // Only a missing file counts as no copy. After any other refusal, the engine would write over a copy it never read.
  if (errorIn(response).includes('not_found')) return null;
  requireOk(response, 'Dropbox read failed');
  return response;
}

const upload = (name: string, text: string, mode: WriteMode): Promise<TextResponse> =>
  dropboxFetch(`${DROPBOX_CONTENT}/2/files/upload`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/octet-stream',
      // `mute` keeps Dropbox's own apps from notifying the user of every sync.
      'Dropbox-API-Arg': JSON.stringify({ path: `/${name}`, mode, mute: true }),
    },
    body: text,
  });

function requireUploaded(response: TextResponse, failure: string): void {
  if (errorIn(response).includes('insufficient_space'))
    throw new Error('Your Dropbox is full. Free up some space there, or choose another way to keep a copy');
  requireOk(response, failure);
}

async function shareLink(name: string): Promise<string> {
  const path = `/${name}`;
  let link = await sharing('create_shared_link_with_settings', { path });
  if (!link.url && JSON.stringify(link).includes('already_exists'))
    link = objectsIn((await sharing('list_shared_links', { path, direct_only: true })).links)[0] ?? {};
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
  return jsonIn(response.body);
}

/**
 * Sends an authorised request. After a 401 it refreshes the token and retries once: a revoked sign-in then asks the
 * user to sign in again, instead of failing until the access token expires hours later.
 */
async function dropboxFetch(url: string, request: ApiRequest): Promise<TextResponse> {
  const token = await dropboxToken();
  const response = await fetchText(url, withToken(token, request));
  if (response.status !== 401) return response;
  expireDropboxToken(token);
  return fetchText(url, withToken(await dropboxToken(), request));
}
