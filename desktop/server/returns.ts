/**
 * Sign-ins that redirect back to the app run in the user's own web browser. Their answer is handed to the app's window,
 * which finishes the sign-in as on the web.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { DESKTOP_TOKEN, REDIRECT_SIGN_INS } from '../../app/core/settings';
import { note } from './answers';

const SIGN_INS = Object.values(REDIRECT_SIGN_INS);
const SIGNIN_HOSTS = SIGN_INS.map(({ page }) => new URL(page).host);
const PATIENCE = 30 * 60_000;

/** What the server needs of the app's windows. */
export interface MainWindow {
  exists: () => boolean;
  /** Brings the window to the front. Does nothing without one. */
  bringBack: () => void;
  /** Loads an address of the app into the window, and opens the window if there is none. */
  load: (address: string) => void;
}

export interface SignInReturns {
  /** Opens a sign-in page in the web browser. Returns false if it is not one, or sign-ins can't work now. */
  openSignIn: (address: unknown) => boolean;
  /** Answers a request that brings back the answer of a sign-in. Returns false for any other request. */
  take: (url: URL, request: IncomingMessage, response: ServerResponse) => boolean;
}

interface Options {
  mainWindow: MainWindow;
  /** Whether the app runs at its usual address, held by the shell alone. */
  signinSafe: () => boolean;
  openInBrowser: (address: string) => void;
}

function signInPage(address: unknown): URL | null {
  const url = typeof address === 'string' && URL.canParse(address) ? new URL(address) : null;
  return url?.protocol === 'https:' && SIGNIN_HOSTS.includes(url.host) ? url : null;
}

export function signInReturns({ mainWindow, signinSafe, openInBrowser }: Options): SignInReturns {
  /** The `state` values of the sign-ins that are under way, each with the timer that forgets it. */
  const signinStates = new Map<string, NodeJS.Timeout>();

  return {
    openSignIn(address) {
      const page = signinSafe() && signInPage(address);
      if (!page) return false;
      const state = page.searchParams.get('state');
      if (state) {
        clearTimeout(signinStates.get(state));
        signinStates.set(state, setTimeout(() => signinStates.delete(state), PATIENCE).unref());
      }
      openInBrowser(page.href);
      return true;
    },

    take(url, request, response) {
      const query = url.searchParams;
      const state = query.get('state');
      const isReturn =
        request.method === 'GET' && url.pathname === '/' && (query.has('code') || query.has('error'));
      if (!isReturn || !state) return false;

      if (signinStates.has(state)) {
        clearTimeout(signinStates.get(state));
        signinStates.delete(state);
        mainWindow.load(`${url.origin}/?${query}`);
        if (query.has('error'))
          note(
            response,
            'Sign-in not finished',
            'Nothing was connected. Go back to Zarn to see why, and tap Connect to try again. You can close this tab.',
          );
        else
          note(
            response,
            'Almost done',
            'Go back to Zarn: it is finishing your sign-in. You can close this tab.',
          );
        return true;
      }

      // The window itself asks for the same address when it loads the answer.
      const fromWindow = mainWindow.exists() && request.headers['user-agent']?.includes(DESKTOP_TOKEN);
      if (fromWindow || !SIGN_INS.some(({ statePrefix }) => state.startsWith(statePrefix))) return false;
      note(
        response,
        'This sign-in has expired',
        'Go back to Zarn and tap Connect again. You can close this tab.',
      );
      return true;
    },
  };
}
