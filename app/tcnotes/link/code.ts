/**
 * Link codes. To connect, two devices must swap their WebRTC session descriptions (SDP). A whole description doesn't fit
 * a QR code that a phone reads from another screen, so a code carries only the values that differ between devices.
 */
import { fromB64url, toB64url } from '../../core/base/base64';
import { deflate, inflate } from '../../core/base/inflate';
import { isObject } from '../../core/base/value';

/** "O" marks the first device's code (an offer), "A" the reply to it (an answer). */
export type LinkCodeKind = 'O' | 'A';

type Candidate = readonly [address: string, port: number, type: 'h' | 's'];

interface Connection {
  /** The ICE user fragment. */
  readonly u: string;
  /** The ICE password. */
  readonly p: string;
  /** The SHA-256 fingerprint of the DTLS certificate, in base64url. */
  readonly f: string;
  /** The DTLS role. */
  readonly s: string;
  /** Where the device can be reached: "h" is an address on its own network, "s" its public one. */
  readonly c: readonly Candidate[];
}

const CODE = /^ZARN([OA])\.([\w-]+)$/;
/** The largest connection record that is inflated. It is far more than any device needs. */
const MAX_BYTES = 20_000;

const DAMAGED = 'This link code is damaged. Show a new one and try again.';
const WRONG_KIND: Record<LinkCodeKind, string> = {
  O: 'That is a first-device code. Scan it with "Scan a code" on the other device.',
  A: 'That is a reply code. Scan it on the device that showed the first code.',
};

export async function encode(sdp: string, kind: LinkCodeKind): Promise<string> {
  const json = new TextEncoder().encode(JSON.stringify(squeeze(sdp)));
  return `ZARN${kind}.${toB64url(await deflate(json))}`;
}

/** Returns the session description of a code. Every failure has a message for the user. */
export async function decode(text: string, expected: LinkCodeKind): Promise<string> {
  const [, kind, packed = ''] = CODE.exec(text.trim()) ?? [];
  if (!kind) throw new Error('That is not a Zarn link code');
  if (kind !== expected) throw new Error(WRONG_KIND[kind as LinkCodeKind]);
  let connection: unknown;
  try {
    const { bytes } = await inflate(fromB64url(packed), MAX_BYTES);
    connection = JSON.parse(new TextDecoder().decode(bytes));
  } catch (cause) {
    throw new Error(DAMAGED, { cause });
  }
  if (!isConnection(connection)) throw new Error(DAMAGED);
  return expand(connection);
}

/** Each value becomes part of a line, so none may contain a line break or a space. */
const isConnection = (value: unknown): value is Connection =>
  isObject(value) &&
  matches(value.u, /^[\w+/-]{4,256}$/) &&
  matches(value.p, /^[\w+/-]{22,256}$/) &&
  matches(value.f, /^[\w-]{43}$/) &&
  matches(value.s, /^(actpass|active|passive)$/) &&
  Array.isArray(value.c) &&
  value.c.every(isCandidate);

const matches = (value: unknown, pattern: RegExp): boolean =>
  typeof value === 'string' && pattern.test(value);

function isCandidate(value: unknown): value is Candidate {
  if (!Array.isArray(value)) return false;
  const [address, port, type] = value as unknown[];
  return (
    matches(address, /^[\w.:-]{1,255}$/) &&
    Number.isInteger(port) &&
    Number(port) > 0 &&
    Number(port) < 65_536 &&
    (type === 'h' || type === 's')
  );
}

const CANDIDATE = /^a=candidate:\S+ \d udp \d+ (\S+) (\d+) typ (host|srflx)\b/gim;

export function squeeze(sdp: string): Connection {
  const first = (name: string): string =>
    new RegExp(String.raw`^a=${name}[: ](\S+)`, 'm').exec(sdp)?.[1] ?? '';
  const fingerprint = first('fingerprint:sha-256').split(':');
  return {
    u: first('ice-ufrag'),
    p: first('ice-pwd'),
    f: toB64url(Uint8Array.from(fingerprint, pair => parseInt(pair, 16))),
    s: first('setup'),
    c: [...sdp.matchAll(CANDIDATE)].map(([, address = '', port, type]) => [
      address,
      Number(port),
      type?.toLowerCase() === 'host' ? 'h' : 's',
    ]),
  };
}

/** The priorities that browsers give to the first candidate of each type. */
const PRIORITY = { h: 2_122_260_223, s: 1_686_052_607 };

export function expand({ u, p, f, s, c }: Connection): string {
  const fingerprint = [...fromB64url(f)].map(byte => byte.toString(16).padStart(2, '0').toUpperCase());
  const candidates = c.map(([address, port, type], index) => {
    const source = type === 'h' ? 'host' : 'srflx raddr 0.0.0.0 rport 0';
    return `a=candidate:${index + 1} 1 udp ${PRIORITY[type] - index} ${address} ${port} typ ${source} generation 0`;
  });
  return [
    'v=0',
    'o=- 1 2 IN IP4 127.0.0.1',
    's=-',
    't=0 0',
    'a=group:BUNDLE 0',
    'a=msid-semantic: WMS',
    'm=application 9 UDP/DTLS/SCTP webrtc-datachannel',
    'c=IN IP4 0.0.0.0',
    `a=ice-ufrag:${u}`,
    `a=ice-pwd:${p}`,
    'a=ice-options:trickle',
    `a=fingerprint:sha-256 ${fingerprint.join(':')}`,
    `a=setup:${s}`,
    'a=mid:0',
    'a=sctp-port:5000',
    'a=max-message-size:262144',
    ...candidates,
    'a=end-of-candidates',
    '',
  ].join('\r\n');
}
