/** Loads Google Identity Services (GIS), Google's sign-in library, and wraps its token client. */
import type { GoogleSignInRequest, GoogleSignInResponse } from '../../core/desktop-shell';
import { GOOGLE_SIGN_IN } from '../../core/settings';

/** The part of the library that the app uses. */
export interface GoogleAccounts {
  oauth2: {
    initTokenClient(config: {
      client_id: string;
      scope: string;
      callback(response: GoogleSignInResponse): void;
      error_callback(failure: { type?: string }): void;
    }): { requestAccessToken(options: { prompt: string; login_hint?: string }): void };
  };
}

/** Either Google responded, or its window failed with a type such as "popup_closed" (which may be empty). */
export type PopupResult = { response: GoogleSignInResponse } | { failure: string };

/** Google's file picker defines the same global, so `google` alone doesn't prove that this library has loaded. */
const oauth2 = (): GoogleAccounts['oauth2'] | undefined =>
  (globalThis as { google?: { accounts?: GoogleAccounts } }).google?.accounts?.oauth2;

export const hasGIS = (): boolean => !!oauth2();

let loading: Promise<void> | null = null;

/** Concurrent calls share one request. After a failure, the next call tries again. */
export async function loadGIS(): Promise<void> {
  if (hasGIS()) return;
  loading ??= loadScript(`${GOOGLE_SIGN_IN}/gsi/client`, 'Could not load Google sign-in').finally(() => {
    loading = null;
  });
  return loading;
}

/** Opens Google's window synchronously, because browsers block a pop-up that opens later than the tap. */
export function openGooglePopup({ client, scope, hint }: GoogleSignInRequest): Promise<PopupResult> {
  return new Promise(resolve => {
    const library = oauth2();
    if (!library) throw new Error('Could not load Google sign-in');
    library
      .initTokenClient({
        client_id: client,
        scope,
        callback: response => resolve({ response }),
        error_callback: ({ type = '' }) => resolve({ failure: type }),
      })
      // An empty prompt lets Google close its window by itself when it has nothing to ask.
      .requestAccessToken({ prompt: '', ...(hint && { login_hint: hint }) });
  });
}

export function loadScript(src: string, failure: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = src;
    script.addEventListener('load', () => resolve());
    script.addEventListener('error', () => {
      script.remove();
      reject(new Error(failure));
    });
    document.head.append(script);
  });
}
