/** The one-time screen for users whose PIN dates from the 8-digit limit: set a longer one, or keep it. */
import { h, nodes, type Child } from '../core/base/element';
import { button } from '../core/ui/components';
import '../core/ui/hooks';
import { announce, toast } from '../core/ui/messages';
import { PIN_MAX, PIN_MIN, PIN_RULE, pinField } from '../core/ui/pin';
import { config, setOption } from './config';
import { coverAll, focusPage, fullScreen, wordMark } from './cover-all';
import { couldNotSetPin, forgottenPinWarning, newPinFields } from './new-pin-form';
import { checkPin, setPin } from './pin';

interface Offer {
  /** Resolves when the screen has gone. */
  done: Promise<void>;
  /** Removes the screen without storing an answer: another window has answered, or the lock screen is coming. */
  drop: () => void;
}

const SAVE = 'Save the new PIN';

/** @param options.knowsPin false after a biometric unlock: the form then asks for the current PIN too */
export function show({ knowsPin }: { knowsPin: boolean }): Offer {
  // Close the menu and the search, whose key handlers would take Escape. Leave one open that a walkthrough displays: it
  // handles no keys, and the walkthrough still points at it.
  if (!document.querySelector('#menuBack.shown')) window.huvoMenu?.close();
  if (!document.querySelector('#searchBack.shown')) window.huvoSearch?.close();

  const card = h('form', { class: 'lock-card', noValidate: true, onsubmit });
  const screen = fullScreen({ 'aria-labelledby': 'offer-title', 'aria-describedby': 'offer-text' }, card);
  /** Saves the new PIN. Null unless the PIN form is showing. */
  let submit: (() => Promise<void>) | null = null;
  let saving = false;
  let resolveDone: () => void;
  const done = new Promise<void>(resolve => (resolveDone = resolve));

  function onsubmit(event: Event): void {
    event.preventDefault();
    if (!saving) void submit?.();
  }

  function render(title: string, text: string, ...rest: Child[]): void {
    const head = [h('h1', { id: 'offer-title' }, title), h('p', { id: 'offer-text' }, text)];
    card.replaceChildren(...nodes(wordMark(), head, rest));
    card.querySelector<HTMLElement>('input, button')?.focus();
  }

  function showChoice(): void {
    if (saving) return;
    submit = null;
    render(
      'Your PIN can be longer now',
      `PINs used to stop at 8 digits. A PIN can now be ${PIN_MIN} to ${PIN_MAX} digits long. You can set a new one, or keep the one you have, which works exactly as before.`,
      h(
        'p',
        { class: 'small muted' },
        'Zarn asks this once. Change PIN… under Settings → Security sets a new one at any time.',
      ),
      button('Set a new PIN', showForm, 'primary'),
      button('Keep my current PIN', keep),
    );
  }

  function showForm(): void {
    const current = knowsPin ? null : pinField('Current PIN', 'next');
    const { pin, again, alert, complain, validate } = newPinFields();
    const save = h('button', { type: 'submit', class: 'btn primary' }, SAVE);

    function setSaving(on: boolean): void {
      saving = save.disabled = on;
      save.textContent = on ? 'Saving…' : SAVE;
      for (const field of card.querySelectorAll('input')) field.readOnly = on;
    }

    submit = async () => {
      if (current?.value && !pin.value) return complain('', pin);
      const chosen = validate();
      if (chosen === null) return;
      setSaving(true);
      try {
        if (current && !(await checkPin(current.value)))
          return complain('That is not your current PIN.', current);
        await setPin(chosen);
        toast('PIN changed');
        close();
      } catch (failure) {
        complain(couldNotSetPin(failure), pin);
      } finally {
        setSaving(false);
      }
    };

    render(
      'Set a new PIN',
      PIN_RULE + (config()?.bio ? ' Fingerprint or face unlock carries on working.' : ''),
      [current, pin, again, alert, forgottenPinWarning(), save, button('Back', showChoice)],
    );
  }

  function keep(): void {
    setOption({ max: PIN_MAX });
    close();
    announce('Your PIN stays as it is');
  }

  function onKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return;
    // Otherwise a sheet below, reachable again once this screen closes, would react to the same key press.
    event.preventDefault();
    if (submit) showChoice();
    else keep();
  }

  function close(): void {
    if (!screen.isConnected) return;
    document.removeEventListener('keydown', onKey);
    screen.remove();
    uncover();
    focusPage();
    resolveDone();
  }

  document.addEventListener('keydown', onKey);
  document.body.append(screen);
  const uncover = coverAll(screen);
  showChoice();
  return { done, drop: close };
}
