import { expect, test } from 'vitest';
import { toB64url } from '../../core/base/base64';
import { deflate } from '../../core/base/inflate';
import { decode, encode, expand, squeeze } from './code';

const PAIRS = Array.from({ length: 32 }, (_, at) => (at * 7 + 3).toString(16).padStart(2, '0').toUpperCase());
const OFFER = `v=0
a=ice-ufrag:aB+/
a=ice-pwd:0123456789abcdefghij+/
a=fingerprint:sha-256 ${PAIRS.join(':')}
a=setup:actpass
a=candidate:1 1 udp 2113937151 192.168.1.7 50001 typ host generation 0
A=CANDIDATE:2 1 UDP 2113937150 fe80::1 50002 TYP HOST
a=candidate:3 1 tcp 1518280447 192.168.1.7 9 typ host tcptype active
a=candidate:4 1 udp 1677729535 203.0.113.9 50003 typ srflx raddr 192.168.1.7 rport 50001
a=candidate:5 1 udp 41885695 203.0.113.1 50004 typ relay raddr 203.0.113.9 rport 50003
`.replaceAll('\n', '\r\n');

const codeOf = async (value: unknown, kind = 'O'): Promise<string> =>
  `ZARN${kind}.${toB64url(await deflate(new TextEncoder().encode(JSON.stringify(value))))}`;

test('a code carries what another device needs to connect', async () => {
  const code = await encode(OFFER, 'O');
  const sdp = await decode(` ${code}\n`, 'O');
  expect(sdp).toContain(`a=fingerprint:sha-256 ${PAIRS.join(':')}\r\na=setup:actpass\r\n`);
  expect(sdp.match(/a=candidate.*/g)).toEqual([
    'a=candidate:1 1 udp 2122260223 192.168.1.7 50001 typ host generation 0',
    'a=candidate:2 1 udp 2122260222 fe80::1 50002 typ host generation 0',
    'a=candidate:3 1 udp 1686052605 203.0.113.9 50003 typ srflx raddr 0.0.0.0 rport 0 generation 0',
  ]);
  expect(squeeze(sdp)).toEqual(squeeze(OFFER));
  expect(expand(squeeze(sdp))).toBe(sdp);
});

test.each([
  ['nonsense', 'That is not a Zarn link code'],
  ['zarnO.abc', 'That is not a Zarn link code'],
  ['ZARNO.ab c', 'That is not a Zarn link code'],
  ['ZARNA.abc', 'That is a reply code. Scan it on the device that showed the first code.'],
  ['ZARNO.abc', 'This link code is damaged. Show a new one and try again.'],
])('the code %j is refused with a sentence', (code, message) =>
  expect(decode(code, 'O')).rejects.toThrow(message),
);

test('a first code is no reply', () =>
  expect(decode('ZARNO.abc', 'A')).rejects.toThrow(
    'That is a first-device code. Scan it with "Scan a code" on the other device.',
  ));

const good = squeeze(OFFER);
test.each([
  null,
  { ...good, u: 'abcd\r\na=candidate:9' },
  { ...good, p: 'short' },
  { ...good, f: good.f.slice(1) },
  { ...good, s: 'holdconn' },
  { ...good, c: null },
  { ...good, c: [['192.168.1.7\r\nm=audio', 5, 'h']] },
  { ...good, c: [['192.168.1.7', 65_536, 'h']] },
  { ...good, c: [['192.168.1.7', 5, 'relay']] },
  { ...good, more: 'x'.repeat(30_000) },
])('a code with unexpected content is refused (%#)', async content =>
  expect(decode(await codeOf(content), 'O')).rejects.toThrow('damaged'),
);
