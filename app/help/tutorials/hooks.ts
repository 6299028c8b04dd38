/**
 * Hooks that prepare the page for a card, to be used as its `before`. Those that take an argument return the hook:
 * `before: view('script')`.
 */
import '../../core/ui/hooks';
import { closeSheet } from '../../core/ui/sheet';
import { reveal, type SettingsTitle } from '../../core/ui/settings-section';
import type { PanelTabId } from '../../prompter/panel/memory';
import type { SettingsPanel } from '../../prompter/panel/settings-panel';
import { openedLog, showView, switchLog, type LogView } from '../../tcnotes/state';
import type { TimecodeLog } from '../../core/store/model';
import { waitForElement } from '../tour/wait';

type Hook = () => Promise<void>;

// ---- Sheets ----

/** The newest open sheet. Null if none is open, so that the cards then look on the whole page. */
export const topSheet = (): HTMLElement | null =>
  [...document.querySelectorAll<HTMLElement>('.sheet-back > .sheet')].at(-1) ?? null;

/** A sheet may open another one when it closes, so this gives up after a few. */
const MOST_SHEETS = 4;

export async function closeSheets(): Promise<void> {
  for (let closed = 0; closed < MOST_SHEETS && topSheet(); closed++) {
    closeSheet();
    await new Promise(resolve => setTimeout(resolve));
  }
}

// ---- Bookings and Settings ----

/** Opens the fold of a booking's page that holds its stages, checklist, budget, quote and invoice. */
export async function openWork(): Promise<void> {
  const work = await waitForElement(() => document.querySelector<HTMLDetailsElement>('#bk-work'));
  if (work) work.open = true;
}

export const revealSetting =
  (title: SettingsTitle): Hook =>
  async () => {
    await closeSheets();
    if (window.huvoPage?.() !== 'settings') await window.huvoGo?.('settings');
    reveal(title);
  };

// ---- TC Notes ----

export async function toLogs(): Promise<void> {
  await closeSheets();
  if (openedLog()) switchLog(null);
}

export async function openPractice(): Promise<void> {
  await closeSheets();
  const { openPracticeLog } = await import('../../tcnotes/open');
  await openPracticeLog();
}

/** Opens a sheet about the open log, if there is one. */
const logSheet =
  (load: () => Promise<(log: TimecodeLog) => unknown>): Hook =>
  async () => {
    await closeSheets();
    const open = await load();
    const log = openedLog();
    if (log) open(log);
  };

export const openSyncSheet = logSheet(async () => (await import('../../tcnotes/sync/sheet')).openSync);
export const openLinkSheet = logSheet(async () => (await import('../../tcnotes/link/sheet')).openLink);
export const openExportSheet = logSheet(async () => (await import('../../tcnotes/export/sheet')).openExport);

/** Switches the open log to a view, on any width of screen. */
export const view =
  (shown: LogView): Hook =>
  async () => {
    await closeSheets();
    showView(shown);
    await waitForElement(() => document.querySelector('#page .tc-log'));
  };

/** Presses a button of the open log's view switch, from 1. A wide screen shows notes and script at once, without it. */
export const tab =
  (place: 1 | 2 | 3): Hook =>
  async () =>
    document.querySelector<HTMLElement>(`#page .tc-views > :nth-child(${place})`)?.click();

export async function backToNotes(): Promise<void> {
  await closeSheets();
  await tab(1)();
}

// ---- The prompter ----

/** Slides the prompter's controls out, or away. */
export const prPanel =
  (open: boolean): Hook =>
  async () => {
    const panel = document.querySelector('.prompter .pr-panel');
    if (!panel || panel.classList.contains('open') === open) return;
    document.querySelector<HTMLElement>('.prompter .pr-settings')?.click();
    await Promise.allSettled(panel.getAnimations().map(({ finished }) => finished));
  };

/** Shows a page of the prompter's controls with one of its twirl-downs open. */
export const prShow =
  (page: PanelTabId, twirl: string): Hook =>
  async () => {
    await prPanel(true)();
    document.querySelector<SettingsPanel>('.prompter .pr-prefs')?.show(page, twirl);
  };
