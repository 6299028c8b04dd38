/**
 * Prints one figure of `npm run bench`: how many times as long `what` takes as the thing that bounds it.
 * The script shows lines of this form and no others.
 */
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

/** A shorter gap between two heartbeats is the heartbeat's own cost. */
const IDLE_GAP = 0.3;

/**
 * Returns how long the main thread was busy (scripts, layout and paint) until `work` resolved, without the time spent
 * waiting for frames and timers. It adds up the gaps in a chain of messages that otherwise arrive back to back.
 */
export async function mainThreadTime(work: () => unknown): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  let busy = 0;
  let last = performance.now();
  const beat = (): void => {
    const now = performance.now();
    if (now - last > IDLE_GAP) busy += now - last;
    last = now;
    port2.postMessage(null);
  };
  port1.onmessage = beat;
  beat();
  await work();
  beat();
  port1.close();
  return busy;
}

function median(times: number[]): number {
  return times.toSorted((a, b) => a - b)[times.length >> 1] ?? NaN;
}
