/** The button that starts a tool's camera or microphone. */
import { reason } from '../../core/base/text';
import { button } from '../../core/ui/components';
import { focusWhenDone } from '../../core/ui/key-guard';
import { announce } from '../../core/ui/messages';

interface Starter {
  button: HTMLButtonElement;
  /** Releases the device, or cancels a start that is still waiting for permission. */
  stop: () => void;
}

interface Start {
  words: string;
  device: 'Camera' | 'Microphone';
  /**
   * Starts the tool and returns the stream it opened. It must release everything when `signal` aborts, which happens
   * when the user leaves, the start fails, or the device is disconnected.
   */
  run: (signal: AbortSignal) => Promise<MediaStream>;
  /** Called with a message for the user when the device is unavailable. The button then reappears for a retry. */
  onProblem: (problem: string) => void;
  /** The element that receives focus when the tool starts and the button is hidden. */
  next: HTMLElement;
}

export function startButton({ words, device, run, onProblem, next }: Start): Starter {
  let running = new AbortController();
  const press = button(words, start, 'primary');

  async function start(): Promise<void> {
    const focused = document.activeElement === press;
    running = new AbortController();
    const { signal } = running;
    const fail = (failure: unknown): void => {
      if (signal.aborted) return;
      running.abort();
      const problem = `${device} unavailable: ${reason(failure)} (needs HTTPS and permission).`;
      onProblem(problem);
      announce(problem);
      press.hidden = press.disabled = false;
      // Disabling the button dropped its focus.
      if (focused && document.activeElement === document.body) press.focus({ preventScroll: true });
    };
    press.disabled = true;
    try {
      const stream = await run(signal);
      // A phone call or a revoked permission ends the track. Its silence or frozen frame would look like a reading.
      for (const track of stream.getTracks()) track.onended = () => fail('it was switched off');
      press.hidden = true;
      if (focused) focusWhenDone(next);
    } catch (failure) {
      fail(failure);
    }
  }

  return { button: press, stop: () => running.abort() };
}
