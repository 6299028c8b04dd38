import { expect, test } from 'vitest';
import { drawDisplay, type Display } from '../fixtures/displays';
import { framesToTc, rate } from '../timecode';
import { framedPart, readTimecode } from './scan';
import { startTextReader } from './text-reader';

const PAPER = { figures: '#1a1c1a', ground: '#c8d0c0' };
const LOOKS: Partial<Display>[] = [
  {},
  PAPER,
  { figures: '#ff3020' },
  { tilt: 3 },
  { tilt: -4 },
  { blur: 6 },
  { ...PAPER, tilt: 2, blur: 4 },
  { size: 0.35 },
  { noise: 0.3 },
  { glare: true },
];

/** Reads every look of a display, and counts the results. */
async function tally(face: string, each = 1): Promise<Record<'read' | 'wrong' | 'missed', number>> {
  const fps = rate('25');
  const reader = await startTextReader();
  const results = { read: 0, wrong: 0, missed: 0 };
  for (let at = 0; at < LOOKS.length * each; at++) {
    const frames = ((at + 1) * 7_368_787) % 2_160_000;
    const display = drawDisplay({ text: framesToTc(frames, fps), face, ...LOOKS[at % LOOKS.length] });
    const found = await readTimecode(framedPart(display, display.width, display.height), fps, reader.read);
    results[!found ? 'missed' : found.frames === frames ? 'read' : 'wrong']++;
  }
  reader.stop();
  return results;
}

test.each(['DejaVu Sans Mono', 'Arial'])('displays in %s are read', async face => {
  expect(await tally(`"${face}"`, 5)).toEqual({});
});

test('seven-segment displays', async () => {
  expect(await tally('segments', 5)).toEqual({});
});
