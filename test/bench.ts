import { cdp } from 'vitest/browser';

/** Prints one ratio with its bound. `npm run bench` shows only lines in this format. */
export function report(what: string, ratio: number, bound: number): void {
  const wanted = ` (wanted below ${bound}×)${ratio < bound ? '' : ' OVER'}`;
  console.log(`${what}: ${ratio.toFixed(ratio < 10 ? 2 : 0)}×${wanted}`);
}

/**
 * How many times as long `run` takes as `yardstick`. The two take turns, so that whatever else the machine is doing
 * slows both, and the median run of each counts. A run should last some milliseconds: the browser's clock is coarse.
 * @param prepare runs before each run (0) and yardstick (1), and isn't timed
 * @param measure times one run; by default, the time that passes
 */
export async function compare(
  run: () => unknown,
  yardstick: () => unknown,
  rounds = 9,
  prepare?: (which: number) => unknown,
  measure = elapsedTime,
): Promise<number> {
  const times: [number[], number[]] = [[], []];
  for (let round = -1; round < rounds; round++)
    for (const [which, work] of [run, yardstick].entries()) {
      await prepare?.(which);
      const time = await measure(work);
      if (round >= 0) times[which]?.push(time); // the first round only warms up
    }
  return median(times[0]) / median(times[1]);
}

async function elapsedTime(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Returns the CPU time that the main thread used (scripts, layout and paint) until `work` resolved. Unlike elapsed time,
 * it leaves out the waits for frames and timers, and other processes on the machine.
 */
export async function mainThreadTime(work: () => unknown): Promise<number> {
  await cdp().send('Performance.enable');
  // Collect garbage first. Otherwise a collection can hit the same one of two compared tasks in every round.
  await cdp().send('HeapProfiler.collectGarbage');
  const first = await threadTime();
  const start = await threadTime();
  await work();
  // Reading the counter costs CPU time too.
  return (await threadTime()) - start - (start - first);
}

async function threadTime(): Promise<number> {
  const { metrics } = await cdp().send('Performance.getMetrics');
  return 1000 * (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? NaN);
}

function median(times: number[]): number {
  return times.toSorted((a, b) => a - b)[times.length >> 1] ?? NaN;
}
