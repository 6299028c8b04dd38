/**
 * The bridge that the desktop shell puts on the page as `zarnDesktop`, before any script runs. The shell runs every
 * sign-in in the user's own web browser, because the services refuse or distrust embedded browsers.
 */

export interface GoogleSignInRequest {
  /** The OAuth client id. */
  client: string;
  /** Scope identifiers, separated by spaces. */
  scope: string;
  /** The account's email address, or an empty string. */
  hint: string;
}

/** What Google's token client returns. */
export interface GoogleSignInResponse {
  access_token?: string;
  /** The token's lifetime in seconds. */
  expires_in?: number | string;
  /** The granted scopes, separated by spaces. */
  scope?: string;
  /** Google's error code, or the shell's: "refused", "address_taken", "replaced", "timed_out" or "unreadable". */
  error?: string;
  error_description?: string;
}

export interface IcloudSignInRequest {
  container: string;
  apiToken: string;
  /** "development", or an empty string for production. */
  environment: string;
}

export interface IcloudSignInResponse {
  ckSession?: string;
  /** "refused", "address_taken", "replaced", "timed_out" or "failed". */
  error?: string;
}

/** The state of the shell's own updater. The page always gets it whole. */
export interface DesktopUpdate {
  status:
    | 'idle'
    | 'checking'
    /** Must be downloaded by hand, because this copy can't update itself. */
    | 'available'
    | 'current'
    | 'error'
    | 'downloading'
    /** Downloaded. It is installed by a restart, or when the app is closed. */
    | 'ready'
    /** A development run, which is never updated. */
    | 'dev'
    /** The store that this copy came from updates it. */
    | 'store';
  /** The running version. */
  version: string;
  /** The new version, or null while none is known. */
  available: string | null;
  /** The download's progress in whole percent. */
  progress: number;
  /** The address of the download page. */
  url: string;
  /** The message of the latest failure, or an empty string. */
  error: string;
}

/** Every member is optional, because an older shell may lack it. */
export interface DesktopShell {
  /** The operating system, as in Node's `process.platform`. */
  platform?: string;
  /** Checks for a new version, and returns the state after the check. */
  checkForUpdates?(): Promise<DesktopUpdate>;
  updateState?(): Promise<DesktopUpdate>;
  /** Restarts into the downloaded version. Returns false if there is none, or if the user decides to stay. */
  installUpdate?(): Promise<boolean>;
  /** Opens the download page in the web browser. */
  openDownload?(): Promise<void>;
  /** Listens for changes of the update state. Returns a function that stops listening. */
  onStatus?(listener: (state: DesktopUpdate) => void): () => void;
  /**
   * Opens a Dropbox or Microsoft sign-in page in the web browser, and returns false if the shell refuses to. When the
   * service redirects back, the shell reloads the app's window with the response in its query.
   */
  openSignIn?(url: string): Promise<boolean>;
  /** Runs Google's token client on a one-time page in the web browser, and waits for its response. */
  googleSignIn?(request: GoogleSignInRequest): Promise<GoogleSignInResponse | null | undefined>;
  /** Runs Apple's sign-in on a one-time page in the web browser, and waits for its response. */
  icloudSignIn?(request: IcloudSignInRequest): Promise<IcloudSignInResponse | null | undefined>;
}

declare global {
  /** Defined only inside the desktop shell. Read it as `globalThis.zarnDesktop`. */
  var zarnDesktop: DesktopShell | undefined;
}
