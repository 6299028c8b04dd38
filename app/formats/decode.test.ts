import { expect, test } from 'vitest';
import { decode } from './decode';

test.each([
  ['UTF-8 with its mark', [0xef, 0xbb, 0xbf, 0xc3, 0xa9], 'é'],
  ['UTF-16, little end first', [0xff, 0xfe, 0xe9, 0, 0x3d, 0xd8, 0x00, 0xde], 'é😀'],
  ['UTF-16, big end first', [0xfe, 0xff, 0, 0xe9], 'é'],
  ['a byte that UTF-8 cannot hold', [0x61, 0xe9, 0x62], 'aéb'],
  ['half a letter among whole ones', [0xc3, 0xa9, 0xc3, 0x2c, 0xc3, 0xa8], 'é\ufffd,è'],
  ['nothing', [], ''],
])('%s', (_, bytes, text) => expect(decode(Uint8Array.from(bytes))).toBe(text));
