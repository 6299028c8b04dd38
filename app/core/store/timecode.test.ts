import Timecode from 'smpte-timecode';
import { expect, test } from 'vitest';
import {
  carryTc,
  durationText,
  framesAt,
  framesToTc,
  onNearestDay,
  rate,
  RATES,
  tcToFrames,
  type FrameRate,
} from './timecode';

const DAY: Record<string, number> = {
  '23.976': 2_073_600,
  24: 2_073_600,
  25: 2_160_000,
  29.97: 2_592_000,
  '29.97df': 2_589_408,
  30: 2_592_000,
  50: 4_320_000,
  59.94: 5_184_000,
  '59.94df': 5_178_816,
  60: 5_184_000,
};

/** The counts around each minute of a day, where drop-frame skips numbers, and every 997th in between. */
function* countsOfADay({ id }: FrameRate): Generator<number> {
  const day = DAY[id] ?? 0;
  for (let minute = 0; minute <= 1440; minute++)
    for (let near = -8; near <= 8; near++) {
      const count = Math.round((day / 1440) * minute) + near;
      if (count >= 0 && count < day) yield count;
    }
  for (let count = 0; count < day; count += 997) yield count;
}

test.each(RATES.map(fps => [fps.id, fps] as const))(
  'at %s, the text of every count reads back as that count, and agrees with another implementation',
  (id, fps) => {
    const [numerator, denominator] = fps.scale === 1 ? [fps.nominal, 1] : [fps.nominal * 1000, 1001];
    const wrong = [...countsOfADay(fps)].filter(count => {
      const text = framesToTc(count, fps);
      const theirs = new Timecode(count, [numerator, denominator] as never, fps.df).toString();
      return text !== theirs || tcToFrames(text, fps) !== count;
    });
    expect(wrong).toEqual([]);
    const day = DAY[id] ?? 0;
    expect(framesToTc(day, fps)).toBe(framesToTc(0, fps));
    expect(tcToFrames(framesToTc(-1, fps), fps)).toBe(day - 1);
  },
);

test.each([
  ['29.97df', '00:01:00;00', null],
  ['29.97df', '00:01:00;01', null],
  ['29.97df', '00:01:00;02', 1800],
  ['29.97df', '00:10:00;00', 17_982],
  ['29.97df', '23:59:59;29', 2_589_407],
  ['59.94df', '00:01:00;03', null],
  ['59.94df', '01:00:00;00', 215_784],
  ['29.97', '00:01:00:00', 1800],
  ['25', '1:2:3', 93_075],
  ['25', ' 01,02;03:04 ', 93_079],
  ['25', '01 02.03 04', 93_079],
  ['25', '01:02', null],
  ['25', '24:00:00:00', null],
  ['25', '00:60:00:00', null],
  ['25', '00:00:60:00', null],
  ['25', '00:00:00:25', null],
  ['25', '001:00:00:00', null],
  ['25', '-1:00:00:00', null],
  ['25', '01::00:00', null],
])('at %s, %j is frame %j', (id, text, frames) => {
  expect(tcToFrames(text, rate(id))).toBe(frames);
});

test.each([undefined, '', '48'])('a log whose rate is %j counts at 23.976', id => {
  expect(rate(id).id).toBe('23.976');
});

test('a running camera counts at its real rate, and a stopped one holds its count', () => {
  const fps = rate('29.97df');
  const sync = { frames: 107_892, ms: 1000 };
  expect(framesToTc(framesAt(sync, fps, 61_000), fps)).toBe('01:00:59;28');
  expect(framesAt({ ...sync, rolling: true }, fps, 61_000)).toBe(109_690);
  expect(framesAt({ ...sync, rolling: false }, fps, 61_000)).toBe(107_892);
});

test.each([
  [2160, '23.976', '1:30'],
  [1438, '23.976', '1:00'],
  [86_400, '24', '60:00'],
  [-30, '25', '0:00'],
])('%i frames at %s last %s', (frames, id, text) => {
  expect(durationText(frames, rate(id))).toBe(text);
});

test.each([
  ['25', '01:00:00:12', '29.97', '01:00:00:14'],
  ['25', '00:01:00:00', '29.97df', '00:01:00;02'],
  ['25', '00:01:00:00', '59.94df', '00:01:00;04'],
  ['29.97df', '00:00:10;29', '25', '00:00:10:24'],
  ['25', '00:00:00:24', '30', '00:00:00:29'],
  ['50', '00:00:00:49', '24', '00:00:00:23'],
])('from %s, %s is carried to %s as %s', (from, text, to, carried) => {
  const frames = tcToFrames(text, rate(from)) ?? Number.NaN;
  expect(framesToTc(carryTc(frames, rate(from), rate(to)), rate(to))).toBe(carried);
});

test('counts stay in order across midnight, at another frame rate and when a timecode is typed', () => {
  const [pal, df] = [rate('25'), rate('29.97df')];
  const [evening, night] = [2_159_000, 2_160_025];
  expect(carryTc(night, pal, df)).toBeGreaterThan(carryTc(evening, pal, df));
  expect(framesToTc(carryTc(night, pal, df), df)).toBe('00:00:01;00');
  expect(onNearestDay(50, night, pal)).toBe(2_160_050);
  expect(onNearestDay(50, evening, pal)).toBe(2_160_050);
  expect(onNearestDay(evening, night, pal)).toBe(evening);
  expect(onNearestDay(evening, 50, pal)).toBe(evening - 2_160_000);
});
