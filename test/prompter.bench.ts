/** Benchmarks how smoothly the prompter's text moves. */
import { test } from 'vitest';
import { cdp } from 'vitest/browser';
import { h } from '../app/core/base/element';
import { buildScript, textToLines } from '../app/formats/scripts/script';
import { P } from '../app/prompter/settings';
import { makeStage, type Stage } from '../app/prompter/stage/stage';
import '../app/styles.css';
import { compare, mainThreadTime, report } from './bench';

const LINE = 'The quick brown fox jumps over the lazy dog beside the river.';
const WORDS = 12;

const holder = h('div', { style: 'position: fixed; inset: 0' });

/** Shows a script from its middle, at the largest size. */
function show(words: number): Stage {
  P.size = 9;
  const stage = makeStage();
  holder.replaceChildren(stage.el);
  document.body.append(holder);
  // LINE has 12 words, and a fractional length is cut: 10,000 words make 833 lines (9,996 words)
  // and 100 make 8 lines (96 words).
  const lines = Array.from({ length: words / WORDS }, () => LINE).join('\n');
  stage.load({ script: buildScript('', textToLines(lines)), focus: '' });
  stage.cmd('goto', stage.lines()[stage.lines().length >> 1]?.id);
  stage.cmd('play');
  return stage;
}

/** Returns the time between frames, in ms. */
async function frames(number: number): Promise<number[]> {
  const times: number[] = [];
  // One more timestamp than gaps is needed: for 60 gaps, 61 frames are awaited.
  for (let frame = 0; frame <= number; frame++)
    times.push(await new Promise<number>(resolve => requestAnimationFrame(resolve)));
  return times.slice(1).map((time, at) => time - (times[at] ?? 0));
}

test('a frame', async () => {
  let stage: Stage | undefined;
  const run = (): Promise<number[]> => frames(60);
  const ratio = await compare(
    run,
    run,
    9,
    async which => {
      // The old stage is taken down first, so that it can't go on running beside the new one.
      stage?.destroy();
      stage = show(which ? 100 : 10_000);
      await frames(10);
    },
    mainThreadTime,
  );
  report('A frame of the prompter with 10,000 words against 100', ratio, 1.5);
});

test('late frames with a slow processor', async () => {
  /** Moves one layer and does nothing else. */
  function moveLayer(): () => void {
    const layer = h('p', { style: 'will-change: transform; font-size: 8rem' }, `${LINE} `.repeat(5));
    holder.replaceChildren(layer);
    let next = 0;
    const move = (now: number): void => {
      // Moves 50 px a second and starts over after 500 px: at 9,000 ms the offset is 450 px, at
      // 10,000 ms it is 0 again.
      layer.style.transform = `translate3d(0, ${-(now / 20) % 500}px, 0)`;
      next = requestAnimationFrame(move);
    };
    next = requestAnimationFrame(move);
    return () => cancelAnimationFrame(next);
  }
  const late = [0, 0];
  let total = 0;
  await cdp().send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // They take turns, so that whatever else the machine is doing slows both.
  for (let round = 0; round < 6; round++) {
    // which is 0 for the prompter and 1 for the lone layer. destroy is called apart from its
    // stage, so it must not rely on this.
    for (const [which, start] of [() => show(10_000).destroy, moveLayer].entries()) {
      const stop = start();
      await frames(30);
      const times = await frames(240);
      // At 60 frames a second a gap is about 16.7 ms, and one missed frame makes it 33.3 ms, so 25
      // ms parts the two.
      late[which]! += times.filter(time => time > 25).length;
      // Both sides time the same number of gaps, so one side is counted: 6 rounds of 240 make
      // 1,440, and 36 late ones are 2.5%.
      total += which ? 0 : times.length;
      stop();
    }
  }
  await cdp().send('Emulation.setCPUThrottlingRate', { rate: 1 });
  const [prompter, layer] = late.map(number => `${((100 * number) / total).toFixed(1)}%`);
  console.log(`Late frames with the CPU slowed 4 times: ${prompter} (one moving layer: ${layer})`);
});
