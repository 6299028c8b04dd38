/** What the device link, the teleprompter and the guides add to TC Notes. Without them, their controls are absent. */
import { slot } from '../core/base/slot';
import type { Child } from '../core/base/element';
import type { TimecodeLog } from '../core/store/model';

export interface Prompter {
  /** Renders the Prompter view of a log. It is called again after every change. */
  prompterPane(log: TimecodeLog): HTMLElement;
  /** Opens the teleprompter, from the given script line if there is one. */
  openPrompter(logId: string, options?: { from?: string }): void;
}

/** Fetches the teleprompter. Fill it at most once. */
export const prompter = slot<() => Promise<Prompter>>();

export interface DeviceLink {
  /** Renders "🔗 Link device". The log is undefined on the list of logs. Call `redraw` when the link changes. */
  button: (log: TimecodeLog | undefined) => Child;
  /** Renders the notice that the linked device has another log open. */
  notice: (log: TimecodeLog) => Child;
}
export const deviceLink = slot<DeviceLink>();

/** Opens the timecode guide. */
export const guide = slot<() => void>();
