/** The lock screen, and what happens after a successful unlock. */
import { h } from '../core/base/element';
import { wasErased } from '../core/store/database';
import { whileBlocked } from '../core/store/windows';
import { haptic } from '../core/ui/prefs';
import { button } from '../core/ui/components';
import { buttonRow } from '../core/ui/control-rows';
import '../core/ui/hooks';
import { restFocus } from '../core/ui/key-guard';
import { fetchOnce } from '../core/ui/load';
import { announce } from '../core/ui/messages';
import { isTextBox } from '../core/ui/text-box';
import { recordFailure, recordSuccess, waitLeft } from './attempts';
import { changedElsewhere, config } from './config';
import { coverAll, focusPage, fullScreen, wordMark } from './cover-all';
import { wipe } from './erase';
import { setLocked, setUnlocked } from './locked';
import { notifyIfUncovered } from './offer';
import { checkPin } from './pin';
import { pinEntry } from './pin-entry';
import { screenMessages } from './screen-messages';

const loadBiometrics = fetchOnce(() => import('./biometrics'));

/** Closes the lock screen. Undefined while none is up. */
let closeScreen: (() => void) | undefined;

/** @param notice a sentence to show first, such as the reason for a restart */
export function showLock(notice = ''): void {
  if (closeScreen) return;
  // Whoever is typing may go on before they see this screen. A space must not press a key of the PIN.
  const wasTyping = isTextBox(document.activeElement);
  window.huvoMenu?.close();
  window.huvoSearch?.close(true);
  // A fullscreen element renders above everything else, including the lock.
  if (document.fullscreenElement) document.exitFullscreen().catch(console.warn);
  // Toasts render above the lock too, and may name a client.
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
  setLocked();

  const lifetime = new AbortController();
  const screen = buildScreen(notice, lifetime.signal);
  document.body.append(screen);
  const uncover = coverAll(screen);
  const heading = screen.querySelector('h1');
  if (wasTyping && heading) restFocus(heading, true);
  else screen.querySelector<HTMLElement>('[data-entry="1"]')?.focus({ preventScroll: true });

  closeScreen = () => {
    lifetime.abort();
    closeScreen = undefined;
    screen.remove();
    uncover();
    focusPage();
  };
}

/** @param byPin false after a biometric unlock */
export function unlocked(byPin: boolean): void {
  closeScreen?.();
  announce('Unlocked');
  setUnlocked(byPin);
  notifyIfUncovered();
}

function buildScreen(notice: string, signal: AbortSignal): HTMLElement {
  const messages = screenMessages(signal);
  let checking = false;
  const isBusy = (): boolean => checking || waitLeft() > 0;
  const hasBio = !!config()?.bio;
  let prompting = false;

  async function tryPin(pin: string): Promise<void> {
    checking = true;
    messages.show('Checking…');
    const right = await checkPin(pin);
    checking = false;
    if (signal.aborted) return;
    if (right) {
      recordSuccess();
      return unlocked(true);
    }
    haptic(60);
    entry.shake();
    if (!recordFailure()) messages.showStatus('Wrong PIN.');
  }

  async function tryBio(): Promise<void> {
    if (isBusy() || prompting || signal.aborted) return;
    prompting = true;
    try {
      const { unlockBio } = await loadBiometrics();
      // The PIN may have unlocked the app while the prompt was open.
      if (!(await unlockBio()) || signal.aborted) return;
      recordSuccess();
      unlocked(false);
    } catch (failure) {
      if (!isBusy()) messages.show(bioFailure(failure));
    } finally {
      prompting = false;
    }
  }

  const entry = pinEntry({
    isBusy,
    signal,
    speak: messages.speak,
    onComplete: pin => void tryPin(pin),
    onBadPaste: () => messages.show('Not pasted: that is longer than your PIN, or not all digits.'),
    extraKey: hasBio
      ? h(
          'button',
          {
            type: 'button',
            class: 'lock-key bare',
            'aria-label': 'Unlock with fingerprint or face',
            onclick: tryBio,
          },
          '👤',
        )
      : h('span'),
  });
  const counts = (): string => JSON.stringify([config()?.attempts, config()?.until, config()?.wipe]);
  let shown = counts();
  const follow = (): void => {
    if (checking || !config()) return;
    if (hasBio !== !!config()?.bio) {
      closeScreen?.();
      showLock();
    } else if (shown !== (shown = counts())) messages.showStatus();
  };
  signal.addEventListener('abort', changedElsewhere.on(follow));

  const first = messages.showStatus(notice);
  if (first) messages.speak(first);
  if (hasBio) {
    // Safari allows the prompt only right after a tap, so the module must be there by then. A failure is shown on use.
    loadBiometrics().catch(console.warn);
    if (!document.hidden) setTimeout(tryBio, 350);
  }

  return fullScreen(
    { 'aria-label': 'Zarn is locked' },
    h(
      'div',
      { class: 'lock-card lock-entry' },
      wordMark(),
      h('h1', null, 'Enter your PIN'),
      entry.dots,
      messages.elements,
      entry.keypad,
      hasBio && button('👤 Use fingerprint or face', tryBio),
      forgotPin(),
    ),
  );
}

function bioFailure(failure: unknown): string {
  const { name, message } = failure as Error;
  if (name === 'NotAllowedError') return 'Biometric check cancelled. Use the PIN.';
  // Only our own errors carry a sentence meant for users.
  return (name === 'Error' && message) || 'Biometric unlock failed';
}

function forgotPin(): HTMLElement[] {
  const setOpen = (open: boolean): void => {
    section.hidden = !open;
    toggle.setAttribute('aria-expanded', String(open));
    if (open) section.scrollIntoView({ block: 'nearest' });
    else toggle.focus();
  };
  const erase = async (): Promise<void> => {
    const yes = await whileBlocked(() => confirm('Erase all Zarn data on this device?'));
    if (yes && !wasErased())
      void wipe('This device was erased. Link your storage or import a backup to get your data back.');
  };
  const toggle = button('Forgot PIN?', () => setOpen(!!section.hidden), 'ghost', {
    'aria-expanded': 'false',
  });
  const section = h(
    'div',
    { class: 'card stack lock-forgot', hidden: true },
    h(
      'p',
      null,
      'The PIN is the only key to the data on this device, so it cannot be recovered. You can erase this device and start again: if you linked a cloud storage or exported a backup, link it or import it afterwards and everything comes back.',
    ),
    buttonRow(
      button('Erase this device', erase, 'danger'),
      button('Keep trying', () => setOpen(false)),
    ),
  );
  return [toggle, section];
}
