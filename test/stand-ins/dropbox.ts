/** Stands in for Dropbox, which tests can't reach: its sign-in, and one account's app folder in API version 2. */
import { DROPBOX_API, DROPBOX_CONTENT, DROPBOX_WEB } from '../../app/core/settings';
import {
  bearerOf,
  bodyOf,
  demand,
  demandType,
  formOf,
  json,
  newId,
  objectIn,
  only,
  queryOf,
  routeOf,
  Versions,
} from './http';
import { UnknownRequest, type Call, type Reply, type Service } from './network';
import { AuthorisationCodes } from './oauth';

export const DROPBOX_KEY = 'stand-in-app-key';

const FAILURES = new Map([
  [401, 'expired_access_token'],
  [409, 'path/restricted_content'],
  [429, 'too_many_requests'],
]);

/**
 * The only mode that is an object. The other two, "add" and "overwrite", are plain strings.
 */
type Mode = { '.tag': 'update'; update: string };

/**
 * The tag is the first part of the summary: "path/conflict/file" gives the summary
 * "path/conflict/file/.." and the tag "path".
 */
const apiError = (status: number, summary: string): Reply =>
  json(status, { error_summary: `${summary}/..`, error: { '.tag': summary.split('/')[0] } });

export class Dropbox implements Service {
  readonly origins = [DROPBOX_WEB, DROPBOX_API, DROPBOX_CONTENT];
  /** The app folder's files by path. */
  readonly files = new Map<string, string>();
  readonly #revs = new Versions();
  /**
   * Shared links by file path, at most one for each.
   */
  readonly #links = new Map<string, string>();
  /**
   * Shared by both halves of the sign-in: `#authorise` starts it here, and `#token` redeems the
   * code.
   */
  readonly #codes = new AuthorisationCodes();
  readonly #accessTokens = new Set<string>();
  readonly #refreshTokens = new Set<string>();

  /** Ends every sign-in, as when the user disconnects the app in their Dropbox account. */
  revoke(): void {
    this.#accessTokens.clear();
    this.#refreshTokens.clear();
  }

  /** Returns an access token, for tests that skip the sign-in. */
  issueToken(): string {
    const token = newId('access');
    this.#accessTokens.add(token);
    return token;
  }

  /**
   * A status without a summary gets an HTML body, so callers can't count on JSON in every error.
   */
  failure(status: number): Reply {
    const summary = FAILURES.get(status);
    return summary ? apiError(status, summary) : { status, body: '<html>Error</html>' };
  }

  /**
   * The two sign-in routes come before the token check, since a caller has no access token yet at
   * that point. Every other route needs one that was issued here and not revoked.
   */
  answer(call: Call): Reply | Promise<Reply> {
    const route = routeOf(call);
    if (route === `GET ${DROPBOX_WEB}/oauth2/authorize`) return this.#authorise(call);
    if (route === `POST ${DROPBOX_API}/oauth2/token`) return this.#token(call);
    if (!this.#accessTokens.has(bearerOf(call))) return this.failure(401);
    switch (route) {
      case `POST ${DROPBOX_API}/2/users/get_current_account`:
        demand(!call.body && !call.headers['content-type'], 'this call takes no body');
        return json(200, { name: { display_name: 'Dana Reel' }, email: 'dana@example.com' });
      case `POST ${DROPBOX_CONTENT}/2/files/download`:
        return this.#download(call);
      case `POST ${DROPBOX_API}/2/files/get_metadata`: {
        const path = pathIn(only(bodyOf(call), ['path']));
        return this.files.has(path) ? json(200, this.#metadata(path)) : apiError(409, 'path/not_found');
      }
      case `POST ${DROPBOX_CONTENT}/2/files/upload`:
        return this.#upload(call);
      case `POST ${DROPBOX_API}/2/sharing/create_shared_link_with_settings`:
        return this.#createLink(pathIn(only(bodyOf(call), ['path'])));
      case `POST ${DROPBOX_API}/2/sharing/list_shared_links`: {
        // A file without a link gives an empty list, not an error.
        const url = this.#links.get(pathIn(only(bodyOf(call), ['path', 'direct_only'])));
        return json(200, { links: url ? [{ url }] : [], has_more: false });
      }
      default:
        throw new UnknownRequest('no such endpoint');
    }
  }

  #authorise(call: Call): Reply {
    const request = only(queryOf(call), [
      'client_id',
      'response_type',
      'code_challenge',
      'code_challenge_method',
      'token_access_type',
      'redirect_uri',
      'state',
    ]);
    demand(request.client_id === DROPBOX_KEY, 'unknown app key');
    demand(request.token_access_type === 'offline', 'only offline access gives a refresh token');
    return this.#codes.signInPage(request);
  }

  /**
   * A refresh returns only a new access token, and the refresh token stays valid for further use
   * until `revoke`. Exchanging a code returns both.
   */
  async #token(call: Call): Promise<Reply> {
    const form = formOf(call);
    const refused = json(400, { error: 'invalid_grant' });
    if (form.grant_type === 'refresh_token') {
      const { refresh_token, client_id } = only(form, ['grant_type', 'refresh_token', 'client_id']);
      const valid = client_id === DROPBOX_KEY && this.#refreshTokens.has(refresh_token);
      return valid ? json(200, this.#newAccess()) : refused;
    }
    demand(form.grant_type === 'authorization_code', 'unknown grant_type');
    const exchange = only(form, ['grant_type', 'code', 'client_id', 'code_verifier', 'redirect_uri']);
    // The refresh token is created only after the code is redeemed, so a refused exchange leaves
    // no valid token behind.
    if (!(await this.#codes.redeem(exchange))) return refused;
    const refresh_token = newId('refresh');
    this.#refreshTokens.add(refresh_token);
    return json(200, { ...this.#newAccess(), refresh_token });
  }

  #newAccess(): object {
    return { access_token: this.issueToken(), token_type: 'bearer', expires_in: 14_400 };
  }

  #download(call: Call): Reply {
    demand(!call.body && !call.headers['content-type'], 'a download takes no body');
    const path = pathIn(only(argumentOf(call), ['path']));
    const body = this.files.get(path);
    // Compares with undefined because an empty file is a valid download, and its empty string is
    // falsy.
    if (body === undefined) return apiError(409, 'path/not_found');
    return { status: 200, headers: { 'dropbox-api-result': JSON.stringify(this.#metadata(path)) }, body };
  }

  /**
   * Uploads, downloads and metadata requests all take the revision from here, so a client can send
   * back the one it got from any of them.
   */
  #metadata(path: string): { path_display: string; rev: string } {
    return { path_display: path, rev: this.#revs.of(path, this.files.get(path)) };
  }

  #upload(call: Call): Reply {
    demandType(call, 'application/octet-stream');
    const argument = only(argumentOf(call), ['path'], ['mode', 'mute']);
    const path = pathIn(argument);
    const { mode } = argument;
    // Read before the file is replaced, as the mode is judged against the old revision. Null means
    // that there is no file yet.
    const rev = this.files.has(path) ? this.#metadata(path).rev : null;
    // "overwrite" accepts any state and "add" only a missing file. An update must name the current
    // revision: if the file is at "b", an update from "a" is a conflict. So is an update of a
    // missing file, since no string equals null.
    const isExpected =
      mode === 'overwrite' ||
      (mode === 'add' ? rev === null : only(mode as Mode, ['.tag', 'update']).update === rev);
    if (!isExpected) return apiError(409, 'path/conflict/file');
    this.files.set(path, call.body);
    // Reads the metadata after the file is stored, so the reply describes the new content.
    return json(200, this.#metadata(path));
  }

  #createLink(path: string): Reply {
    if (!this.files.has(path)) return apiError(409, 'path/not_found');
    // A second link is refused without giving the address of the first, which the caller can get
    // from list_shared_links.
    if (this.#links.has(path)) return apiError(409, 'shared_link_already_exists');
    // The path already starts with "/", so it follows the id directly.
    const url = `${DROPBOX_WEB}/scl/fi/${newId('link')}${path}?rlkey=key&dl=0`;
    this.#links.set(path, url);
    return json(200, { url });
  }
}

function argumentOf(call: Call): Record<string, unknown> {
  const header = call.headers['dropbox-api-arg'];
  demand(header && /^[ -~]+$/.test(header), 'Dropbox-API-Arg must be ASCII');
  return objectIn(header);
}

/**
 * Every route that names a file checks its path here, so the keys of `files` and `#links` start
 * with "/".
 */
function pathIn({ path }: { path: unknown }): string {
  demand(typeof path === 'string' && path.startsWith('/'), 'a path starts with "/"');
  return path;
}
