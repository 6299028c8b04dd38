/** Stands in for the Microsoft identity platform and Microsoft Graph, which tests can't reach: one account's app folder. */
import { MICROSOFT_GRAPH, MICROSOFT_SIGN_IN } from '../../app/core/settings';
import { bearerOf, bodyOf, demand, formOf, json, newId, only, queryOf, routeOf, Versions } from './http';
import { MicrosoftCalendar } from './microsoft-calendar';
import { UnknownRequest, type Call, type Reply, type Service } from './network';
import { AuthorisationCodes } from './oauth';

export const MICROSOFT_CLIENT = '00000000-0000-4000-8000-000000000001';

const OAUTH = `${MICROSOFT_SIGN_IN}/common/oauth2/v2.0`;
const DOWNLOADS = 'https://public.files.example';
/**
 * The first group is the file name and the second an optional action with its leading colon:
 * `approot:/db.json:/content` gives `db.json` and `:/content`, while `approot:/db.json` gives only
 * the name.
 */
const APP_FOLDER = /^\/v1\.0\/me\/drive\/special\/approot:\/([^:/]+)(:\/\w+)?$/;
const CONFLICTS = '@microsoft.graph.conflictBehavior';
const DOWNLOAD_URL = '@microsoft.graph.downloadUrl';
const FILES = 'Files.ReadWrite.AppFolder';
const SCOPES = ['openid', 'profile', 'offline_access', FILES, 'Calendars.ReadWrite'];

/**
 * Statuses that are not listed, such as the 412 of a failed `If-Match`, get the fallback code in
 * `failure`.
 */
const FAILURES = new Map([
  [401, 'InvalidAuthenticationToken'],
  [403, 'accessDenied'],
  [404, 'itemNotFound'],
  [409, 'resourceModified'],
  [429, 'activityLimitReached'],
]);

/**
 * The sign-in page stores a request under a code, the token endpoint trades that code for tokens,
 * and an access token then opens the file and calendar routes as far as its permissions go. All
 * state lives in the instance, so tests can read or change `files` directly between calls.
 */
export class Microsoft implements Service {
  readonly origins = [MICROSOFT_SIGN_IN, MICROSOFT_GRAPH, DOWNLOADS];
  /** The app folder's files by name. */
  readonly files = new Map<string, string>();
  readonly calendar = new MicrosoftCalendar();
  readonly #versions = new Versions();
  readonly #codes = new AuthorisationCodes();
  /** The permissions that the user has consented to. */
  readonly #consented = new Set<string>();
  /** The permissions of each access token. */
  readonly #accessTokens = new Map<string, string[]>();
  /**
   * Using a refresh token adds a new one without removing the old one, so each keeps working until
   * `revoke`.
   */
  readonly #refreshTokens = new Set<string>();
  /** The file name behind each download address. */
  readonly #downloads = new Map<string, string>();

  /** Ends every sign-in, as Microsoft does for a browser after 24 hours. */
  revoke(): void {
    // Files and consent stay. An old access token then gets a 401 and an old refresh token gets
    // `invalid_grant`, so the app has to go through the sign-in page again.
    this.#accessTokens.clear();
    this.#refreshTokens.clear();
  }

  /** Returns an access token, for tests that skip the sign-in. */
  issueToken(scopes: string[]): string {
    // The permissions are stored as given, without a look at what the user consented to. `#token`
    // makes that check before it calls this.
    const token = newId('access');
    this.#accessTokens.set(token, scopes);
    return token;
  }

  failure(status: number): Reply {
    return json(status, {
      error: { code: FAILURES.get(status) ?? 'serviceNotAvailable', message: 'Failed' },
    });
  }

  /**
   * The sign-in, token and download routes come before the bearer check because none of them is
   * called with an access token.
   */
  answer(call: Call): Reply | Promise<Reply> {
    const route = routeOf(call);
    if (route === `GET ${OAUTH}/authorize`) return this.#authorise(call);
    if (route === `POST ${OAUTH}/token`) return this.#token(call);
    if (route.startsWith(`GET ${DOWNLOADS}/`)) return this.#download(call);

    const { origin, pathname } = new URL(call.url);
    demand(origin === MICROSOFT_GRAPH, 'no such endpoint');
    const scopes = this.#accessTokens.get(bearerOf(call));
    if (!scopes) return this.failure(401);
    // Each API has its own permission: a known token without the right one gets a 403, whereas an
    // unknown or revoked token has already got a 401.
    if (/^\/v1\.0\/me\/(calendars|events)/.test(pathname))
      return scopes.includes('Calendars.ReadWrite') ? this.calendar.answer(call) : this.failure(403);
    // Without a match the empty array leaves `name` undefined, which the next line refuses.
    const [, name, action = ''] = APP_FOLDER.exec(pathname) ?? [];
    demand(name, 'no such endpoint');
    // Decoding waits until the path has been matched, so an encoded slash or colon in a name isn't
    // taken for a separator.
    return scopes.includes(FILES) ? this.#file(call, decodeURIComponent(name), action) : this.failure(403);
  }

  #file(call: Call, name: string, action: string): Reply {
    const exists = this.files.has(name);
    // Method and action together pick the operation: a PUT on `:/content` becomes `PUT:/content`,
    // and a plain GET has an empty action.
    switch (call.method + action) {
      case 'GET': {
        const { select } = only(queryOf(call), ['select']);
        demand(select.split(',').includes(DOWNLOAD_URL), 'the download address was not selected');
        if (!exists) return this.failure(404);
        const url = `${DOWNLOADS}/${newId('download')}`;
        // The address is tied to the name, not to the contents, so a later download returns
        // whatever the file holds by then.
        this.#downloads.set(url, name);
        return json(200, { id: name, eTag: this.#etagOf(name), [DOWNLOAD_URL]: url });
      }
      case 'PUT:/content':
        demand(call.headers['content-type'], 'Content-Type is missing');
        // Without `If-Match` the write is unconditional. A missing file has a null eTag, so any
        // `If-Match` on it fails with 412.
        if (call.headers['if-match'] && call.headers['if-match'] !== this.#etagOf(name))
          return this.failure(412);
        // With `fail`, a write may only create a file. Two devices that both save a first copy
        // thus can't overwrite each other: the second gets a 409.
        if (only(queryOf(call), [], [CONFLICTS])[CONFLICTS] === 'fail' && exists) return this.failure(409);
        this.files.set(name, call.body);
        // `exists` was read before the write, so a new file gives 201, while the eTag is taken
        // afterwards and belongs to the contents just saved.
        return json(exists ? 200 : 201, { id: name, name, eTag: this.#etagOf(name) });
      case 'POST:/createLink': {
        const { type, scope } = only(bodyOf(call), ['type', 'scope']);
        demand(type === 'view' && scope === 'anonymous', 'a calendar app needs an anonymous view link');
        return exists
          ? json(201, { link: { webUrl: `https://1drv.example/u/${name}?e=key` } })
          : this.failure(404);
      }
      default:
        // This includes GET :/content, whose redirect a browser can't follow with an Authorization header.
        throw new UnknownRequest('no such operation on a file');
    }
  }

  #etagOf(name: string): string | null {
    // The double quotes are part of the tag, and `If-Match` has to repeat them because the
    // comparison is exact.
    return this.files.has(name) ? `"{${name}},${this.#versions.of(name, this.files.get(name))}"` : null;
  }

  #download(call: Call): Reply {
    demand(!call.headers.authorization, 'a download address takes no Authorization header');
    const body = this.files.get(this.#downloads.get(call.url) ?? '');
    // The test is for undefined, so a file with empty contents is still served with a 200.
    return body === undefined ? this.failure(404) : { status: 200, body };
  }

  #authorise(call: Call): Reply {
    const request = only(
      queryOf(call),
      [
        'client_id',
        'response_type',
        'response_mode',
        'redirect_uri',
        'scope',
        'state',
        'code_challenge',
        'code_challenge_method',
      ],
      ['login_hint', 'prompt'],
    );
    demand(request.client_id === MICROSOFT_CLIENT, 'unknown client');
    demand(request.response_mode === 'query', 'response_mode must be "query"');
    demand(scopesIn(request.scope).includes('offline_access'), 'only offline_access gives a refresh token');
    // The whole request is kept with the code, which is how `#token` later learns which
    // permissions the user saw.
    return this.#codes.signInPage(request);
  }

  /**
   * Both grants end in the same permission check and the same reply. Only redeeming a code can add
   * consent; a refresh has to make do with what was given before.
   */
  async #token(call: Call): Promise<Reply> {
    const form = formOf(call);
    demand(form.client_id === MICROSOFT_CLIENT, 'unknown client');
    if (form.grant_type === 'refresh_token') {
      const { refresh_token } = only(form, ['client_id', 'grant_type', 'refresh_token', 'scope']);
      if (!this.#refreshTokens.has(refresh_token))
        return refusal('AADSTS700084: The refresh token has expired.');
    } else {
      demand(form.grant_type === 'authorization_code', 'unknown grant_type');
      const request = await this.#codes.redeem(
        only(form, ['client_id', 'grant_type', 'code', 'redirect_uri', 'code_verifier', 'scope']),
      );
      if (!request) return refusal('AADSTS70000: The code is not valid.');
      // Consent comes from the sign-in request, not from this form. After a sign-in for
      // `offline_access` alone, a form that asks for `Calendars.ReadWrite` as well is refused
      // below, unless an earlier sign-in covered it.
      for (const scope of scopesIn(request.scope)) this.#consented.add(scope);
    }

    const scopes = scopesIn(form.scope);
    if (!scopes.every(scope => this.#consented.has(scope)))
      return refusal('AADSTS65001: The user has not consented to use the application.');
    const [access_token, refresh_token] = [this.issueToken(scopes), newId('refresh')];
    this.#refreshTokens.add(refresh_token);
    const id_token = scopes.includes('openid') ? idToken() : undefined;
    return json(200, { token_type: 'Bearer', expires_in: 3600, access_token, refresh_token, id_token });
  }
}

function scopesIn(text = ''): string[] {
  const scopes = text.split(' ');
  for (const scope of scopes) demand(SCOPES.includes(scope), `unknown permission "${scope}"`);
  return scopes;
}

/**
 * The token endpoint reports errors in OAuth's shape, unlike the nested `error` object that
 * `failure` builds for Graph.
 */
const refusal = (error_description: string): Reply =>
  json(400, { error: 'invalid_grant', error_description });

/**
 * Only the middle part carries data. The other two are plain words, so the token can be read but
 * would not pass a signature check. A JWT has no `=` padding, which `btoa` adds.
 */
function idToken(): string {
  const claims = btoa(JSON.stringify({ name: 'Dana Reel', preferred_username: 'dana@example.com' }));
  return `header.${claims.replaceAll('=', '')}.signature`;
}
