import { expect, test } from 'vitest';
import type { LogNote } from '../../core/store/model';
import { segments } from './segments';

const mark = (id: string, start?: number, end?: number): LogNote => ({ id, start, end });

test.each<[string, LogNote[], string]>([
  ['overlapping marks', [mark('a', 0, 7), mark('b', 4, 13)], '[a]*one *[b]*two** three*'],
  ['a mark of the whole line', [mark('a')], 'one two three'],
  ['a mark past the end of an edited line', [mark('a', 20, 30), mark('b', 8, 30)], 'one two [b]*three*'],
])('%s', (_, marks, expected) => {
  const shown = segments('one two three', marks)
    .map(
      ({ marks: starting, text, marked }) =>
        starting.map(({ id }) => `[${id}]`).join('') + (marked ? `*${text}*` : text),
    )
    .join('');
  expect(shown).toBe(expected);
});
