/** The update panel of Settings: one line about the state, and the buttons that go with it. */
import { h } from '../core/base/element';
import { button } from '../core/ui/components';
import type { LivePanel, SettingsPanel } from '../core/ui/settings-section';
import { reloadNow } from './reload';
import { checkForUpdates, desktop, onChange, updateState, type OfflineCopy } from './updates';

/** What the panel shows. */
interface UpdateStatus {
  /**
   * Empty if there is nothing to add; `say` then hides the paragraph.
   */
  line: string;
  /** The button before "Check for updates". */
  action?: HTMLButtonElement;
  /**
   * Where this is false, `draw` leaves the check button out, as in a development run or once a web
   * build awaits its reload.
   */
  canCheck: boolean;
}

const timeOf = (ms: number): string =>
  new Date(ms).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });

/**
 * The `Record` type makes the compiler demand a sentence for each `OfflineCopy`, so a new state
 * can't be forgotten here.
 */
const OFFLINE: Record<OfflineCopy, string> = {
  complete: 'Zarn works offline on this device.',
  fetching: 'Zarn doesn’t work offline yet: its files are still being stored.',
  incomplete:
    'Zarn doesn’t work offline yet: some of its files could not be fetched or stored. It tries again by itself.',
  refused:
    'Zarn can’t work offline in this window, because the browser stores no files here. If the window is private, open Zarn in an ordinary one.',
  insecure: 'Zarn can’t work offline at this address, because it doesn’t begin with https.',
  unsupported:
    'Zarn can’t work offline in this window. If it is private, or inside another app, open Zarn in an ordinary browser window.',
};

/**
 * The first case that fits wins, so the order decides what the user reads. If a check times out
 * while a newer build is still installing, `coming` and `failed` are both true, and the line says
 * that a version is downloading.
 */
function webStatus(): UpdateStatus {
  const { ready, offlineCopy, coming, incomplete, failed, lastCheck } = updateState();
  if (ready)
    return {
      line: 'A new version has been downloaded. Reload to use it.',
      action: button('↻ Reload now', reloadNow, 'primary'),
      canCheck: false,
    };
  if (offlineCopy === 'unsupported' || offlineCopy === 'insecure')
    return {
      line: 'Updates arrive when the site is reloaded (this browser keeps no offline copy).',
      canCheck: false,
    };
  // The line about offline use says what is missing, and "Check for updates" tries again.
  if (offlineCopy !== 'complete') return { line: '', canCheck: true };
  if (coming) return { line: 'A new version is downloading…', canCheck: true };
  if (failed) {
    // On 0 the sentence is left out. Otherwise it names the last success, not the attempt that has
    // just failed.
    const last = lastCheck ? ` Last checked ${timeOf(lastCheck)}.` : '';
    return { line: `Could not check for updates (no connection).${last}`, canCheck: true };
  }
  if (incomplete)
    return {
      line: 'A new version could not be downloaded completely. Zarn tries again by itself.',
      canCheck: true,
    };
  const checked = lastCheck ? ` · checked ${timeOf(lastCheck)}` : '';
  return {
    line: `Up to date${checked}. New versions are fetched in the background whenever you open Zarn.`,
    canCheck: true,
  };
}

/**
 * Turns the shell's last report into a line and a button. Before the first report `desktop` is
 * undefined, and the status `idle` used in its place ends in the default case.
 */
function desktopStatus(): UpdateStatus {
  const shell = desktop();
  const { status, available, progress = 0, error } = updateState().desktop ?? { status: 'idle' };
  const download = (label: string): HTMLButtonElement => button(label, () => shell?.openDownload?.());
  switch (status) {
    case 'dev':
      return {
        line: 'Development run: updates are only checked in the installed app.',
        canCheck: false,
      };
    case 'store':
      return { line: 'Updates come from the store this copy was installed from.', canCheck: false };
    case 'checking':
      return { line: 'Checking for updates…', canCheck: true };
    case 'downloading':
      return { line: `Downloading Zarn ${available}… ${progress}%`, canCheck: true };
    case 'ready':
      return {
        line: `Zarn ${available} is ready to install.`,
        action: button('↻ Restart to update', () => shell?.installUpdate?.(), 'primary'),
        canCheck: true,
      };
    case 'available':
      return {
        line: `Zarn ${available} is available to download.`,
        action: download('⤓ Download the new version'),
        canCheck: true,
      };
    case 'current':
      return { line: 'Up to date.', canCheck: true };
    // `checkInShell` sets an empty `error` if the thrown value is no `Error`. `||` replaces that
    // empty text too, so the line then says "no connection".
    case 'error':
      return {
        line: `Could not check for updates (${error || 'no connection'}).`,
        action: download('Open the download page'),
        canCheck: true,
      };
    default:
      return { line: 'Zarn checks for new versions when it starts and every few hours.', canCheck: true };
  }
}

function say(line: HTMLElement, text: string): void {
  line.hidden = !text;
  // A screen reader would read the same text again.
  if (line.textContent !== text) line.textContent = text;
}

/**
 * Builds the elements once and lets `draw` refill them on every change of the state. `checking`
 * belongs to this panel alone: a check that the page starts by itself doesn't change the button's
 * label.
 */
function updatePanel(): LivePanel {
  const offline = h('p', { class: 'muted small', role: 'status' });
  const line = h('p', { class: 'muted small', role: 'status' });
  const buttons = h('div', { class: 'actions' });
  let checking = false;

  const check = button('Check for updates', async () => {
    checking = true;
    draw();
    // The failure is swallowed so that the next two lines still run; otherwise the button would
    // stay disabled on "Checking…". The result itself reaches the panel through `updateState`.
    await checkForUpdates().catch(() => {});
    checking = false;
    draw();
  });

  function draw(): void {
    // Read before `replaceChildren`, which takes a focused button out of the document and so drops
    // its focus.
    const hadFocus = buttons.contains(document.activeElement);
    const status = desktop() ? desktopStatus() : webStatus();
    say(offline, desktop() ? '' : OFFLINE[updateState().offlineCopy]);
    say(line, status.line);
    check.textContent = checking ? 'Checking…' : 'Check for updates';
    check.disabled = checking;
    // Drops a missing action and a false `canCheck`. The action comes first if there is one, so it
    // is also the one that gets the focus.
    const shown = [status.action, status.canCheck && check].filter(one => !!one);
    buttons.replaceChildren(...shown);
    if (hadFocus) shown[0]?.focus();
  }

  const stop = onChange(draw);
  draw();
  // Whoever removes the panel has to call `destroy`, or `draw` goes on running for elements that
  // are no longer shown.
  return { el: h('div', { class: 'stack' }, offline, line, buttons), destroy: stop };
}

export const panels: SettingsPanel[] = [{ title: 'About Zarn', draw: updatePanel }];
