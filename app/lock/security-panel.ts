/** The lock's panel in Settings. */
import { h, nodes, type Child } from '../core/base/element';
import { askSecret } from '../core/ui/ask-secret';
import { button, labelled } from '../core/ui/components';
import { buttonRow } from '../core/ui/control-rows';
import { facts } from '../core/ui/facts';
import { busy, toast } from '../core/ui/messages';
import { PIN_MAX, PIN_MIN } from '../core/ui/pin';
import { redrawKeeping } from '../core/ui/redraw';
import type { LivePanel, SettingsPanel } from '../core/ui/settings-section';
import { WIPE_AT } from './attempts';
import { bioAvailable, forgetBio } from './biometrics';
import {
  AUTO_LOCK,
  autoLockChoice,
  config,
  notifyChange,
  onChange,
  setOption,
  type LockConfig,
} from './config';
import { tryEnrol } from './enrol';
import { lockNow } from './lifecycle';
import { checkPin, setPin } from './pin';
import { FULL, vaultHasNoRoom } from './vault';

/** Settings builds a new panel after every store change. These outlive it, so that its rows don't flicker. */
let hasAuthenticator: boolean | undefined;
/**
 * True while `turnBioOn` waits for `tryEnrol`. It outlives a single panel, so a panel built in the
 * meantime also shows the switch as checked and disabled.
 */
let enrolling = false;

/**
 * `state` is a function, so the summary is worked out from the settings at the time it is called,
 * not when this module loads.
 */
export const panels: SettingsPanel[] = [
  { title: 'Security', state: () => (config() ? `PIN set · ${locksWhen()}` : 'No PIN'), draw: securityPanel },
];

/**
 * Fills one lasting element and refills it on each change notice. What `onChange` returns becomes
 * `destroy`, so the owner must call it when the panel goes, or `draw` would stay subscribed for a
 * detached element.
 */
export function securityPanel(): LivePanel {
  const el = h('div', { class: 'stack' });
  const draw = (): void => redrawKeeping(el, () => el.replaceChildren(...nodes(rows())));
  draw();
  // The answer arrives after the first draw, which goes without the biometric row if nothing is
  // known yet. Only a changed answer notifies: the first goes from undefined to true or false and
  // redraws, while a later panel that gets the same answer leaves the rows alone.
  void bioAvailable().then(available => {
    if (available === hasAuthenticator) return;
    hasAuthenticator = available;
    notifyChange();
  });
  return { el, destroy: onChange(draw) };
}

/**
 * Lowers only the first letter, because the label follows "locks" within a sentence. The rest of
 * the label keeps its capitals.
 */
function locksWhen(): string {
  const [, label] = autoLockChoice();
  return `locks ${label.charAt(0).toLowerCase()}${label.slice(1)}`;
}

/**
 * Reads the settings afresh for each draw. Without them it returns early with the warning and the
 * set-up button, since the rows further down need a `cfg`.
 */
function rows(): Child[] {
  const cfg = config();
  const explanation = h(
    'p',
    { class: 'muted' },
    `Zarn locks its screen with your PIN and keeps your work and your sign-ins encrypted (AES-256) whenever it is locked, in the background or closed. Only your PIN, or your fingerprint or face, opens it. Every device that runs Zarn has a PIN; Change PIN… sets a new one, ${PIN_MIN} to ${PIN_MAX} digits long.`,
  );
  if (!cfg)
    return [
      warning(
        '🔓 No PIN. Anyone who picks up this device with Zarn open can read your bookings, contacts, kit serials and insurance details. Zarn asks for a PIN the next time it starts.',
      ),
      explanation,
      h('div', { class: 'actions' }, button('🔒 Set a PIN…', setFirstPin, 'primary')),
    ];
  return [
    vaultHasNoRoom()
      ? warning(`PIN set · ${locksWhen()}. ${FULL}`)
      : h(
          'p',
          { role: 'status' },
          facts(h('b', null, '🔒 PIN set'), cfg.bio && 'fingerprint / face on', locksWhen()),
        ),
    explanation,
    buttonRow(button('🔒 Lock now', lockNow), button('Change PIN…', changePin)),
    biometricRow(cfg),
    autoLockRow(),
    switchRow(
      h('input', {
        type: 'checkbox',
        'data-fk': 'lock-wipe',
        checked: !!cfg.wipe,
        // The new value is the opposite of the `cfg` this row was drawn from, not the state of the
        // box.
        onchange: () => setOption({ wipe: !cfg.wipe }),
      }),
      `Erase this device after ${WIPE_AT} wrong PINs`,
      'only sensible with a cloud storage linked or a recent backup',
    ),
    h(
      'p',
      { class: 'small muted' },
      'Forgot the PIN? It cannot be recovered. The way back is to erase this device and restore from your cloud storage or a backup, so keep one of those current.',
    ),
  ];
}

const warning = (text: string): HTMLElement => h('p', { class: 'lock-warning', role: 'status' }, text);

const switchRow = (box: HTMLElement, label: string, hint: string): HTMLElement =>
  h('label', { class: 'check' }, box, h('span', null, label, h('span', { class: 'muted' }, ` — ${hint}`)));

/**
 * Has three outcomes: no row while the probe is unanswered, a plain explanation if it said no, and
 * the switch if it said yes. Treating undefined like false would flash the explanation on devices
 * that do offer biometrics.
 */
function biometricRow({ bio }: LockConfig): Child {
  if (hasAuthenticator === undefined) return null;
  if (!hasAuthenticator)
    return h(
      'p',
      { class: 'small muted' },
      'This device or browser does not offer fingerprint or face unlock to web apps, so the PIN is the way in.',
    );
  const box = h('input', {
    type: 'checkbox',
    'data-fk': 'lock-bio',
    checked: !!bio || enrolling,
    disabled: enrolling,
    // The stored record decides the direction, not the box. During enrolment the box is checked
    // although `bio` may still be empty, and being disabled keeps a second click from starting
    // another enrolment.
    onchange: () => (bio ? forgetBio() : turnBioOn()),
  });
  const hints = {
    prf: 'the key is bound to your biometric',
    device: 'your biometric unlocks a key kept on this device',
    off: 'whatever your device already uses',
  };
  return switchRow(box, 'Unlock with fingerprint, face or Windows Hello', hints[bio?.mode ?? 'off']);
}

/**
 * The flag must change before each notice, because the redraw reads it: first to disable the
 * switch, then to show what the settings now hold. `tryEnrol` words the outcome itself, so success
 * and failure share one toast.
 */
async function turnBioOn(): Promise<void> {
  enrolling = true;
  notifyChange();
  const { message } = await tryEnrol('Cancelled');
  enrolling = false;
  notifyChange();
  toast(message);
  // Disabling the switch took the focus off it.
  if (document.activeElement === document.body)
    document.querySelector<HTMLElement>('[data-fk="lock-bio"]')?.focus({ preventScroll: true });
}

function autoLockRow(): HTMLElement {
  const label = 'Lock when you leave the app';
  const [chosen] = autoLockChoice();
  const select: HTMLSelectElement = h(
    'select',
    {
      'aria-label': label,
      'data-fk': 'lock-when',
      // An option's value is text, so it is turned back into the number of minutes before it is
      // stored.
      onchange: () => setOption({ autoLock: Number(select.value) }),
    },
    AUTO_LOCK.map(([minutes, words]) =>
      h('option', { value: String(minutes), selected: minutes === chosen }, words),
    ),
  );
  return labelled(label, select);
}

/**
 * Asks for the current PIN before offering a new one. Null means the user cancelled, which ends it
 * silently, while a wrong PIN ends it with a toast and changes nothing.
 */
async function changePin(): Promise<void> {
  const current = await askSecret({ title: 'Current PIN' });
  if (current === null) return;
  if (await busy('Checking…', checkPin(current))) await askAndSetPin('New PIN', 'PIN changed');
  else toast('Wrong PIN');
}

const setFirstPin = (): Promise<void> =>
  askAndSetPin('Set a PIN', 'PIN set. Zarn now locks and encrypts its data.');

/**
 * Shared by the first PIN and a change of PIN. Cancelling the question leaves everything as it
 * was, and a failure of `setPin` becomes a toast here, so the callers needn't handle it.
 */
async function askAndSetPin(title: string, success: string): Promise<void> {
  const pin = await askSecret({ title, confirm: true });
  if (pin === null) return;
  try {
    await busy('Saving…', setPin(pin));
    // Without room for the vault nothing is encrypted, and writeVault has said so.
    if (!vaultHasNoRoom()) toast(success);
  } catch (failure) {
    // Browsers reject with `NotAllowedError` when a credential prompt is dismissed or times out,
    // so that name is reported as a cancellation.
    const { name, message } = failure as Error;
    toast(name === 'NotAllowedError' ? 'Cancelled' : `Could not do that: ${message}`);
  }
}
