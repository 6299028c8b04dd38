/** The update panel of Settings: one line about the state, and the buttons that go with it. */
import { h } from '../core/base/element';
import { button } from '../core/ui/components';
import type { LivePanel, SettingsPanel } from '../core/ui/settings-section';
import { reloadNow } from './reload';
import { checkForUpdates, desktop, onChange, updateState } from './updates';

/** What the panel shows. */
interface UpdateStatus {
  line: string;
  /** The button before "Check for updates". */
  action?: HTMLButtonElement;
  canCheck: boolean;
}

const timeOf = (ms: number): string =>
  new Date(ms).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });

function webStatus(): UpdateStatus {
  const { ready, supported, coming, failed, lastCheck } = updateState();
  if (ready)
    return {
      line: 'A new version has been downloaded. Reload to use it.',
      action: button('↻ Reload now', reloadNow, 'primary'),
      canCheck: false,
    };
  if (!supported)
    return {
      line: 'Updates arrive when the site is reloaded (this browser keeps no offline copy).',
      canCheck: false,
    };
  if (coming) return { line: 'A new version is downloading…', canCheck: true };
  if (failed) {
    const last = lastCheck ? ` Last checked ${timeOf(lastCheck)}.` : '';
    return { line: `Could not check for updates (no connection).${last}`, canCheck: true };
  }
  const checked = lastCheck ? ` · checked ${timeOf(lastCheck)}` : '';
  return {
    line: `Up to date${checked}. New versions are fetched in the background whenever you open Zarn.`,
    canCheck: true,
  };
}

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

function updatePanel(): LivePanel {
  const line = h('p', { class: 'muted small', role: 'status' });
  const buttons = h('div', { class: 'actions' });
  let checking = false;

  const check = button('Check for updates', async () => {
    checking = true;
    draw();
    await checkForUpdates().catch(() => {});
    checking = false;
    draw();
  });

  function draw(): void {
    const hadFocus = buttons.contains(document.activeElement);
    const status = desktop() ? desktopStatus() : webStatus();
    if (line.textContent !== status.line) line.textContent = status.line;
    check.textContent = checking ? 'Checking…' : 'Check for updates';
    check.disabled = checking;
    const shown = [status.action, status.canCheck && check].filter(one => !!one);
    buttons.replaceChildren(...shown);
    if (hadFocus) shown[0]?.focus();
  }

  const stop = onChange(draw);
  draw();
  return { el: h('div', { class: 'stack' }, line, buttons), destroy: stop };
}

export const panels: SettingsPanel[] = [{ title: 'About Zarn', draw: updatePanel }];
