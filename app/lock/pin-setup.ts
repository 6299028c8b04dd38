/** The full screen on which a device without a PIN sets one, followed by the offer of biometric unlock. */
import { h, nodes, type Child } from '../core/base/element';
import { LOCK } from '../core/keys';
import { lsGet } from '../core/store/device';
import { button } from '../core/ui/components';
import { buttonRow } from '../core/ui/control-rows';
import { announce, toast } from '../core/ui/messages';
import { PIN_RULE } from '../core/ui/pin';
import { WIPE_AT } from './attempts';
import { bioAvailable, forgetBio } from './biometrics';
import { enabled, readCfg } from './config';
import { coverAll, fullScreen, wordMark } from './cover-all';
import { tryEnrol } from './enrol';
import { notice, PIN_SET_ELSEWHERE, restart } from './erase';
import { couldNotSetPin, forgottenPinWarning, newPinFields } from './new-pin-form';
import { notifyIfUncovered } from './offer';
import { PinError, setPin } from './pin';
import { lossWarning, toastLater } from './vault';

export const NO_ROOM_FOR_PIN =
  'Not enough storage to keep a PIN, so Zarn is open without one for now: free some space, or erase old logs and bookings. It asks again the next time it starts.';

const SAVE = 'Save the PIN and continue';

const title = (text: string): HTMLElement => h('h1', { id: 'setup-title' }, text);

/** Resolves when the screen has gone. If another window sets a PIN first, the page restarts instead. */
export async function setUpPin(): Promise<void> {
  const card = h('form', { class: 'lock-card', noValidate: true });
  const screen = fullScreen({ 'aria-labelledby': 'setup-title' }, card);
  const onStorage = ({ key, newValue }: StorageEvent): void => {
    // Once this window has a PIN, the gate follows other windows' changes to it.
    if (key === LOCK && newValue && !enabled()) void restart(PIN_SET_ELSEWHERE);
  };
  addEventListener('storage', onStorage);
  document.body.append(screen);
  const uncover = coverAll(screen);

  const saved = await askForPin(card);
  if (saved && (await bioAvailable())) await offerBiometrics(card);

  removeEventListener('storage', onStorage);
  screen.remove();
  uncover();
  if (saved) announce('PIN set');
  else toastLater(NO_ROOM_FOR_PIN);
  notifyIfUncovered();
}

function introduction(): Child[] {
  const lost = lossWarning();
  const reason = notice() || lost;
  const firstRun = !lost && (!!reason || lsGet('huvo-tour') === null);
  return [
    reason && h('p', { class: 'lock-warning', role: 'status' }, reason),
    title(firstRun ? 'First, set a PIN' : 'Set a PIN to keep using Zarn'),
    h(
      'p',
      null,
      firstRun
        ? 'Zarn keeps your bookings, contacts, kit serials and insurance details on this device, so it locks with a PIN. The PIN opens it, and your work and your sign-ins are encrypted whenever it is locked, in the background or closed.'
        : 'Zarn now locks with a PIN on every device. The PIN opens it, and your work and your sign-ins here are encrypted whenever it is locked, in the background or closed.' +
            (lost ? '' : ' Your data stays exactly where it is.'),
    ),
  ];
}

/** Resolves to false if storage has no room for a PIN. The app then opens without one, so that it can be cleared. */
function askForPin(card: HTMLFormElement): Promise<boolean> {
  const { pin, again, alert, complain, validate } = newPinFields();
  const save = h('button', { type: 'submit', class: 'btn primary' }, SAVE);
  card.append(
    ...nodes(
      wordMark(),
      introduction(),
      h('p', { class: 'field-label' }, PIN_RULE),
      [pin, again, alert, forgottenPinWarning()],
      h(
        'p',
        { class: 'small muted' },
        `Settings → Security sets when Zarn locks, adds fingerprint or face unlock, and has a switch to erase this device after ${WIPE_AT} wrong PINs: it stays off unless you turn it on.`,
      ),
      save,
    ),
  );
  setTimeout(() => {
    if (!card.contains(document.activeElement)) pin.focus({ preventScroll: true });
  }, 60);

  return new Promise(resolve => {
    card.addEventListener('submit', async event => {
      event.preventDefault();
      const chosen = save.disabled ? null : validate();
      if (chosen === null) return;
      save.disabled = true;
      save.textContent = 'Setting up…';
      try {
        await setPin(chosen);
        resolve(true);
      } catch (failure) {
        if (failure instanceof PinError) return readCfg() ? restart(PIN_SET_ELSEWHERE) : resolve(false);
        save.disabled = false;
        save.textContent = SAVE;
        complain(couldNotSetPin(failure), pin);
      }
    });
  });
}

function offerBiometrics(card: HTMLElement): Promise<void> {
  return new Promise(resolve => {
    async function turnOn(): Promise<void> {
      yes.disabled = no.disabled = true;
      const { enrolled, message } = await tryEnrol('Cancelled: the PIN opens Zarn');
      if (card.isConnected) toast(message);
      else if (enrolled) await forgetBio();
      resolve();
    }
    const yes = button('Turn it on', turnOn, 'primary');
    const no = button('Not now', () => resolve());
    card.replaceChildren(
      ...nodes(
        wordMark(),
        title('Unlock with fingerprint, face or Windows Hello?'),
        h(
          'p',
          null,
          'Whatever this device already uses to unlock can open Zarn as well. The PIN always works too, and this can be changed later under Settings → Security.',
        ),
        buttonRow(yes, no),
      ),
    );
    yes.focus();
  });
}
