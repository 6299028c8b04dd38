/** Everything about backups in one place: how old the newest copy is, files out and in, and emptying the device. */
import { h, nodes } from '../core/base/element';
import { isApp } from '../core/native';
import { backupTrouble, health } from './backup-health';
import { cloud } from '../core/store/cloud';
import { storeNow, subscribe } from '../core/store/database';
import { othersFollow } from './restore-question';
import { eraseAll } from '../core/store/windows';
import { exportFile, importFile, importFromPicker } from './backup';
import './backup-panel.css';
import { button } from '../core/ui/blocks';
import { onUse } from '../core/ui/load';
import { toast } from '../core/ui/messages';

/** Keeps an element up to date for as long as it is on the page, without the page around it being drawn. */
function live<T extends HTMLElement>(element: T, draw: (element: T) => void): T {
  // It may not be on the page yet when it first hears of a change.
  let placed = false;
  const stop = subscribe(() => {
    if (placed && !element.isConnected) return stop();
    placed = true;
    draw(element);
  });
  draw(element);
  return element;
}

export const healthLine = (): HTMLElement =>
  live(h('div', { class: 'stack' }), line => {
    const { level, text } = health();
    const link = !cloud.adapter && ' Link a cloud storage for a daily automatic backup.';
    const trouble = backupTrouble();
    line.replaceChildren(
      ...nodes(
        level === 'ok'
          ? h('p', { class: 'sync-line', 'data-state': 'synced' }, `✅ ${text}`, link)
          : level === 'empty'
            ? h('p', { class: 'muted small' }, text, link)
            : h('p', { class: 'warn' }, `⚠ ${text}`, link),
        trouble && h('p', { class: 'warn' }, trouble),
      ),
    );
  });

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
  return [button('Import backup…', () => box.click()), box];
}

async function askForSample(): Promise<void> {
  if (!confirm(`Replace your current data with example data?${othersFollow()}`)) return;
  const sample = await loadSampleData();
  if (!sample) return;
  sample.loadSample();
  if (storeNow()) toast('Sample data loaded');
}

/** One button, which turns into a warning with the real one. */
function eraseArea(): HTMLElement {
  const area = h('div');
  const ask = button('Erase all data on this device…', () => draw(true), 'danger');
  const keep = button('Keep my data', () => draw(false));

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
            h('div', { class: 'actions' }, button('Yes, erase everything', erase, 'primary danger'), keep),
          )
        : ask,
    );
    (asked ? keep : ask).focus();
  }
  area.append(ask);
  return area;
}

export const backupPanel = (): HTMLElement =>
  h(
    'div',
    { class: 'stack' },
    healthLine(),
    h(
      'div',
      { class: 'actions backup-files' },
      button('Export backup', () => exportFile(), 'primary'),
      button('🔐 Encrypted backup…', () => exportFile({ encrypted: true })),
      importButton(),
    ),
    live(
      button('☁ Restore an automatic cloud backup…', async () =>
        (await loadCloudBackups())?.restoreFromCloud(),
      ),
      restore => (restore.hidden = !cloud.adapter?.readExtra),
    ),
    h(
      'p',
      { class: 'muted small' },
      'With a cloud storage linked (Google Drive, iCloud, Dropbox, OneDrive or WebDAV), Zarn also writes a dated backup next to its database once a day after a change: one per weekday and one per month. ',
      'Backup files are plain unless you choose the encrypted one, so keep them somewhere private.',
    ),
    h('div', null, button('Load sample data', askForSample)),
    eraseArea(),
  );
