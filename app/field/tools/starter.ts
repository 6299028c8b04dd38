/** The button that starts a tool's camera or microphone. */
import { reason } from '../../core/base/text';
import { button } from '../../core/ui/blocks';

interface Starter {
  button: HTMLButtonElement;
  /** Ends what it started, also a start that still waits for the person's answer. */
  stop: () => void;
}

interface Start {
  words: string;
  device: 'Camera' | 'Microphone';
  /**
   * Gives what it opened. All of it ends with the signal: when the tool is left, when something fails half-way, or when
   * the device is taken away.
   */
  run: (signal: AbortSignal) => Promise<MediaStream>;
  /** Told why it does not run. It can be tried again. */
  tell: (problem: string) => void;
  /** Takes the focus from the button, which goes once the tool runs. */
  next: HTMLElement;
}

export function starter({ words, device, run, tell, next }: Start): Starter {
  let running = new AbortController();
  const press = button(words, start, 'primary');

  async function start(): Promise<void> {
    const focused = document.activeElement === press;
    running = new AbortController();
    const { signal } = running;
    const fail = (failure: unknown): void => {
      if (signal.aborted) return;
      running.abort();
      tell(`${device} unavailable: ${reason(failure)} (needs HTTPS and permission).`);
      press.hidden = press.disabled = false;
    };
    press.disabled = true;
    try {
      const stream = await run(signal);
      // By a phone call, say, or in the browser's own settings. What it gives from then on would pass for a reading.
      for (const track of stream.getTracks()) track.onended = () => fail('it was switched off');
      press.hidden = true;
      if (focused) next.focus();
    } catch (failure) {
      fail(failure);
    }
  }

  return { button: press, stop: () => running.abort() };
}
