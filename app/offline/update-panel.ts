/** The update panel of Settings: one line about the state, and the buttons that go with it. */
import { h } from '../core/base/element';
import { button } from '../core/ui/blocks';
import type { LivePanel, SettingsPanel } from '../core/ui/settings-section';
import { reloadNow } from './reload';
import { checkForUpdates, onChange, updateState } from './updates';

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
    const status = webStatus();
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

export const panels: SettingsPanel[] = [
  // The desktop shell has its own updater.
  { title: 'About Zarn', draw: () => (globalThis.zarnDesktop ? null : updatePanel()) },
];
