/** The lock screen's dots and keypad, and the keyboard and paste input that feed them. */
import { h, type Attributes } from '../core/base/element';
import { haptic } from '../core/ui/prefs';
import { PIN_MIN } from '../core/ui/pin';
import { config, onChange } from './config';

interface EntryOptions {
  /** While this returns true, all input is ignored. */
  isBusy: () => boolean;
  onComplete: (pin: string) => void;
  onBadPaste: () => void;
  /** Speaks to screen readers. It is only ever given counts, never digits. */
  speak: (sentence: string) => void;
  /** The key left of 0. */
  extraKey: HTMLElement;
  /** Removes the document's listeners. */
  signal: AbortSignal;
}

interface PinEntry {
  dots: HTMLElement;
  keypad: HTMLElement;
  shake: () => void;
}

const DOTS_PER_ROW = 10;

/** Not cached, because another window can change the PIN while the screen is up. */
const pinLength = (): number => config()?.len ?? 6;

export function pinEntry({
  isBusy,
  onComplete,
  onBadPaste,
  speak,
  extraKey,
  signal,
}: EntryOptions): PinEntry {
  const dots = h('div', { class: 'lock-dots', role: 'img' });
  let entry = '';

  function paint(): void {
    const length = pinLength();
    if (dots.childElementCount !== length) {
      entry = '';
      dots.replaceChildren(...Array.from({ length }, () => h('i')));
      dots.style.setProperty('--columns', String(Math.ceil(length / Math.ceil(length / DOTS_PER_ROW))));
    }
    [...dots.children].forEach((dot, at) => dot.classList.toggle('on', at < entry.length));
    dots.setAttribute('aria-label', `${entry.length} of ${length} digits entered`);
  }

  const speakCount = (): void => speak(`${entry.length} of ${pinLength()}`);

  function send(): void {
    const pin = entry;
    entry = '';
    paint();
    onComplete(pin);
  }

  function addDigit(digit: string): void {
    if (isBusy()) return;
    entry += digit;
    haptic(8);
    if (entry.length >= pinLength()) return send();
    paint();
    if (pinLength() <= DOTS_PER_ROW || entry.length % 4 === 0) speakCount();
  }

  function deleteDigit(): void {
    if (isBusy()) return;
    entry = entry.slice(0, -1);
    paint();
    speakCount();
  }

  /** Enter doesn't send a short PIN, which could only count as a wrong try, unless the PIN's length is unknown. */
  function enter(): void {
    if (isBusy() || !entry) return;
    if (config()?.len === undefined && entry.length >= PIN_MIN) send();
    else speakCount();
  }

  function onKey(event: KeyboardEvent): void {
    pressed.clear();
    if (isField(event.target) || event.ctrlKey || event.metaKey || event.altKey) return;
    const onOtherButton =
      event.target instanceof Element && event.target.matches('.lock button:not([data-entry])');
    if (/^[0-9]$/.test(event.key)) {
      if (!event.repeat) addDigit(event.key);
    } else if (event.key === 'Backspace') deleteDigit();
    else if (event.key === 'Enter' && !onOtherButton) enter();
    else return;
    event.preventDefault();
  }

  function onPaste(event: ClipboardEvent): void {
    if (isField(event.target)) return;
    event.preventDefault();
    if (isBusy()) return;
    const digits = event.clipboardData?.getData('text').replace(/\s/g, '') ?? '';
    if (!/^[0-9]+$/.test(digits) || entry.length + digits.length > pinLength()) return onBadPaste();
    for (const digit of digits) addDigit(digit);
  }

  function shake(): void {
    dots.classList.remove('shake');
    // Forces a reflow, so that adding the class restarts the animation.
    dots.getBoundingClientRect();
    dots.classList.add('shake');
  }

  /** The keys that have acted on `pointerdown`, and must ignore the click that follows. */
  const pressed = new Set<EventTarget | null>();

  /**
   * A key that acts on `pointerdown`. When a user types with two thumbs, the second touch begins before the first one
   * ends, and the browser then fires no click for either.
   */
  const entryKey = (name: string, text: string, act: () => void, attributes: Attributes = {}): HTMLElement =>
    h(
      'button',
      {
        type: 'button',
        class: 'lock-key',
        'data-entry': name,
        onpointerdown({ button, currentTarget }: PointerEvent) {
          if (button) return;
          pressed.add(currentTarget);
          act();
        },
        // A screen reader or the space bar clicks without a pointer.
        onclick({ currentTarget }: Event) {
          if (!pressed.delete(currentTarget)) act();
        },
        ...attributes,
      },
      text,
    );
  const digitKey = (digit: string): HTMLElement => entryKey(digit, digit, () => addDigit(digit));
  const keypad = h(
    'div',
    { class: 'lock-pad' },
    '123456789'.split('').map(digitKey),
    extraKey,
    digitKey('0'),
    entryKey('delete', '⌫', deleteDigit, { class: 'lock-key bare', 'aria-label': 'Delete' }),
  );

  document.addEventListener('keydown', onKey, { signal });
  document.addEventListener('paste', onPaste, { signal });
  signal.addEventListener('abort', onChange(paint));
  paint();
  return { dots, keypad, shake };
}

const isField = (target: EventTarget | null): boolean =>
  target instanceof Element && target.matches('input, textarea, select');
