/**
 * Google and Apple sign in on a page in the user's own web browser, because they refuse embedded ones. The local server
 * shows each page once, to whoever knows its random address, and takes its answer once, with a key that only that page
 * was given.
 */
import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { APPLE_SIGN_IN_DOMAINS, CLOUDKIT_API, GOOGLE_SIGN_IN } from '../../app/core/settings';
import type {
  GoogleSignInRequest,
  GoogleSignInResponse,
  IcloudSignInRequest,
  IcloudSignInResponse,
} from '../../app/core/desktop-shell';
import { notFound, refuse, sendPage } from '../server/answers';
import script from './page.js?raw';

type Kind = 'google' | 'icloud';
/** What a page posted. Only its sender knows what it means. */
type Answer = Record<string, unknown>;

interface Pending {
  kind: Kind;
  values: Record<string, string>;
  /** Set once the page was served. */
  key?: string;
  /** Answers the waiting request. Only the first call counts. */
  answer: (answer: Answer) => void;
}

const PATIENCE = 5 * 60_000;
const LONGEST_ANSWER = 65_536;
const PATH = /^\/__zarn\/(google|icloud)$/;

const randomText = (): string => randomBytes(24).toString('base64url');
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

const PAGES: Record<
  Kind,
  { title: string; text: string; button: string; policy: string[]; library?: string }
> = {
  google: {
    title: 'Sign in to Google for Zarn',
    text: 'Click the button, sign in and click Allow. Zarn only uses its own private area of your Google Drive.',
    button: 'Continue with Google',
    policy: [
      `style-src 'unsafe-inline' ${GOOGLE_SIGN_IN}/gsi/style`,
      `frame-src ${GOOGLE_SIGN_IN}/gsi/`,
      `connect-src 'self' ${GOOGLE_SIGN_IN}/gsi/`,
      'img-src https: data:',
    ],
    library: `${GOOGLE_SIGN_IN}/gsi/client`,
  },
  icloud: {
    title: 'Sign in to iCloud for Zarn',
    text: 'Click the button and sign in with your Apple ID. Tick “Keep me signed in” so Apple asks less often. Zarn only uses its own private space in your iCloud.',
    button: 'Continue with Apple',
    policy: ["style-src 'unsafe-inline'", `connect-src 'self' ${CLOUDKIT_API}`],
  },
};

export interface OneTimePages {
  googleSignIn: (request: Partial<GoogleSignInRequest>) => Promise<GoogleSignInResponse>;
  icloudSignIn: (request: Partial<IcloudSignInRequest>) => Promise<IcloudSignInResponse>;
  /** Answers a request for one of the pages. Returns false for any other request. */
  take: (url: URL, request: IncomingMessage, response: ServerResponse) => boolean;
}

interface Options {
  /** The app's origin. Empty until the server is up. */
  origin: () => string;
  /** Whether the app runs at its usual address, held by the shell alone. */
  signinSafe: () => boolean;
  openInBrowser: (address: string) => void;
  /** Brings the app's window to the front. */
  bringBack: () => void;
}

export function oneTimePages({ origin, signinSafe, openInBrowser, bringBack }: Options): OneTimePages {
  /** The page that is waiting, by its nonce. There is never more than one. */
  const pagePending = new Map<string, Pending>();

  function waitForPage(kind: Kind, values: Pending['values']): Promise<Answer> {
    if (!signinSafe()) return Promise.resolve({ error: 'address_taken' });
    for (const older of pagePending.values()) older.answer({ error: 'replaced' });
    return new Promise(resolve => {
      const nonce = randomText();
      const answer = (given: Answer): void => {
        clearTimeout(timer);
        pagePending.delete(nonce);
        resolve(given);
      };
      const timer = setTimeout(() => answer({ error: 'timed_out' }), PATIENCE);
      pagePending.set(nonce, { kind, values, answer });
      openInBrowser(`${origin()}/__zarn/${kind}?n=${nonce}`);
    });
  }

  function servePage(nonce: string, pending: Pending, response: ServerResponse): void {
    if (pending.key)
      return notFound(response, 'This sign-in page was already opened. Go back to Zarn and try again.');
    pending.key = randomText();
    const { title, text, button, policy, library } = PAGES[pending.kind];
    const scriptNonce = randomBytes(16).toString('base64');
    const values = JSON.stringify({ kind: pending.kind, ...pending.values, nonce, key: pending.key });
    sendPage(response, {
      title,
      text,
      policy: [
        "default-src 'none'",
        `script-src 'nonce-${scriptNonce}' ${library ?? ''}`.trim(),
        ...policy,
        "base-uri 'none'",
      ].join('; '),
      extra:
        `<button id="go" disabled>${button}</button>` +
        // "<" could end the element.
        `<script type="application/json" id="values">${values.replaceAll('<', '\\u003c')}</script>` +
        (library ? `<script src="${library}" async></script>` : '') +
        `<script type="module" nonce="${scriptNonce}">${script}</script>`,
    });
  }

  function takeAnswer(pending: Pending, request: IncomingMessage, response: ServerResponse): void {
    const { origin: from, 'content-type': type = '', 'x-zarn-key': key } = request.headers;
    if (from !== origin() || !type.startsWith('application/json') || !pending.key || key !== pending.key)
      return refuse(response, 403);
    let body = '';
    request.setEncoding('utf8');
    request.on('data', (text: string) => {
      body += text;
      if (body.length > LONGEST_ANSWER) request.destroy();
    });
    // A dropped connection. The page may still post again.
    request.on('error', () => {});
    request.on('end', () => {
      pending.answer(readAnswer(body));
      response.writeHead(204).end();
      bringBack();
    });
  }

  return {
    googleSignIn: request =>
      waitForPage('google', {
        client: textOf(request.client),
        scope: textOf(request.scope),
        hint: textOf(request.hint),
      }),

    icloudSignIn({ container, apiToken, environment }) {
      const valid =
        /^iCloud\.[A-Za-z\d.-]+$/.test(textOf(container)) && /^[A-Za-z\d]+$/.test(textOf(apiToken));
      if (!valid) return Promise.resolve({ error: signinSafe() ? 'refused' : 'address_taken' });
      return waitForPage('icloud', {
        container: textOf(container),
        apiToken: textOf(apiToken),
        environment: environment === 'development' ? environment : '',
        api: CLOUDKIT_API,
        domains: APPLE_SIGN_IN_DOMAINS.join(' '),
      });
    },

    take(url, request, response) {
      const kind = PATH.exec(url.pathname)?.[1];
      if (!kind) return false;
      const nonce = url.searchParams.get('n') ?? '';
      const pending = pagePending.get(nonce);
      if (pending?.kind !== kind) notFound(response, 'This sign-in has expired. Open Zarn and try again.');
      else if (request.method === 'GET') servePage(nonce, pending, response);
      else if (request.method === 'POST') takeAnswer(pending, request, response);
      else return false;
      return true;
    },
  };
}

function readAnswer(body: string): Answer {
  try {
    const answer: unknown = JSON.parse(body);
    if (typeof answer === 'object' && answer) return answer as Answer;
  } catch {
    // Reported below.
  }
  return { error: 'unreadable' };
}
