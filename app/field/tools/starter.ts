/** The button that starts a tool's camera or microphone. */
import { h } from '../../core/base/element';
import { reason } from '../../core/base/text';

interface Starter {
  button: HTMLButtonElement;
  /** Ends what it started, also a start that still waits for the person's answer. */
  stop: () => void;
}

interface Start {
  words: string;
  device: 'Camera' | 'Microphone';
  /** Everything that it opens ends with the signal: when the tool is left, or when something fails half-way. */
  run: (signal: AbortSignal) => Promise<void>;
  /** Told why it did not start. It can be tried again. */
  tell: (problem: string) => void;
  /** Takes the focus from the button, which goes once the tool runs. */
  next: HTMLElement;
}

export function starter({ words, device, run, tell, next }: Start): Starter {
  let running = new AbortController();
  const button = h('button', { type: 'button', class: 'btn primary', onclick: () => void start() }, words);

  async function start(): Promise<void> {
    const focused = document.activeElement === button;
    running = new AbortController();
    const { signal } = running;
    button.disabled = true;
    try {
      await run(signal);
      button.hidden = true;
      if (focused) next.focus();
    } catch (failure) {
      if (signal.aborted) return;
      running.abort();
      tell(`${device} unavailable: ${reason(failure)} (needs HTTPS and permission).`);
      button.disabled = false;
    }
  }

  return { button, stop: () => running.abort() };
}
