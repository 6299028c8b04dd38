/** Keeps the copy in the app's own OneDrive folder, through version 1.0 of Microsoft Graph. */
import { dotted } from '../../core/base/text';
import { MICROSOFT_GRAPH } from '../../core/settings';
import { setWho, who } from '../account';
import { COPY_NAME, needsSignIn, parse, signInAgain, type StorageAdapter } from '../adapter';
import { asObject, asText, jsonOf, postJson, requireOk, withToken, type ApiRequest } from '../signin/http';
import { forgetMicrosoftToken, microsoftAccount, microsoftSignOut, microsoftToken, MS_FILES } from './auth';
import { MicrosoftHandoff, SIGN_IN_AGAIN } from './errors';

const APP_FOLDER = `${MICROSOFT_GRAPH}/v1.0/me/drive/special/approot:/`;
const DOWNLOAD_URL = '@microsoft.graph.downloadUrl';

export const onedriveAdapter = (): StorageAdapter => ({
  id: 'onedrive',
  label: 'OneDrive',
  where: 'the folder Apps › Zarn',
  ready,
  read: async () => parse(await odRead(COPY_NAME)),
  write: text => upload(COPY_NAME, text, 'application/json', 'OneDrive write failed'),
  writeExtra: (name, text) => upload(name, text, 'application/json', 'OneDrive backup write failed'),
  readExtra: odRead,
  writeAux: ({ name, text }) => upload(name, text, 'text/calendar', 'OneDrive feed write failed'),
  shareLink,
  signOut: microsoftSignOut,
});

async function ready(ask: boolean): Promise<boolean> {
  try {
    await microsoftToken([MS_FILES], ask);
  } catch (error) {
    // Being offline or throttled is an error that the engine retries. False would stop syncing until the user signs in.
    if (!needsSignIn(error) || error instanceof MicrosoftHandoff) throw error;
    return false;
  }
  // A sign-in made for the calendar has not set the account line.
  const account = microsoftAccount();
  if (account && !who()) setWho(dotted(account.name, account.username));
  return true;
}

/** Avoids Graph's `/content`: it redirects to another host, which fails in a browser when the request is authorised. */
async function odRead(name: string): Promise<string | null> {
  const item = await odfetch(`${name}?select=id,${DOWNLOAD_URL}`);
  if (item.status === 404) return null;
  requireOk(item, 'OneDrive read failed');
  const url = asText((await jsonOf(item))[DOWNLOAD_URL]);
  if (!url) throw new Error('OneDrive did not give a download address');
  const file = await fetch(url);
  requireOk(file, 'OneDrive download failed');
  return file.text();
}

async function upload(name: string, text: string, type: string, failure: string): Promise<void> {
  const request = { method: 'PUT', headers: { 'Content-Type': type }, body: text };
  requireOk(await odfetch(`${name}:/content`, request), failure);
}

async function shareLink(name: string): Promise<string> {
  const response = await odfetch(`${name}:/createLink`, postJson({ type: 'view', scope: 'anonymous' }));
  requireOk(response, 'OneDrive could not create a link');
  const url = asText(asObject((await jsonOf(response)).link).webUrl);
  if (!url) throw new Error('OneDrive did not return a link');
  // Without this the link serves OneDrive's preview page instead of the file.
  return `${url}${url.includes('?') ? '&' : '?'}download=1`;
}

async function odfetch(path: string, request?: ApiRequest): Promise<Response> {
  const response = await fetch(
    APP_FOLDER + path,
    withToken(await microsoftToken([MS_FILES], false), request),
  );
  if (response.status !== 401) return response;
  forgetMicrosoftToken([MS_FILES]);
  throw signInAgain(SIGN_IN_AGAIN);
}
