/**
 * Answers every request to the local server. Any page in the user's browser can send one, so none may stop or disturb the
 * shell.
 */
import type { RequestListener } from 'node:http';
import type { OneTimePages } from '../sign-in/one-time-pages';
import { notFound, refuse } from './answers';
import { serveFile } from './files';
import type { SignInReturns } from './returns';

interface Options {
  /** The folder of the built app. */
  folder: string;
  /** The app's origin. */
  origin: () => string;
  pages: Pick<OneTimePages, 'take'>;
  returns: Pick<SignInReturns, 'take'>;
}

/** The offline worker is for the web site. One that a browser installed here would answer the sign-in pages. */
const WORKER = '/sw.js';

export function handler({ folder, origin, pages, returns }: Options): RequestListener {
  return (request, response) => {
    const target = request.url ?? '';
    const url = URL.canParse(target, origin()) ? new URL(target, origin()) : null;
    // "//host/path" names another host.
    if (url?.origin !== origin()) return refuse(response, 400);
    if (pages.take(url, request, response) || returns.take(url, request, response)) return;
    if (url.pathname === WORKER) return notFound(response, 'Not used in the desktop app');
    if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
    serveFile(folder, url.pathname, request, response).catch((failure: unknown) => {
      console.error('A request could not be answered', failure);
      response.destroy();
    });
  };
}
