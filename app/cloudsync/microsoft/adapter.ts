/** Keeps the copy in the app's own OneDrive folder, through version 1.0 of Microsoft Graph. */
import { joinWithDots } from '../../core/base/text';
import { MICROSOFT_GRAPH } from '../../core/settings';
import { setWho, who } from '../account';
import {
  COPY_NAME,
  isPermissionError,
  parse,
  permissionError,
  UnreadCopy,
  type StorageAdapter,
} from '../adapter';
import {
  asObject,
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
import { forgetMicrosoftToken, microsoftAccount, microsoftSignOut, microsoftToken, MS_FILES } from './auth';
import { MicrosoftHandoff, SIGN_IN_AGAIN } from './errors';

const APP_FOLDER = `${MICROSOFT_GRAPH}/v1.0/me/drive/special/approot:/`;
const DOWNLOAD_URL = '@microsoft.graph.downloadUrl';

export function onedriveAdapter(): StorageAdapter {
  /** The ETag of the copy that was read or written last. Null if there was none, undefined if that is unknown. */
  let etag: string | null | undefined;

  async function read(): Promise<object | null> {
    const item = await odLookup(COPY_NAME);
    // The download below can be newer than this ETag, but never older. If it is newer, the next check reports a change.
    etag = item && asText(item.eTag);
    return parse(item && (await odDownload(item)));
  }

  async function write(text: string): Promise<void> {
    const response = await upload(COPY_NAME, text, 'application/json', etag);
    if (etag !== undefined && (response.status === 409 || response.status === 412)) throw new UnreadCopy();
    requireOk(response, 'OneDrive write failed');
    etag = asText(jsonIn(response.body).eTag);
  }

  const replace = async (name: string, text: string, type: string, failure: string): Promise<void> =>
    requireOk(await upload(name, text, type), failure);

  return {
    id: 'onedrive',
    label: 'OneDrive',
    kind: 'OneDrive',
    where: 'the folder Apps › Zarn',
    ready,
    read,
    write,
    hasChanged: async () => !etag || (await odLookup(COPY_NAME))?.eTag !== etag,
    writeExtra: (name, text) => replace(name, text, 'application/json', 'OneDrive backup write failed'),
    async readExtra(name) {
      const item = await odLookup(name);
      return item && odDownload(item);
    },
    writeAux: ({ name, text }) => replace(name, text, 'text/calendar', 'OneDrive feed write failed'),
    shareLink,
    signOut: microsoftSignOut,
  };
}

async function ready(ask: boolean): Promise<boolean> {
  try {
    await microsoftToken([MS_FILES], ask);
  } catch (error) {
    // Being offline or throttled is an error that the engine retries. False would stop syncing until the user signs in.
    if (!isPermissionError(error) || error instanceof MicrosoftHandoff) throw error;
    return false;
  }
  // A sign-in made for the calendar has not set the account line.
  const account = microsoftAccount();
  if (account && !who()) setWho(joinWithDots(account.name, account.username));
  return true;
}

/** Returns null if the file doesn't exist. */
async function odLookup(name: string): Promise<Json | null> {
  const response = await odfetch(`${name}?select=id,eTag,${DOWNLOAD_URL}`);
  if (response.status === 404) return null;
  requireOk(response, 'OneDrive read failed');
  return jsonIn(response.body);
}

/** Avoids Graph's `/content`: it redirects to another host, which fails in a browser when the request is authorised. */
async function odDownload(item: Json): Promise<string> {
  const url = asText(item[DOWNLOAD_URL]);
  if (!url) throw new Error('OneDrive did not give a download address');
  const file = await fetchText(url);
  requireOk(file, 'OneDrive download failed');
  return file.body;
}

/** @param etag replaces only this version (or fails with 412); null only creates the file (or fails with 409) */
const upload = (name: string, text: string, type: string, etag?: string | null): Promise<TextResponse> =>
  odfetch(`${name}:/content${etag === null ? '?@microsoft.graph.conflictBehavior=fail' : ''}`, {
    method: 'PUT',
    headers: { 'Content-Type': type, ...(etag && { 'If-Match': etag }) },
    body: text,
  });

async function shareLink(name: string): Promise<string> {
  const response = await odfetch(`${name}:/createLink`, postJson({ type: 'view', scope: 'anonymous' }));
  requireOk(response, 'OneDrive could not create a link');
  const url = asText(asObject(jsonIn(response.body).link).webUrl);
  if (!url) throw new Error('OneDrive did not return a link');
  // Without this the link serves OneDrive's preview page instead of the file.
  return `${url}${url.includes('?') ? '&' : '?'}download=1`;
}

/** Microsoft can withdraw an access token before it expires. The refresh token then usually still gives a new one. */
async function odfetch(path: string, request?: ApiRequest): Promise<TextResponse> {
  async function send(): Promise<TextResponse> {
    const response = await fetchText(
      APP_FOLDER + path,
      withToken(await microsoftToken([MS_FILES], false), request),
    );
    if (response.status === 401) forgetMicrosoftToken([MS_FILES]);
    return response;
  }
  const first = await send();
  const response = first.status === 401 ? await send() : first;
  if (response.status === 401) throw permissionError(SIGN_IN_AGAIN);
  return response;
}
