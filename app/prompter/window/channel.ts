/** The messages between the app and the prompter's own window. Every page of the app's origin receives them. */
import type { Script } from '../../core/store/model';
import type { PrompterSettings } from '../settings';
import type { StageCommand, StageState } from '../stage/stage';

/** The name of the BroadcastChannel. */
export const PROMPTER_CHANNEL = 'zarn-prompter';

interface Shown {
  script: Script;
  /** The one speaker whose lines are read, or an empty string. */
  focus: string;
}

export type MessageToWindow =
  /** Shows a script. Until then, updates and commands are ignored. */
  | ({ t: 'load'; from?: string } & Shown)
  /** The script or the focus changed. The reader's place is kept. */
  | ({ t: 'update' } & Shown)
  | { t: 'cmd'; cmd: StageCommand; arg?: unknown }
  /** Answers "ready" and "key" while the app is locked. */
  | { t: 'locked' }
  | { t: 'close' };

export type MessageFromWindow =
  /** The window has started or was reloaded, and needs a script. */
  | { t: 'ready' }
  | { t: 'state'; s: StageState & { prefs: PrompterSettings } }
  /** A key that the app has to act on, such as R for Roll. */
  | { t: 'key'; key: string }
  /** The window was closed, reloaded or left. */
  | { t: 'closed' };
