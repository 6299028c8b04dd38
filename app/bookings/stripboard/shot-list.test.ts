import { describe, expect, test } from 'vitest';
import { parseShotCsv, parseShotList, type ShotList } from './shot-list';

const words = ({ scenes, loose }: ShotList): string[] => [
  ...scenes.map(({ num, ie, set, tod, shots }) => `${[num, ie, set, tod].join('|')}: ${shots.join('; ')}`),
  ...loose,
];

test('shots belong to the scene heading above them', () =>
  expect(
    words(
      parseShotList(`Establishing, from the air
INT. KITCHEN - DAY
- Wide: Ana at the stove
[[ask Ben]]

# 2 Wide
Scene 12
  *Tracking* shot, along the quay
`),
    ),
  ).toEqual([
    '|INT|KITCHEN|DAY: Wide: Ana at the stove',
    '12|||: Tracking shot, along the quay',
    'Establishing, from the air',
  ]));

test.each([
  ['- Shot 4a: Wide', 'Wide'],
  ['* Wide', 'Wide'],
  ['3) Close-up', 'Close-up'],
  ['(3) Insert', 'Insert'],
  ['b) Tracking', 'Tracking'],
  ['12 - Wide', 'Wide'],
  ['SHOT 12. Wide', 'Wide'],
  ['A. Ruiz enters', 'A. Ruiz enters'],
  ['4K - wide shot', '4K - wide shot'],
  ['50mm on the kettle', '50mm on the kettle'],
])('the line "%s" is the shot "%s"', (line, shot) => expect(parseShotList(line).loose).toEqual([shot]));

test('a line can name both its scene and its shot', () =>
  expect(words(parseShotList('Scene 1, Shot 1: Wide\nScene 2 / Shot 1 - CU kettle'))).toEqual([
    '1|||: Wide',
    '2|||: CU kettle',
  ]));

describe('a spreadsheet', () => {
  test.each(['Scene #', 'Scene No.', 'Scene number', 'Sc.'])('has its scenes below “%s”', heading =>
    expect(words(parseShotList(`${heading},Shot #,Description\n12,1,Wide`))).toEqual(['12|||: Wide']),
  );

  test('has its shots by scene, with size and move in front', () =>
    expect(
      words(
        parseShotList(`Shot,Scene,Size,Move,Description\r
1,12,Wide,Dolly,"Ana at the stove, ""cooking"""\r
2,INT. KITCHEN - DAY,,,Kettle\r
\r
3,,Close,,\r
4,Sc. 4,,,One\r
5,SC. 4,,,Two\r
6,Scene 12,,,Three\r
7,Scout hall,,,Four\r
8,5,,,\r
`),
      ),
    ).toEqual([
      '12|||: Wide, Dolly: Ana at the stove, "cooking"',
      '|INT|KITCHEN|DAY: Kettle',
      '4|||: One; Two',
      '12|||: Three',
      'Scout hall|||: Four',
      'Close',
    ]));

  test('has the headings of its scenes below “Slugline”, beside their numbers', () =>
    expect(words(parseShotList('Scene #,Slugline,Shot #,Description\n1,INT. BAR - DAY,1,Wide'))).toEqual([
      '|INT|BAR|DAY: Wide',
    ]));

  test('without a description has the longest of its other cells', () =>
    expect(words(parseShotList('Scene,Shot,Lens,Size\n12,Ana,50mm,Medium close-up'))).toEqual([
      '12|||: Medium close-up: 50mm',
    ]));

  test('can have line ends inside its quoted cells', () =>
    expect(
      words(
        parseShotList(`"Shot
size",Scene,Description
Wide,12,"Ana at the stove,
she ""cooks""

INT. is a word"
Close,12,The 5" screen
Close,12,The 7" screen`),
      ),
    ).toEqual([
      '12|||: Wide: Ana at the stove, she "cooks"  INT. is a word; Close: The 5 screen; Close: The 7 screen',
    ]));

  test('is split by lines if a quote never closes', () =>
    expect(words(parseShotList('Scene,Shot\n12,"Wide\n12,Close\n12,Insert'))).toEqual([
      '12|||: Wide; Close; Insert',
    ]));

  test.each([
    ['a number in the first row', 'Scene,Take 1\n12,Wide'],
    ['a long title', `Scene,${'x'.repeat(25)}\n12,Wide`],
    ['one column', 'Shot\nWide'],
    ['one row', 'Scene,Shot'],
    ['no known title', 'Shot description,Camera move\nAna,Dolly'],
    ['seven even rows of ten', `Scene,Shot\n${'12,Wide\n'.repeat(6)}${'Wide\n'.repeat(3)}`],
  ])('is not read from a text with %s', (_, text) => {
    expect(parseShotCsv(text)).toBeNull();
    expect(parseShotList(text).loose).toEqual(text.trim().split('\n'));
  });

  test('may have a fifth of its rows uneven', () =>
    expect(parseShotCsv(`Scene,Shot\n${'12,Wide\n'.repeat(7)}${'13\n'.repeat(2)}`)?.scenes).toHaveLength(1));
});
