/** The lock screen, and what happens after a successful unlock. */
import { h } from '../core/base/element';
import { haptic } from '../core/ui/prefs';
import { button } from '../core/ui/blocks';
import { buttonRow } from '../core/ui/control-rows';
import '../core/ui/hooks';
import { once } from '../core/ui/load';
import { announce } from '../core/ui/messages';
import { recordFailure, recordSuccess, waitLeft } from './attempts';
import { coverAll, focusPage, fullScreen, notifyIfUncovered, wordMark } from './cover-all';
import { wipe } from './erase';
import { offerLongerPin } from './offer';
import { checkPin } from './pin';
import { pinEntry } from './pin-entry';
import { screenMessages } from './screen-messages';
import { chain, hiddenNow, unseal } from './sealing';
import { state } from './state';

const loadBiometrics = once(() => import('./biometrics'));

let closeScreen: (() => void) | undefined;

/** @param notice a sentence to show first, such as the reason for a restart */
export function showLock(notice = ''): void {
  if (state.screen) return;
  window.huvoMenu?.close();
  window.huvoSearch?.close(true);
  // A fullscreen element renders above everything else, including the lock.
  if (document.fullscreenElement) document.exitFullscreen().catch(console.warn);
  // Toasts render above the lock too, and may name a client.
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
  state.locked = true;
  state.dropOffer?.();

  const lifetime = new AbortController();
  const screen = buildScreen(notice, lifetime.signal);
  state.screen = screen;
  document.body.append(screen);
  const uncover = coverAll(screen);
  screen.querySelector<HTMLElement>('[data-entry="1"]')?.focus({ preventScroll: true });

  closeScreen = () => {
    lifetime.abort();
    state.screen = state.repaint = state.retell = null;
    screen.remove();
    uncover();
    focusPage();
  };
}

export function hideLock(): void {
  if (state.screen) closeScreen?.();
}

/** @param byPin false after a biometric unlock */
export function unlocked(byPin: boolean): void {
  hideLock();
  state.locked = false;
  state.byPin = byPin;
  const { resolveBoot, onUnlock } = state;
  state.resolveBoot = state.onUnlock = null;
  if (resolveBoot) resolveBoot();
  else void chain(() => unseal());
  // The user may have switched away while the PIN was being checked.
  if (document.hidden) hiddenNow();
  announce('Unlocked');
  // At the start the offer comes from ensurePin instead, so that it never covers the terms.
  if (!resolveBoot && state.pastTerms) void offerLongerPin();
  onUnlock?.();
  notifyIfUncovered();
}

function buildScreen(notice: string, signal: AbortSignal): HTMLElement {
  const messages = screenMessages(signal);
  const isBusy = (): boolean => state.checking || waitLeft() > 0;
  const hasBio = !!state.cfg?.bio;
  let prompting = false;

  async function tryPin(pin: string): Promise<void> {
    state.checking = true;
    messages.show('Checking…');
    const right = await checkPin(pin);
    state.checking = false;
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
  state.repaint = entry.paint;
  state.retell = messages.showStatus;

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
  const erase = (): void => {
    if (confirm('Erase all Zarn data on this device?'))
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
