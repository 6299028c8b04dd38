import { ReadFailure } from './table';

const WORK = 12;

/**
 * Returns a function to await regularly during long work. It yields to the event loop at most every 12 ms, so that the
 * page can paint and handle input.
 */
export function breather(): () => Promise<void> {
  let last = performance.now();
  return async () => {
    if (performance.now() - last < WORK) return;
    await turn();
    last = performance.now();
  };
}

/** Like `breather`, but the returned function also throws a `ReadFailure` once `abandoned` returns true. */
export function pauser(abandoned?: () => boolean): () => Promise<void> {
  const breathe = breather();
  const stopIfAbandoned = () => {
    if (abandoned?.()) throw new ReadFailure('abandoned', 'The reading was stopped.');
  };
  return async () => {
    stopIfAbandoned();
    await breathe();
    stopIfAbandoned();
  };
}

/** Resolves in a new task. `setTimeout` is too slow here: browsers clamp it to 4 ms, and to 1 s in a hidden tab. */
function turn(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}
