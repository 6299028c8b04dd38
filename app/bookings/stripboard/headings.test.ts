import { expect, test } from 'vitest';
import { effort } from '../../../test/effort';
import { inheritsLight, isHeading, lastNumber, splitHeading, splitHeadings } from './headings';

test.each([
  ['12 INT. TAPROOM - NIGHT 12', '12|INT|TAPROOM|NIGHT'],
  ['A12 EXT. LOADING BAY — CONTINUOUS', 'A12|EXT|LOADING BAY|CONTINUOUS'],
  ['12AB) INT. BAR - DAY', '12AB|INT|BAR|DAY'],
  ['INT./EXT. VAN - DAY #4#', '4|I/E|VAN|DAY'],
  ['ext / int: VAN–DUSK', '|I/E|VAN|DUSK'],
  ['I/E CAR -- DAY', '|I/E|CAR|DAY'],
  ['SCENE 13 - EXT. FIELD', '13|EXT|FIELD|'],
  ['Scene 12', '12|||'],
  ['Scene 12: The harbour', '12||The harbour|'],
  ['.FLASHBACK', '||FLASHBACK|'],
  ['.int. kitchen - day', '|INT|kitchen|DAY'],
  ['INT. KITCHEN - NIGHT - RAIN', '|INT|KITCHEN|NIGHT - RAIN'],
  ['INT. KITCHEN - NIGHT - CONTINUOUS', '|INT|KITCHEN|NIGHT - CONTINUOUS'],
  ['INT. HOUSE - KITCHEN - DAY', '|INT|HOUSE - KITCHEN|DAY'],
  ['INT. HOUSE - DAY - KITCHEN', '|INT|HOUSE|DAY - KITCHEN'],
  ['INT. DAY SPA - FRONT DESK', '|INT|DAY SPA - FRONT DESK|'],
  ['INT. DAY SPA - DAY', '|INT|DAY SPA|DAY'],
  ['INT. TAPROOM - NIGHT 12', '12|INT|TAPROOM|NIGHT'],
  ['INT. TAPROOM - NIGHT - 12', '12|INT|TAPROOM|NIGHT'],
  ['INT. ROOM 101', '|INT|ROOM 101|'],
  ['101 INT. ROOM 101', '101|INT|ROOM|'],
  ['5 INT. ROOM 101 - DAY', '5|INT|ROOM 101|DAY'],
  ['7 INT. HALL - DAY 8', '7|INT|HALL|DAY 8'],
  ['EST. CITY SKYLINE - DUSK', '|EXT|CITY SKYLINE|DUSK'],
  ['INT. FRONT-YARD - DAY.', '|INT|FRONT-YARD|DAY'],
  ['INT - KITCHEN -', '|INT|KITCHEN|'],
  ['INT. – NIGHT', '|INT||NIGHT'],
  ['Est. 1984', '|EXT|1984|'],
  ['INT. KITCHEN. NIGHT', '|INT|KITCHEN|NIGHT'],
  ['EXT. YARD, NIGHT.', '|EXT|YARD|NIGHT'],
  ['INT.KITCHEN.NIGHT', '|INT|KITCHEN|NIGHT'],
  ['3. INT. ST. MARY’S. VESTRY. LATE AFTERNOON', '3|INT|ST. MARY’S. VESTRY|LATE AFTERNOON'],
  ['INT. HOUSE - KITCHEN, DAY', '|INT|HOUSE - KITCHEN|DAY'],
  ['INT. HALL. NIGHT - CONTINUOUS', '|INT|HALL|NIGHT - CONTINUOUS'],
  ['INT. HALL. NIGHT (D3)', '|INT|HALL|NIGHT (D3)'],
  ['I/E. CAR, MOMENTS LATER', '|I/E|CAR|MOMENTS LATER'],
  ['INT/EXT CAR. CONTINUOUS', '|I/E|CAR|CONTINUOUS'],
  ['12 INT. BAR. DAY 12', '12|INT|BAR|DAY'],
  ['12A INT. BAR. NIGHT 12A', '12A|INT|BAR|NIGHT'],
  ['13 INT. BAR, NIGHT (D2), 13', '13|INT|BAR|NIGHT (D2)'],
  ['EXT. CITY. NIGHT. RAIN', '|EXT|CITY|NIGHT. RAIN'],
  ['INT. CAR/NIGHT', '|INT|CAR|NIGHT'],
  ['INT. CAR -NIGHT', '|INT|CAR|NIGHT'],
  ['INT. BAR - DAY - 1995', '|INT|BAR|DAY - 1995'],
  ['INT. BAR - MORNING - 6AM', '|INT|BAR|MORNING - 6AM'],
  ['INT. HOTEL. DAY SPA', '|INT|HOTEL. DAY SPA|'],
  ['INT. BAR - DAY 1, MORNING', '|INT|BAR|DAY 1, MORNING'],
  ['INT. SILENT NIGHT', '|INT|SILENT NIGHT|'],
])('"%s" is read as %s', (line, parts) => {
  expect(isHeading(line)).toBe(true);
  const { num, ie, set, tod } = splitHeading(line);
  expect([num, ie, set, tod].join('|')).toBe(parts);
});

test.each([
  [
    'days of the story repeat',
    [
      'INT. KITCHEN - DAY 1',
      'EXT. YARD. DAY 1',
      'INT. HALL - NIGHT 1',
      'INT. HALL - DAY 2 - LATER',
      'INT. BAR',
    ],
    ['|DAY 1', '|DAY 1', '|NIGHT 1', '|DAY 2 - LATER', '|'],
  ],
  ['scene numbers do not', ['INT. KITCHEN - DAY 1', 'EXT. YARD - DAY 2'], ['1|DAY', '2|DAY']],
  [
    'a numbered script keeps its numbers',
    ['1 INT. KITCHEN - DAY 1', '2 EXT. YARD - DAY 1 2', '3 INT. HALL - NIGHT 2', 'INT. BAR - DAY 2 #4A#'],
    ['1|DAY 1', '2|DAY 1', '3|NIGHT 2', '4A|DAY 2'],
  ],
  [
    'numbers at both margins, and story days',
    ['1 INT. BAR. NIGHT   1', '2 EXT. YARD - DAY 1   2', '2A EXT. YARD - DAY 1   2A', '3 INT. BAR, NIGHT, 3'],
    ['1|NIGHT', '2|DAY 1', '2A|DAY 1', '3|NIGHT'],
  ],
  [
    'numbers at both margins, and a heading that is repeated on the next page',
    ['1 INT. KITCHEN - DAY 1', '1 INT. KITCHEN - DAY 1', '2 EXT. YARD - DAY 2'],
    ['1|DAY', '1|DAY', '2|DAY'],
  ],
])('numbers after the time of day: %s', (_, headings, parts) =>
  expect(splitHeadings(headings).map(({ num, tod }) => `${num}|${tod}`)).toEqual(parts),
);

test.each([
  [
    ['INT KITCHEN NIGHT', 'EXT YARD LATE AFTERNOON'],
    ['KITCHEN|NIGHT', 'YARD|LATE AFTERNOON'],
  ],
  [
    ['INT. KITCHEN (NIGHT)', 'INT. SILENT NIGHT - DAY'],
    ['KITCHEN|NIGHT', 'SILENT NIGHT|DAY'],
  ],
  [
    ['INT. SILENT NIGHT', 'EXT. YARD - DAY'],
    ['SILENT NIGHT|', 'YARD|DAY'],
  ],
  [['Scene 1: Wedding day'], ['Wedding day|']],
])('finds the time of day without a dash in %j', (headings, parts) =>
  expect(splitHeadings(headings).map(({ set, tod }) => `${set}|${tod}`)).toEqual(parts),
);

test.each([
  'INTERIOR KITCHEN',
  'Internal memo',
  'Scene twelve',
  'Scene 12ABC',
  '.5 of a page',
  '...',
  'ACT 1',
])('"%s" is not a heading', line => expect(isHeading(line)).toBe(false));

test.each([
  ['CONTINUOUS', true],
  ['MOMENTS LATER', true],
  ['LATER - NIGHT', false],
  ['DAY', false],
  ['', false],
])('"%s" inherits the previous scene\'s light: %s', (tod, by) => expect(inheritsLight(tod)).toBe(by));

test.each([
  [['3', '12A'], 12],
  [['A12', '3'], 12],
  [['AB12', ''], 0],
])('the largest number of %j is %i', (scenes, last) =>
  expect(lastNumber(scenes.map(scene => ({ scene })))).toBe(last),
);

test('headings with long runs of commas are read quickly', async () => {
  const headings = Array.from({ length: 300 }, (_, at) => `${at} INT. HALL${','.repeat(450)} x ${at}`);
  // A pattern that backtracks takes over 10 s.
  expect(await effort(() => expect(splitHeadings(headings)[7]?.num).toBe('7'))).toBeLessThan(4000);
});
