/** Unlocking by fingerprint, face or Windows Hello, through WebAuthn. It opens a second wrapped copy of the data key. */
import { fromB64, fromB64url, toB64, toB64url } from '../core/base/base64';
import { bytes, decrypt, encrypt, hkdfKey, utf8 } from '../core/base/crypto';
import { config, setOption, type BioRecord } from './config';
import { adopt, rawDataKey } from './data-key';
import { deviceKey, forgetDeviceKey } from './device-key';
import { ES256, RS256, verifyAssertion } from './signature';

type Credential<Response> = PublicKeyCredential & { response: Response };
type Asserted = Credential<AuthenticatorAssertionResponse>;

const TIMEOUT = 60_000;
/** In the authenticator data, the flags follow the 32-byte hash of the relying party id. */
const FLAGS_OFFSET = 32;
const USER_VERIFIED = 0x04;

export async function bioAvailable(): Promise<boolean> {
  try {
    return await PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable();
  } catch {
    // Some browsers and web views have no WebAuthn at all.
    return false;
  }
}

/** Throws `NotAllowedError` if the user cancels. A failed enrolment saves nothing. */
export async function enrolBio(): Promise<BioRecord['mode']> {
  const raw = rawDataKey();
  if (!raw) throw new Error('Set a PIN first');
  const challenge = bytes(32);
  const credential = (await navigator.credentials.create({
    publicKey: {
      challenge,
      rp: { name: 'Zarn', id: location.hostname },
      user: { id: bytes(16), name: 'zarn', displayName: 'Zarn' },
      pubKeyCredParams: [ES256, RS256].map(alg => ({ type: 'public-key', alg })),
      authenticatorSelection: {
        authenticatorAttachment: 'platform',
        userVerification: 'required',
        residentKey: 'preferred',
      },
      timeout: TIMEOUT,
      attestation: 'none',
      extensions: { prf: {} },
    },
  })) as Credential<AuthenticatorAttestationResponse>;
  const { response } = credential;
  checkChallenge(response, challenge);

  // Safari before version 16 lacks these two methods.
  const pub = response.getPublicKey?.();
  const record = {
    id: toB64url(new Uint8Array(credential.rawId)),
    pub: pub ? toB64(new Uint8Array(pub)) : null,
    alg: response.getPublicKeyAlgorithm?.() ?? null,
    mode: credential.getClientExtensionResults().prf?.enabled ? 'prf' : 'device',
    prfSalt: toB64(bytes(32)),
  } satisfies Omit<BioRecord, 'wrap'>;
  // Most authenticators evaluate the PRF only in an assertion, so the user sees a second prompt.
  const key = record.mode === 'prf' ? await prfKey(record, await assert(record)) : await deviceKey(true);
  if (!key) throw new Error('This device did not provide a biometric key');
  setOption({ bio: { ...record, wrap: await encrypt(key, raw) } });
  return record.mode;
}

/** Returns false if biometric unlock is off. Otherwise it either holds the data key or throws. */
export async function unlockBio(): Promise<boolean> {
  const record = config()?.bio;
  if (!record) return false;
  const assertion = await assert(record);
  const flags = new Uint8Array(assertion.response.authenticatorData)[FLAGS_OFFSET] ?? 0;
  if (!(flags & USER_VERIFIED)) throw new Error('The device did not verify you');
  const key = await wrappingKey(record, assertion);
  const raw = await decrypt(key, record.wrap);
  // The device may have been erased while the prompt was open.
  if (!config()) return false;
  await adopt(raw);
  return true;
}

export async function forgetBio(): Promise<void> {
  setOption({ bio: null });
  await forgetDeviceKey();
}

export async function assert({ id, mode, prfSalt }: Omit<BioRecord, 'wrap'>): Promise<Asserted> {
  const challenge = bytes(32);
  const assertion = (await navigator.credentials.get({
    publicKey: {
      challenge,
      rpId: location.hostname,
      userVerification: 'required',
      timeout: TIMEOUT,
      allowCredentials: [{ type: 'public-key', id: fromB64url(id), transports: ['internal'] }],
      ...(mode === 'prf' && { extensions: { prf: { eval: { first: fromB64(prfSalt) } } } }),
    },
  })) as Asserted;
  checkChallenge(assertion.response, challenge);
  return assertion;
}

/** Returns null if the response's client data can't be read. */
function clientChallenge({ clientDataJSON }: AuthenticatorResponse): string | null {
  try {
    return (JSON.parse(utf8(new Uint8Array(clientDataJSON))) as { challenge?: string }).challenge ?? null;
  } catch {
    return null;
  }
}

function checkChallenge(response: AuthenticatorResponse, sent: Uint8Array): void {
  if (clientChallenge(response) !== toB64url(sent)) throw new Error('Biometric reply did not match');
}

async function wrappingKey(record: BioRecord, assertion: Asserted): Promise<CryptoKey> {
  if (record.mode === 'prf') {
    const key = await prfKey(record, assertion);
    if (!key) throw new Error('No biometric key came back');
    return key;
  }
  if (record.pub && !(await verifyAssertion(record, assertion))) throw new Error('Biometric check failed');
  const key = await deviceKey();
  if (!key) throw new Error('The biometric key is missing on this device; use the PIN');
  return key;
}

async function prfKey(
  { prfSalt }: Pick<BioRecord, 'prfSalt'>,
  assertion: Asserted,
): Promise<CryptoKey | null> {
  const secret = assertion.getClientExtensionResults().prf?.results?.first as ArrayBuffer | undefined;
  return secret ? hkdfKey(new Uint8Array(secret), fromB64(prfSalt), 'zarn-bio') : null;
}
