import { expect, test } from 'vitest';
import { buildScript, SAMPLE_SCRIPT, textToLines } from './script';

const kinds = (text: string) => buildScript('', textToLines(text)).paras.map(({ kind }) => kind);

test('plain text yields one trimmed line for each non-blank line', () => {
  expect(textToLines('\r\n \n  One \r\n\n**two**\t\rthree')).toEqual([
    { text: 'One', heading: false },
    { text: '**two**', heading: false },
    { text: 'three', heading: false },
  ]);
  expect(textToLines('\r\n \n')).toEqual([]);
  expect(textToLines(undefined)).toEqual([]);
});

test('the sample is a short screenplay', () => {
  const { paras } = buildScript('Sample', textToLines(SAMPLE_SCRIPT));
  expect(paras.map(({ kind }) => kind).join(' ')).toBe(
    'heading para character paren dialogue para character dialogue heading para character dialogue transition',
  );
  expect(new Set(paras.map(({ id }) => id)).size).toBe(13);
});

test('buildScript keeps the kinds, directions and marks of its lines', () => {
  const script = buildScript('Film', [
    { text: 'INT. SEA', dir: true, kind: 'heading', marks: [[0, 3, 'b']] },
    { text: 'INT. SEA', kind: 'dialogue', style: 'x', marks: [] },
    { text: 'Chapter one', heading: true },
  ]);
  expect(script).toEqual({
    name: 'Film',
    imported: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
    paras: [
      { id: expect.any(String), text: 'INT. SEA', kind: 'para', dir: true, marks: [[0, 3, 'b']] },
      { id: expect.any(String), text: 'INT. SEA', kind: 'dialogue' },
      { id: expect.any(String), text: 'Chapter one', kind: 'heading' },
    ],
  });
});

test.each([
  ['heading', ['int. sea', '7A EXT. SEA 7A', 'INT./EXT. CAR', 'I/E CAR', 'Est. 1984', 'Scene 4', 'act\t2']],
  [
    'para',
    [
      '2 extras',
      'Scene four',
      'FADE TO BLACK',
      'Extra',
      `(${'x'.repeat(58)})`,
      'Hm (yes)',
      '12',
      'ALL GO!',
      'LAYLA: كيف حالك اليوم؟',
      'MIKA: こんにちは、ようこそ。',
      'IDA: (laughs)',
      'UK (London and Leeds)',
    ],
  ],
  [
    'character',
    [
      'IDA',
      "IDA (CONT'D)",
      'IDA (to camera)',
      'ÉMILE 2',
      'ИВАН',
      'GUARDIA Nº 2',
      '.FORCED SCENE',
      'X'.repeat(40),
    ],
  ],
  ['paren', ['(softly)', `(${'x'.repeat(57)})`]],
  ['transition', ['CUT TO:', 'Fade in', 'SMASH CUT:', 'dissolve to black']],
])('recognises a %s', (kind, lines) => {
  for (const line of lines) expect([line, ...kinds(line)]).toEqual([line, kind]);
});

test('only the line after a character name or a parenthetical is dialogue', () => {
  expect(kinds('IDA\n(low)\nYes.\nNo.')).toEqual(['character', 'paren', 'dialogue', 'para']);
  expect(kinds('IDA\nYes.\n(low)\nNo.\nFADE TO BLACK')).toEqual([
    'character',
    'dialogue',
    'paren',
    'dialogue',
    'para',
  ]);
});

test.each([
  ['a name and its speech', 'IDA\n(low)\nYes.\nNo.', 'character paren dialogue dialogue'],
  ['two names', 'IDA\nYes.\nShe sits.\nBO\nNo.', 'character dialogue para character dialogue'],
  ['a list of shots', 'MONTAGE\nIda runs.\nIda rests.', 'character dialogue para'],
  ['a heading', 'FLASHBACK\nINT. SEA\nRain.', 'character heading para'],
])('between blank lines in a scene, finds the speech in %s', (_, block, expected) => {
  for (const end of ['\n', '\r\n'])
    expect(kinds(`INT. SEA\n\n${block}\n\nRain.`.replaceAll('\n', end)).join(' ')).toBe(
      `heading ${expected} para`,
    );
});

test.each([
  ['I told you not to call me at', 'work, they can hear us.', 'dialogue'],
  ['When I was a little girl my father and', 'I drove down this road.', 'dialogue'],
  ['I told you not to call me.', 'she hangs up', 'para'],
  ['Not now', 'she hangs up', 'para'],
  ['I told you not to call me at work', 'She hangs up.', 'para'],
])('speech that is wrapped stays dialogue: "%s" and "%s"', (speech, below, kind) =>
  expect(kinds(`IDA\n${speech}\n${below}`).at(-1)).toBe(kind),
);
