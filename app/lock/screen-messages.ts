/** The lock screen's message line with its countdown, and its own live region: the page's is inert under the lock. */
import { h } from '../core/base/element';
import { waitLeft, WIPE_AT, wrongTries } from './attempts';
import { config } from './config';

interface ScreenMessages {
  elements: HTMLElement[];
  /** Speaks to screen readers without showing anything. */
  speak: (sentence: string) => void;
  /** Shows a message, and stops the countdown. */
  show: (message: string) => void;
  /** Shows the countdown if a wait is running, and otherwise the message with the tries left. */
  showStatus: (message?: string) => string;
}

/** Has a leading space, and is empty unless the erase switch is on. */
function triesLeft(): string {
  const left = WIPE_AT - wrongTries();
  if (!config()?.wipe || left <= 0 || !wrongTries()) return '';
  return ` ${left} ${left === 1 ? 'try' : 'tries'} left before this device is erased.`;
}

/** @param signal stops the timers */
export function screenMessages(signal: AbortSignal): ScreenMessages {
  const line = h('p', { class: 'lock-message', role: 'status', 'aria-live': 'polite' });
  const spoken = h('p', { class: 'sr-only', role: 'status', 'aria-live': 'polite' });
  let countdown: ReturnType<typeof setInterval> | undefined;
  let speech: ReturnType<typeof setTimeout> | undefined;
  signal.addEventListener('abort', () => {
    clearInterval(countdown);
    clearTimeout(speech);
  });

  function speak(sentence: string): void {
    clearTimeout(speech);
    // Emptied first, so that a repeated sentence is read again.
    spoken.textContent = '';
    speech = setTimeout(() => (spoken.textContent = sentence), 50);
  }

  function show(message: string): void {
    clearInterval(countdown);
    line.classList.remove('waiting');
    line.setAttribute('aria-live', 'polite');
    line.textContent = message;
  }

  function showWait(): void {
    clearInterval(countdown);
    line.classList.add('waiting');
    // Screen readers hear the wait once, not every second.
    line.setAttribute('aria-live', 'off');
    speak(`Wrong PIN. Wait ${waitLeft()} seconds.${triesLeft()}`);
    const tick = (): void => {
      const left = waitLeft();
      if (left) line.textContent = `Wrong PIN. Try again in ${left} s.${triesLeft()}`;
      else show(`You can try again.${triesLeft()}`);
    };
    countdown = setInterval(tick, 1000);
    tick();
  }

  /** Returns the message shown, or an empty string for the countdown. */
  function showStatus(message = ''): string {
    if (waitLeft()) {
      showWait();
      return '';
    }
    const text = (message + triesLeft()).trim();
    show(text);
    return text;
  }

  return { elements: [line, spoken], speak, show, showStatus };
}
