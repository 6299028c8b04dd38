/** The server's side of the authorisation-code flow with PKCE (RFC 7636), shared by the Dropbox and Microsoft stand-ins. */
import { consentPage, demand, newId } from './http';
import type { Reply } from './network';

type Authorisation = Record<
  'client_id' | 'response_type' | 'redirect_uri' | 'state' | 'code_challenge' | 'code_challenge_method',
  string
> & { scope?: string };

type Exchange = Record<'client_id' | 'code' | 'code_verifier' | 'redirect_uri', string>;

export class AuthorisationCodes {
  readonly #pending = new Map<string, Authorisation>();

  signInPage(request: Authorisation): Reply {
    demand(request.response_type === 'code', 'response_type must be "code"');
    demand(request.code_challenge_method === 'S256', 'the challenge method must be S256');
    const code = newId('code');
    this.#pending.set(code, request);
    const { redirect_uri, state } = request;
    return consentPage(redirect_uri, { code, state }, { error: 'access_denied', state });
  }

  /** Returns the request that the code was issued for, or null if anything doesn't match. A code works once. */
  async redeem({ client_id, code, code_verifier, redirect_uri }: Exchange): Promise<Authorisation | null> {
    const request = this.#pending.get(code);
    this.#pending.delete(code);
    if (request?.client_id !== client_id || request.redirect_uri !== redirect_uri) return null;
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(code_verifier));
    const base64 = btoa(String.fromCharCode(...new Uint8Array(digest)));
    const challenge = base64.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
    return challenge === request.code_challenge ? request : null;
  }
}
