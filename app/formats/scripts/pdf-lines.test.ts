import { describe, expect, test } from 'vitest';
import { effort } from '../../../test/effort';
import { PageLines, type Piece } from './pdf-lines';

/** Creates a text piece whose characters are 10 units high and 6 wide. */
const at = (x: number, y: number, text: string): Piece => ({ text, x, y, width: text.length * 6, size: 10 });
/** Creates left-aligned rows, 12 units apart. */
const rows = (...texts: string[]): Piece[] => texts.map((text, row) => at(50, 700 - 12 * row, text));

function read(...pages: Piece[][]): string[] {
  const all = new PageLines();
  for (const page of pages) all.add(page);
  return all.lines.map(({ text, dir }) => (dir ? `dir: ${text}` : text));
}

describe('rows and paragraphs', () => {
  test.each<[string, Piece[], string[]]>([
    [
      'pieces in any order, a little apart in height',
      [at(100, 702.1, 'sea'), at(50, 700, 'The'), at(74, 704, 'wide'), at(50, 695.6, ' ')],
      ['The wide sea'],
    ],
    [
      'a space where a gap is, and only one',
      [at(50, 700, 'sing'), at(75.4, 700, 'ing '), at(110, 700, ' in'), at(130, 700, 'C')],
      ['singing in C'],
    ],
    [
      'rows up to 1.9 times their size apart',
      [at(50, 700, 'one'), at(50, 681, 'two'), at(50, 661, 'three')],
      ['one two', 'three'],
    ],
    [
      'an indent within 0.8 times the size',
      [at(50, 700, 'one'), at(58, 688, 'two'), at(59, 676, 'three')],
      ['one two', 'three'],
    ],
    [
      'names and numbers that begin a line, without space between the paragraphs',
      rows('ANA: One', 'two', 'DR. KHAN (smiling): Three.', '2. And four?', '3. Or'),
      ['ANA: One two', 'DR. KHAN (smiling): Three.', '2. And four?', '3. Or'],
    ],
    [
      'a date at the beginning of a row',
      rows('The harbour opens on the', '12. September, at noon.'),
      ['The harbour opens on the 12. September, at noon.'],
    ],
    [
      'page furniture in the midst of a speech',
      rows('Well,', '(MORE)', '12 CONTINUED: (2)', 'I never'),
      ['Well,', 'I never'],
    ],
  ])('%s', (_, page, lines) => {
    expect(read(page)).toEqual(lines);
  });
});

test('page numbers and continuation markers are dropped', () => {
  const furniture =
    "7|12.|Page 3|page 3 of 10|more|(MORE|Continued|(CONTINUED)|continued):|12 CONTINUED: (2)|13A CONTINUED: 13A|CONTINUED:|CONT'D|contd".split(
      '|',
    );
  const words = ['1234', 'Page', 'More tea', 'To be continued', '12 years continued'];
  const alone = (text: string, place: number) => at(50, 9000 - 50 * place, text);
  expect(read([...furniture, ...words].map(alone))).toEqual(words);
});

describe('across a page break', () => {
  test.each([
    ['joins a speech that had not ended', 'and so', 50, ['and so we go']],
    ['leaves one that had', 'and so.', 50, ['and so.', 'we go']],
    ['leaves the heading of a scene', 'INT. SEA - DAY', 50, ['INT. SEA - DAY', 'we go']],
    ['leaves another indent', 'and so', 52, ['and so', 'we go']],
    ['leaves another speaker', 'and so', 50, ['and so', 'BEN: we go'], 'BEN: we go'],
  ])('%s', (_, last, x, lines, first = 'we go') => {
    expect(read([at(50, 100, last)], [], [at(50, 780, '4.'), at(x, 700, first)])).toEqual(lines);
  });
});

describe('a picture and a sound column', () => {
  const heading = [at(50, 700, 'VIDEO'), at(300, 700, 'AUDIO (V.O.)')];

  test('separates the columns, orders lines by position, and keeps the columns on later pages', () => {
    expect(
      read(
        [
          at(50, 750, 'Draft 2'),
          ...heading,
          at(300, 660, 'Good morning.'),
          at(50, 660, 'Sunrise over'),
          at(50, 648, 'the harbour'),
          at(296, 600, 'Up.'),
          at(50, 590, 'Gulls'),
        ],
        [at(50, 700, 'Ferry'), at(300, 700, 'Come on')],
        [at(50, 700, 'Visuals'), at(200, 700, 'Voice-over'), at(50, 660, 'Wake'), at(250, 660, 'board.')],
      ),
    ).toEqual([
      'dir: Draft 2',
      'dir: Sunrise over the harbour',
      'Good morning.',
      'Up.',
      'dir: Gulls',
      'dir: Ferry',
      'Come on',
      'dir: Wake',
      'board.',
    ]);
  });

  test('finds the columns when their headings are centred', () => {
    const rows = [
      [at(120, 700, 'VIDEO'), at(400, 700, 'AUDIO')],
      [at(50, 680, 'Sunrise'), at(300, 680, 'Good morning to all.')],
      [at(50, 640, 'Gulls over'), at(130, 640, 'the harbour'), at(300, 640, 'Up.')],
    ];
    const lines = ['dir: Sunrise', 'Good morning to all.', 'dir: Gulls over the harbour', 'Up.'];
    expect(read(rows.flat())).toEqual(lines);
  });

  test('requires a row of headings with the picture column first', () => {
    const many = ['1', '2', '3', '4', '5'].map((text, place) => at(400 + 30 * place, 700, text));
    expect(read([...heading, ...many])).toEqual(['VIDEO AUDIO (V.O.) 1 2 3 4 5']);
    expect(read([at(50, 700, 'Sound'), at(300, 700, 'Vision')])).toEqual(['Sound Vision']);
    expect(read([at(50, 700, 'Videos'), at(300, 700, 'Audio')])).toEqual(['Videos Audio']);
    const sentence = [at(50, 700, 'Pictures'), at(104, 700, 'without'), at(152, 700, 'words.')];
    expect(read(sentence)).toEqual(['Pictures without words.']);
  });
});

test('a page of 100,000 pieces is processed quickly', async () => {
  const pieces = Array.from({ length: 100_000 }, (_, place) => at(place, 700, 'x '));
  expect(await effort(() => read(pieces))).toBeLessThan(2000);
});
