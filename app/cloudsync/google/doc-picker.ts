/** Lets the user choose a Google Doc in Google's own file picker, which grants the app access to that one file. */
import { CLOUD_APPS, GOOGLE_API } from '../../core/settings';
import { fetchOnce } from '../../core/ui/load';
import { withToken } from '../signin/http';
import { DRIVE_FILES_URL } from './drive-api';
import { loadScript } from './library';
import { DRIVE_FILE, forgetGoogleToken, googleToken } from './tokens';

interface PickedDoc {
  id: string;
  name?: string;
}

/** The parts of Google's script loader and picker that this file uses. */
interface GoogleGlobals {
  /**
   * Optional because the script that defines it is fetched at first use. `google.picker` is typed
   * as present, so read it only after `loadPicker` has succeeded.
   */
  gapi?: {
    load(
      module: string,
      options: { callback(): void; onerror(): void; timeout: number; ontimeout(): void },
    ): void;
  };
  google: {
    picker: {
      DocsView: new (viewId: string) => DocsView;
      PickerBuilder: new () => PickerBuilder;
      ViewId: { DOCUMENTS: string };
      DocsViewMode: { LIST: string };
      Action: { PICKED: string; CANCEL: string };
    };
  };
}

interface DocsView {
  setMimeTypes(types: string): this;
  setMode(mode: string): this;
}

interface PickerBuilder {
  addView(view: DocsView): this;
  setOAuthToken(token: string): this;
  setDeveloperKey(key: string): this;
  setAppId(projectNumber: string): this;
  setTitle(title: string): this;
  setCallback(callback: (event: { action: string; docs?: PickedDoc[] }) => void): this;
  build(): { setVisible(visible: boolean): void };
}

/**
 * Used both in the export request and as the type of the resulting file, so the two agree.
 */
const DOCX = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
const GOOGLE_DOC = 'application/vnd.google-apps.document';
const NOT_LOADED = 'Google’s file picker could not be loaded. Check the connection and try again.';
const LOAD_TIMEOUT_MS = 15_000;
/** Google allows 10 MB, which a weak signal takes a while to bring. */
const EXPORT_TIMEOUT_MS = 120_000;

const globals = globalThis as unknown as GoogleGlobals;

/** Returns the chosen Doc as a Word file, or null if the user closes the picker. Call it straight from a tap. */
export async function pickGoogleDoc(): Promise<File | null> {
  // The token comes before the picker's scripts, because browsers may block a sign-in window that
  // opens after a slow fetch. The same token then serves the picker and the export.
  const token = await googleToken(DRIVE_FILE, true);
  await loadPicker();
  const doc = await showPicker(token);
  return doc && exportAsWord(doc, token);
}

/**
 * Loading takes two steps: the script defines `gapi`, which then fetches the picker module. If
 * only the second step failed, a retry finds `gapi` in place and skips the script.
 */
const loadPicker = fetchOnce(async () => {
  if (!globals.gapi) await loadScript(`${GOOGLE_API}/js/api.js`, NOT_LOADED);
  await new Promise<void>((resolve, reject) => {
    const fail = (): void => reject(new Error(NOT_LOADED));
    // A script can load without defining `gapi`, which counts as a failed load.
    if (!globals.gapi) return fail();
    globals.gapi.load('picker', {
      callback: resolve,
      onerror: fail,
      timeout: LOAD_TIMEOUT_MS,
      ontimeout: fail,
    });
  });
});

function showPicker(token: string): Promise<PickedDoc | null> {
  const { picker } = globals.google;
  const view = new picker.DocsView(picker.ViewId.DOCUMENTS)
    .setMimeTypes(GOOGLE_DOC)
    .setMode(picker.DocsViewMode.LIST);
  // The project number is the part before the first hyphen: `1234-abc` gives `1234`.
  const [projectNumber = ''] = CLOUD_APPS.google.split('-');
  return new Promise(resolve => {
    new picker.PickerBuilder()
      .addView(view)
      .setOAuthToken(token)
      .setDeveloperKey(CLOUD_APPS.googlePickerKey)
      .setAppId(projectNumber)
      .setTitle('Choose the script')
      .setCallback(({ action, docs }) => {
        // A pick without documents counts as a cancel. Other actions, such as "loaded", leave the
        // promise pending.
        if (action === picker.Action.PICKED) resolve(docs?.[0] ?? null);
        else if (action === picker.Action.CANCEL) resolve(null);
      })
      .build()
      .setVisible(true);
  });
}

async function exportAsWord({ id, name = '' }: PickedDoc, token: string): Promise<File> {
  const url = `${DRIVE_FILES_URL}/${encodeURIComponent(id)}/export?mimeType=${encodeURIComponent(DOCX)}`;
  // The time limit also covers the download of the body, so `blob()` below needs its own catch.
  const signal = AbortSignal.timeout(EXPORT_TIMEOUT_MS);
  // `fetch` rejects when no answer arrives, but an error status still resolves, so the statuses
  // are checked separately below.
  const response = await fetch(url, { ...withToken(token), signal }).catch(notReached);
  const { ok, status } = response;
  // Otherwise "Try again" would reuse the rejected token.
  if (status === 401) forgetGoogleToken(DRIVE_FILE);
  // A 401 passes this check and ends in the general error below, after its token has been
  // forgotten.
  if (status === 403 || status === 404)
    throw new Error('Google did not let Zarn read that Doc. Choose it again in the picker.');
  if (!ok) throw new Error(`Google Drive could not send that Doc (${status}). Try again.`);
  // Each run of characters that file names can't hold, or of white space, becomes one space: ` Ep
  // 1: int/ext? ` gives `Ep 1 int ext`. A name with nothing left becomes `Google Doc`.
  const safeName = name.replace(/[\\/:*?"<>|\s]+/g, ' ').trim() || 'Google Doc';
  return new File([await response.blob().catch(notReached)], `${safeName}.docx`, { type: DOCX });
}

/**
 * The return type `never` lets both catches keep the type of the successful result.
 */
function notReached(): never {
  throw new Error('Google Drive could not be reached. Check the connection and try again.');
}
