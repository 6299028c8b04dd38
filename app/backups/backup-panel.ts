/** The Backups panel: backup health, export and import, sample data, and erasing the device. */
import { h, nodes, type Child } from '../core/base/element';
import { isApp } from '../core/native';
import { buttonRow } from '../core/ui/control-rows';
import { backupTrouble, health } from './backup-health';
import { cloud } from '../core/store/cloud';
import { damagedCopy } from '../core/store/damaged';
import { subscribe } from '../core/store/database';
import { otherDevicesNote } from './restore-question';
import { eraseAll } from '../core/store/windows';
import { exportFile, importFile, importFromPicker } from './backup';
import './backup-panel.css';
import { button } from '../core/ui/components';
import { onUse } from '../core/ui/load';
import { ask, toast } from '../core/ui/messages';
import type { LivePanel } from '../core/ui/settings-section';
import { guardDoubleTap } from '../core/ui/tap-guard';
import { damagedNotice } from './damaged-copy';

/**
 * Turns the result of health() into paragraphs. "empty" and "syncing" get muted text, since the
 * user need not act on them, while "warn" and "none" get a warning. A failed daily backup has its
 * own paragraph, so it shows even if another copy is fresh.
 */
function healthParagraphs(): Child[] {
  const { level, text } = health();
  // This is false, not a text, while a storage is linked.
  const link = !cloud.adapter && ' Link a cloud storage for a daily automatic backup.';
  const trouble = backupTrouble();
  return [
    level === 'ok'
      ? h('p', { class: 'sync-line', 'data-state': 'synced' }, `✅ ${text}`, link)
      : level === 'empty' || level === 'syncing'
        ? h('p', { class: 'muted small' }, text, link)
        : h('p', { class: 'warn' }, `⚠ ${text}`, link),
    trouble && h('p', { class: 'warn' }, trouble),
  ];
}

/** Renders now and after every store notification, until `destroy` is called. */
function live(el: HTMLElement, render: () => void): LivePanel {
  render();
  // subscribe returns the function that ends the subscription, and that becomes destroy. The owner
  // must call it, or render goes on running for an element that has left the page.
  return { el, destroy: subscribe(render) };
}

/**
 * The outer div stays the same and only its content is replaced, so backupPanel can place it once.
 */
function healthLine(): LivePanel {
  const el = h('div', { class: 'stack' });
  return live(el, () => el.replaceChildren(...nodes(healthParagraphs())));
}

/**
 * The dynamic imports fetch these modules only when a button needs them. Both loaders can resolve
 * to nothing, which is why their callers use "?.".
 */
const loadCloudBackups = onUse('the list of backups', () => import('./cloud-backups'));
const loadSampleData = onUse('the sample data', () => import('./sample/load'));

function importButton(): HTMLElement[] {
  if (isApp) return [button('Import backup…', importFromPicker)];
  const box = h('input', {
    type: 'file',
    accept: 'application/json,.json',
    hidden: true,
    onchange: importFile,
  });
  // The visible button passes its click on to the hidden input, whose change event then runs
  // importFile. Both are returned so that the input sits on the page with its button.
  return [button('Import backup…', () => box.click()), box];
}

/**
 * Stops quietly if the user declines, the module doesn't load or loadSample() reports no success.
 */
async function askForSample(): Promise<void> {
  if (!(await ask(`Replace your current data with example data?${otherDevicesNote()}`))) return;
  const sample = await loadSampleData();
  if (sample?.loadSample()) toast('Sample data loaded');
}

/** Renders the erase button. Pressing it shows a warning with the button that really erases. */
function eraseArea(): HTMLElement {
  const area = h('div', { class: 'stack' });
  // "Yes, erase everything" can appear in this button's place, so a double tap must not reach it.
  const start = guardDoubleTap(button('Erase all data on this device…', () => draw(true), 'danger'));
  // Like the start button, this one is made once and reused by draw(), which needs a lasting
  // element to give the focus to.
  const keep = button('Keep my data', () => draw(false));

  // The toast and the return to the first button wait for eraseAll(). If that fails, the warning
  // stays on the page.
  async function erase(): Promise<void> {
    await eraseAll();
    toast('Everything erased');
    draw(false);
  }
  function draw(asked: boolean): void {
    area.replaceChildren(
      asked
        ? h(
            'div',
            { class: 'warn stack', role: 'alert' },
            h(
              'p',
              null,
              'This removes every booking, contact, item, venue, policy and log from this device, unlinks any storage and removes the PIN. A linked cloud copy and any backup files are left as they are. There is no undo.',
            ),
            buttonRow(button('Yes, erase everything', erase, 'primary danger'), keep),
          )
        : start,
    );
    // The button that was pressed has just left the page and taken the focus with it. The new one
    // can receive it only after replaceChildren has attached it. Of the two buttons in the
    // warning, the harmless one gets it.
    (asked ? keep : start).focus();
  }
  area.append(start);
  return area;
}

/**
 * Builds the panel once and afterwards updates only the parts that depend on the store. The health
 * line and the two hidden flags are separate subscriptions.
 */
export function backupPanel(): LivePanel {
  const line = healthLine();
  const damaged = damagedNotice();
  const restoreCloud = button('☁ Restore an automatic cloud backup…', async () =>
    (await loadCloudBackups())?.restoreFromCloud(),
  );
  const el = h(
    'div',
    { class: 'stack' },
    line.el,
    buttonRow(
      button('Export backup', () => exportFile(), 'primary'),
      button('🔐 Encrypted backup…', () => exportFile({ encrypted: true })),
      importButton(),
    ),
    restoreCloud,
    h(
      'p',
      { class: 'muted small' },
      'With a cloud storage linked (Google Drive, iCloud, Dropbox, OneDrive or WebDAV), Zarn also writes a dated backup next to its database once a day after a change: one per weekday and one per month. ',
      'Backup files are plain unless you choose the encrypted one, so keep them somewhere private.',
    ),
    damaged,
    button('Load sample data', askForSample),
    eraseArea(),
  );
  // Hiding these parts instead of rebuilding the panel keeps an open erase warning in place when
  // the store notifies.
  const panel = live(el, () => {
    damaged.hidden = !damagedCopy();
    restoreCloud.hidden = !cloud.adapter?.readExtra;
  });
  return {
    el,
    destroy() {
      // Both subscriptions must end here, since neither one ends the other.
      line.destroy();
      panel.destroy();
    },
  };
}
