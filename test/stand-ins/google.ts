/** Stands in for Google's sign-in library and Drive API version 3, which tests can't reach: one account's Drive. */
import { GOOGLE_REST, GOOGLE_SIGN_IN } from '../../app/core/settings';
import { GoogleCalendar } from './google-calendar';
import { bearerOf, bodyOf, demand, demandType, json, newId, objectIn, only, queryOf, routeOf } from './http';
import { UnknownRequest, type Call, type Reply, type Service } from './network';

/**
 * `#grant` refuses any other client ID, so an app under test must sign in with this one.
 */
export const GOOGLE_CLIENT = '1234-stand-in.apps.googleusercontent.com';

/**
 * `type` comes from the content part of the upload, and a later replacement must send the same
 * Content-Type.
 */
interface DriveFile {
  id: string;
  name: string;
  type: string;
  text: string;
  /** The file is in the hidden app-data space. */
  hidden: boolean;
  /** Anyone with the link may read it. */
  shared?: boolean;
}

const SCOPE = 'https://www.googleapis.com/auth/';
const SCOPES = ['drive.appdata', 'drive.file', 'calendar.app.created'].map(name => SCOPE + name);
/**
 * Accepts an exact name, with or without the `trashed` clause, which changes nothing here because
 * these files have no trashed state. A quote inside the name must be escaped with a backslash, or
 * the pattern doesn't match.
 */
const QUERY = /^name ?= ?'((?:[^'\\]|\\.)*)'( and trashed ?= ?false)?$/;

/**
 * Statuses outside this table, such as 500, are reported as `backendError`.
 */
const FAILURES = new Map([
  [401, 'authError'],
  [403, 'insufficientPermissions'],
  [404, 'notFound'],
  [409, 'conflict'],
  [429, 'rateLimitExceeded'],
]);

/** The sign-in library. In place of a window, it asks this stand-in for a token, as if the user had tapped Allow. */
export const GOOGLE_LIBRARY = `globalThis.google = { accounts: { oauth2: {
  initTokenClient: ({ client_id, scope, callback, error_callback }) => ({
    requestAccessToken() {
      fetch('${GOOGLE_SIGN_IN}/gsi/token?' + new URLSearchParams({ client_id, scope }))
        .then(response => response.json())
        .then(callback, () => error_callback({ type: 'popup_closed' }));
    },
  }),
} } };`;

/**
 * Serves both the sign-in origin and the REST origin. `answer` lets the sign-in routes through,
 * then looks up the token's scopes, and passes the call to the calendar or to `#drive`. Tokens are
 * checked here alone, so `GoogleCalendar` must be reached through this class for scopes to matter.
 */
export class Google implements Service {
  readonly origins = [GOOGLE_SIGN_IN, GOOGLE_REST];
  /** Oldest first. Drive allows several files with the same name. */
  files: DriveFile[] = [];
  readonly calendar = new GoogleCalendar();
  /** The scopes of each access token. */
  readonly #tokens = new Map<string, string[]>();

  /** Ends every token, as Google does after an hour. */
  revoke(): void {
    // The next call with an old token finds no scopes and gets 401.
    this.#tokens.clear();
  }

  /** Returns a token, for tests that skip the sign-in. */
  issueToken(scopes: string[]): string {
    // The scopes are stored as given, without the check that `#grant` makes, so they must be full
    // URLs such as those in `SCOPES`.
    const token = newId('access');
    this.#tokens.set(token, scopes);
    return token;
  }

  failure(status: number): Reply {
    const reason = FAILURES.get(status) ?? 'backendError';
    return json(status, { error: { code: status, message: reason, errors: [{ reason }] } });
  }

  answer(call: Call): Reply | Promise<Reply> {
    const route = routeOf(call);
    // The sign-in routes come before the token lookup because the app has no token yet when it
    // calls them.
    if (route === `GET ${GOOGLE_SIGN_IN}/gsi/client`)
      return { status: 200, headers: { 'content-type': 'text/javascript' }, body: GOOGLE_LIBRARY };
    if (route === `GET ${GOOGLE_SIGN_IN}/gsi/token`) return this.#grant(call);
    const scopes = this.#tokens.get(bearerOf(call));
    if (!scopes) return this.failure(401);
    if (call.url.startsWith(`${GOOGLE_REST}/calendar/`))
      return scopes.includes(`${SCOPE}calendar.app.created`) ? this.calendar.answer(call) : this.failure(403);
    return this.#drive(call, route.replace(GOOGLE_REST, ''), scopes);
  }

  #grant(call: Call): Reply {
    const { client_id, scope } = only(queryOf(call), ['client_id', 'scope']);
    demand(client_id === GOOGLE_CLIENT, 'unknown client');
    const scopes = scope.split(' ');
    // One unknown scope rejects the whole request before a token is issued.
    for (const each of scopes) demand(SCOPES.includes(each), `unknown scope "${each}"`);
    // The lifetime is only reported. No timer ends the token; a test does that with `revoke`.
    return json(200, { access_token: this.issueToken(scopes), expires_in: 3599, scope });
  }

  #drive(call: Call, route: string, scopes: string[]): Reply | Promise<Reply> {
    // Neither scope includes the other: hidden files need `drive.appdata`, and the rest need
    // `drive.file`.
    const mayUse = (hidden: boolean): boolean =>
      scopes.includes(SCOPE + (hidden ? 'drive.appdata' : 'drive.file'));
    const id = /\/files\/([^/]+)/.exec(route)?.[1];
    if (id) {
      const file = this.files.find(each => each.id === id);
      // A file outside the token's scopes answers 404, just like a missing one, so the app can't
      // tell them apart. Putting `ID` in place of the real ID lets `fileOperation` switch on fixed
      // strings.
      return file && mayUse(file.hidden)
        ? fileOperation(call, route.replace(id, 'ID'), file)
        : this.failure(404);
    }
    switch (route) {
      case 'GET /drive/v3/about':
        only(queryOf(call), ['fields']);
        return json(200, { user: { displayName: 'Dana Reel', emailAddress: 'dana@example.com' } });
      case 'GET /drive/v3/files': {
        const { q, fields, spaces, orderBy } = only(queryOf(call), ['q', 'fields'], ['spaces', 'orderBy']);
        demand(fields === 'files(id)', 'unknown fields');
        demand(!spaces || spaces === 'appDataFolder', 'unknown space');
        // Uploads are pushed to the end of `files`, so the array is already in order of creation
        // and needs no sorting. Without `orderBy`, the result is reversed, which exposes an app
        // that relies on the order.
        demand(!orderBy || orderBy === 'createdTime', 'unknown order');
        // Removes the escapes: `name = 'it\'s'` captures `it\'s`, which becomes `it's`.
        const name = QUERY.exec(q)?.[1]?.replace(/\\(.)/g, '$1');
        demand(name, 'invalid query');
        // Unlike a request for one file, a search without the needed scope gets 403. With the
        // scope but no match, it gets 200 and an empty list.
        if (!mayUse(!!spaces)) return this.failure(403);
        const found = this.files.filter(file => file.name === name && file.hidden === !!spaces);
        // Drive promises no order unless one is asked for.
        return json(200, { files: (orderBy ? found : found.toReversed()).map(file => ({ id: file.id })) });
      }
      case 'POST /upload/drive/v3/files': {
        // The upload is parsed first because its metadata decides whether the file is hidden, and
        // so which scope it needs. An existing name isn't refused; the upload becomes a second
        // file.
        const file = uploadedFile(call);
        if (!mayUse(file.hidden)) return this.failure(403);
        this.files.push(file);
        return json(200, { id: file.id });
      }
      default:
        throw new UnknownRequest('no such endpoint');
    }
  }
}

/**
 * The caller has already found the file and checked the scope. `route` has `ID` in place of the
 * file's own ID.
 */
async function fileOperation(call: Call, route: string, file: DriveFile): Promise<Reply> {
  switch (route) {
    case 'GET /drive/v3/files/ID':
      // The presence of `fields` decides between the checksum and the content; a request can't ask
      // for both.
      if (queryOf(call).fields) {
        demand(only(queryOf(call), ['fields']).fields === 'sha256Checksum', 'unknown fields');
        return json(200, { sha256Checksum: await sha256(file.text) });
      }
      demand(only(queryOf(call), ['alt']).alt === 'media', 'alt must be "media"');
      return { status: 200, body: file.text };
    case 'PATCH /upload/drive/v3/files/ID':
      demand(only(queryOf(call), ['uploadType']).uploadType === 'media', 'uploadType must be "media"');
      demandType(call, file.type);
      file.text = call.body;
      return json(200, { id: file.id });
    case 'POST /drive/v3/files/ID/permissions': {
      const { role, type } = only(bodyOf(call), ['role', 'type']);
      demand(role === 'reader' && type === 'anyone', 'unknown permission');
      demand(!file.hidden, 'files in the app-data space can’t be shared');
      file.shared = true;
      return json(200, { id: 'anyoneWithLink' });
    }
    default:
      throw new UnknownRequest('no such operation on a file');
  }
}

async function sha256(text: string): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
  // Padding keeps both digits of a small byte: 10 becomes `0a`, not `a`. The result is always 64
  // lowercase digits.
  return Array.from(digest, byte => byte.toString(16).padStart(2, '0')).join('');
}

function uploadedFile(call: Call): DriveFile {
  const { uploadType } = only(queryOf(call), ['uploadType', 'fields']);
  demand(uploadType === 'multipart', 'uploadType must be "multipart"');
  const boundary = /^multipart\/related; boundary=(\S+)$/.exec(call.headers['content-type'] ?? '')?.[1];
  demand(boundary, 'the boundary is missing');
  // The first boundary opens the body with no line break before it. Adding one lets a single
  // separator split all of them, so a well-formed body gives an empty `before`, then the metadata,
  // the content and the closing `--`.
  const [before, ...parts] = `\r\n${call.body}`.split(`\r\n--${boundary}`);
  demand(before === '' && parts.length === 3 && parts[2]?.trim() === '--', 'expected two parts');
  // The `s` flag lets the content span several lines. The closing `--` doesn't match, but its null
  // is never read.
  const [metadata, content] = parts.map(part => /^\r\nContent-Type: (.+?)\r\n\r\n(.*)$/s.exec(part));
  demand(metadata?.[1] === 'application/json' && content, 'a part is malformed');
  const { name, parents } = only(objectIn(metadata[2]), ['name'], ['parents', 'mimeType']);
  // A list with one entry turns into that entry as a string, so `['appDataFolder']` passes and a
  // list of two parents doesn't.
  demand(!parents || String(parents) === 'appDataFolder', 'unknown parent');
  return {
    id: newId('file'),
    name: String(name),
    type: content[1] ?? '',
    text: content[2] ?? '',
    hidden: !!parents,
  };
}
