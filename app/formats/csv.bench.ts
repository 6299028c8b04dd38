import { test } from 'vitest';
import { compare, report } from '../../test/bench';
import { parseSeparated } from './csv';

test('separated values', async () => {
  const rows = Array.from({ length: 9000 }, (_, i) =>
    [
      `Camera body ${i}`,
      'Camera',
      `AB${i * 7919}`,
      i % 5,
      `${i}.50`,
      '2024-03-01',
      'Shelf 4',
      '',
      'Box',
      'ok',
    ].join(),
  );
  // Decode the text as a file would be. V8 scans a concatenated string more slowly than a flat one.
  const text = new TextDecoder().decode(new TextEncoder().encode(rows.join('\r\n')));
  const ratio = await compare(
    () => parseSeparated(text),
    () => text.split('\r\n').map(line => line.split(',')),
  );
  report('Reading separated values against splitting the text at its separators', ratio, 2);
});
