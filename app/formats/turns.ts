import { ReadFailure } from './table';

const WORK = 12;

/** Made at the start of long work. Awaited now and then, it lets the page paint and answer taps every 12 ms. */
export function breather(): () => Promise<void> {
  let last = performance.now();
  return async () => {
    if (performance.now() - last < WORK) return;
    await turn();
    last = performance.now();
  };
}

/** A breather for a reading that its caller may give up: it fails as soon as `abandoned` answers true. */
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

/** A timer without any delay. Browsers make setTimeout wait 4 ms, and a second where the page is out of sight. */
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
