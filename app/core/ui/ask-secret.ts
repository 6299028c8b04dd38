/** The sheet that asks for a PIN or a passphrase, once, or twice for a new one. */
import { h } from '../base/element';
import { button } from './blocks';
import { PIN_RULE, pinField, pinProblem } from './pin';
import { sheet, sheetFoot } from './sheet';

interface Question {
  title: string;
  /** Asks twice: for a new one. */
  confirm?: boolean;
  /** A PIN. When not, a passphrase. */
  numeric?: boolean;
  /** A line above the boxes. */
  intro?: string;
  /** The fewest characters of a passphrase. */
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

/** Gives what was typed, or nothing when the sheet was closed without it. */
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
    const { close } = sheet(title, form, { dismissOnBackdrop: false, onClose: () => resolve(answer) });
    // Whoever is quick, or a password manager, may be in the second box by now.
    setTimeout(() => {
      if (!form.contains(document.activeElement)) first.focus();
    }, 60);
  });
}
