/**
 * Prints one figure of `npm run bench`: how many times as long `what` takes as the thing that bounds it.
 * The script shows lines of this form and no others.
 */
export function report(what: string, ratio: number, bound?: number): void {
  const wanted = bound === undefined ? '' : ` (wanted below ${bound}×)${ratio < bound ? '' : ' OVER'}`;
  console.log(`${what}: ${ratio.toFixed(ratio < 10 ? 2 : 0)}×${wanted}`);
}

/**
 * How many times as long `run` takes as `yardstick`. The two take turns, so that whatever else the machine is doing
 * slows both, and the median run of each counts. A run should last some milliseconds: the browser's clock is coarse.
 * @param prepare runs before each run (0) and yardstick (1), and isn't timed
 */
export async function compare(
  run: () => unknown,
  yardstick: () => unknown,
  rounds = 9,
  prepare?: (which: number) => unknown,
): Promise<number> {
  const times: [number[], number[]] = [[], []];
  for (let round = -1; round < rounds; round++)
    for (const [which, work] of [run, yardstick].entries()) {
      await prepare?.(which);
      const start = performance.now();
      await work();
      if (round >= 0) times[which]?.push(performance.now() - start); // the first round only warms up
    }
  return median(times[0]) / median(times[1]);
}

function median(times: number[]): number {
  return times.toSorted((a, b) => a - b)[times.length >> 1] ?? NaN;
}
