/** What the teleprompter and the guides add to TC Notes. Without them, their controls are absent. */
import { slot } from '../core/base/slot';
import type { TimecodeLog } from '../core/store/model';

export interface PrompterModule {
  /** Renders the Prompter view of a log. It is called again after every change. */
  prompterPane(log: TimecodeLog): HTMLElement;
  /** Opens the teleprompter, from the given script line if there is one. */
  openPrompter(logId: string, options?: { from?: string }): void;
  /** Takes a message from the linked device whose type begins with "pr-". Its fields are unchecked. */
  fromLink(message: Readonly<Record<string, unknown>>): void;
}

/** Fetches the teleprompter. Fill it at most once. */
export const prompter = slot<() => Promise<PrompterModule>>();

/** Opens the timecode guide. */
export const guide = slot<() => void>();
