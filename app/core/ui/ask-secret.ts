/** The sheet that asks for a PIN or a passphrase, once, or twice for a new one. */
import { h } from '../base/element';
import { button } from './components';
import { PIN_RULE, pinField, pinProblem } from './pin';
import { sheet, sheetFoot } from './sheet';

interface Question {
  title: string;
  /** Asks twice. Use it for a new secret. */
  confirm?: boolean;
  /** Asks for a PIN rather than a passphrase. */
  numeric?: boolean;
  /** A line shown above the inputs. */
  intro?: string;
  /** The minimum length of a passphrase. */
  minLength?: number;
}

const passphraseField = (label: string): HTMLInputElement =>
  h('input', {
    type: 'password',
    autocomplete: 'new-password',
    maxLength: 128,
    placeholder: label,
    'aria-label': label,
  });

function passphraseProblem(secret: string, again: string | undefined, minLength: number): string {
  if (secret.length < minLength) return `Use at least ${minLength} characters.`;
  return again === undefined || again === secret ? '' : 'The two passphrases differ.';
}

/** Resolves to the typed secret, or to null if the user closed the sheet. */
export function askSecret({
  title,
  confirm = false,
  numeric = true,
  intro = '',
  minLength = 4,
}: Question): Promise<string | null> {
  const what = numeric ? 'PIN' : 'passphrase';
  const field = numeric ? pinField : passphraseField;
  const first = field(numeric ? (confirm ? 'New PIN' : 'PIN') : 'Passphrase');
  const second = confirm ? field(`Repeat the ${what}`) : null;
  const alert = h('p', { class: 'problem', role: 'alert' });

  return new Promise(resolve => {
    let answer: string | null = null;

    function submit(event: Event): void {
      event.preventDefault();
      const again = second?.value;
      alert.textContent = numeric
        ? pinProblem(first.value, again)
        : passphraseProblem(first.value, again, minLength);
      if (alert.textContent) return;
      answer = first.value;
      close();
    }

    const form = h(
      'form',
      { class: 'stack', onsubmit: submit },
      intro && h('p', null, intro),
      numeric && confirm && h('p', { class: 'muted' }, PIN_RULE),
      first,
      second,
      alert,
      sheetFoot(
        h('button', { type: 'submit', class: 'btn primary' }, confirm ? 'Save' : 'Continue'),
        button('Cancel', () => close()),
      ),
    );
    const { close } = sheet(title, form, {
      dismissOnBackdrop: false,
      asksIfTyped: false,
      onClose: () => resolve(answer),
    });
    // A fast user or a password manager may already be in the second input by the time this runs.
    setTimeout(() => {
      if (!form.contains(document.activeElement)) first.focus();
    }, 60);
  });
}
