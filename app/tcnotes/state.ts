/**
 * What TC Notes remembers while the page is open: the open log, its view, half-typed notes and files that wait for a
 * log. Only the open log's id outlives a reload.
 */
import { signal } from '../core/base/signal';
import { byId } from '../core/store/database';
import { lsGet, lsSet } from '../core/store/device';
import type { TimecodeLog } from '../core/store/model';
import { holdDraft } from '../core/ui/held-drafts';
import { leavingPage, type PageState } from '../core/ui/pages';
import { dropDoubleClick } from '../core/ui/tap-guard';

const VIEWS = ['notes', 'script', 'prompter'] as const;
export type LogView = (typeof VIEWS)[number];

/** The chosen script line, or a range of its text. */
export interface Target {
  readonly para: string;
  readonly start?: number;
  readonly end?: number;
  readonly quote: string;
}

/** A note that was typed but not added yet. */
export interface HalfTypedNote {
  readonly text: string;
  /** The camera's timecode at the first letter. Null if the log wasn't synced then. */
  readonly stamp: TypingStart | null;
}

/** A frame count, with the frame rate and the sync point's count of that moment. Another device may change both later. */
export interface TypingStart {
  readonly frames: number;
  readonly rate: string | undefined;
  readonly synced: number;
}

interface State {
  /** The log may have been deleted meanwhile: read it with `openedLog`. */
  openId: string | null;
  view: LogView;
  target: Target | null;
  /** A script file handed to the app, which is imported into the next log that is shown. */
  scriptFile: File | null;
  /** A script file handed to the app for the teleprompter, which gets a log of its own. */
  prompterFile: File | null;
  /** The id of the last note added on this device. It appears with a short animation. */
  added: string | null;
}

export const state: State = {
  openId: lsGet('huvo-tclog'),
  view: 'notes',
  target: null,
  scriptFile: null,
  prompterFile: null,
  added: null,
};

let drawSection: (() => void) | null = null;

/** Registers the section while it is on screen. Pass null when it is left. */
export const plugRedraw = (draw: (() => void) | null): void => void (drawSection = draw);

/** Redraws the section after a change to this state, if it is on screen. Changed data redraws it by itself. */
export const redraw = (): void => drawSection?.();

export const openedLog = (): TimecodeLog | undefined => byId('logs', state.openId);

/** Any unknown view counts as the notes. */
export function showView(view: string): void {
  state.view = VIEWS.find(one => one === view) ?? 'notes';
  state.target = null;
  redraw();
}

/** Fires when another log was opened on this device, or the list of logs. */
export const logSwitched = signal();

/** Opens a log, or the list of logs for null. Without a view, the log opens on the one last used. */
export function switchLog(id: string | null, view: string = state.view): void {
  if (id !== state.openId) {
    leavingPage.emit();
    dropDoubleClick();
  }
  state.openId = id;
  lsSet('huvo-tclog', id);
  showView(view);
  logSwitched.emit();
}

/** Returns the open page, to which Back can return. */
export function pageState(): PageState {
  const { view } = state;
  const id = openedLog()?.id ?? null;
  return { key: id ?? '', exists: () => !id || !!byId('logs', id), open: () => switchLog(id, view) };
}

/** Each log keeps its own half-typed note. */
const halfNotes = new Map<string, HalfTypedNote>();

const BLANK: HalfTypedNote = { text: '', stamp: null };

export const halfTypedNote = (logId: string): HalfTypedNote => halfNotes.get(logId) ?? BLANK;

/** Forgets the half-typed notes whose log was deleted, and returns their texts. */
export function takeLostNotes(): string[] {
  const lost = [...halfNotes].filter(([logId]) => !byId('logs', logId));
  for (const [logId] of lost) keepHalfTypedNote(logId);
  return lost.map(([, { text }]) => text);
}

/** Keeps a half-typed note, or forgets it once it is blank. */
export function keepHalfTypedNote(logId: string, note: HalfTypedNote = BLANK): void {
  if (note.text.trim()) halfNotes.set(logId, note);
  else halfNotes.delete(logId);
  holdDraft('timecode notes', halfNotes.size > 0);
}
