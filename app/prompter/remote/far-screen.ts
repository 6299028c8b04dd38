/** What a remote knows of the screen that it drives: the linked device's, or the prompter's own window. */
import { isObject } from '../../core/base/value';
import { checkedSettings, type PrompterSettings } from '../settings';
import type { StageState } from '../stage/stage';
import type { SendStageCommand } from '../takes';

export interface FarScreen {
  readonly kind: 'link' | 'window';
  /** Where it is, such as "the second screen". */
  readonly name: string;
  readonly send: SendStageCommand;
  /** Closes the prompter there. */
  readonly closeScreen: () => void;
  /** Called when the remote has closed. */
  readonly done?: () => void;
}

export interface FarScreenState extends StageState {
  /** The settings of that screen. */
  prefs: PrompterSettings;
}

/** Checks a state that another device has sent. */
export function readFarScreenState(value: unknown): FarScreenState | null {
  if (!isObject(value)) return null;
  const prefs = checkedSettings(value.prefs);
  const { line, through, left, wpm, size, moves } = value;
  return {
    playing: value.playing === true,
    counting: value.counting === true,
    end: value.end === true,
    follow: value.follow === true,
    line: typeof line === 'string' ? line : undefined,
    through: typeof through === 'number' ? through : 0,
    left: typeof left === 'number' ? left : 0,
    wpm: typeof wpm === 'number' ? wpm : prefs.wpm,
    size: typeof size === 'number' ? size : prefs.size,
    moves: typeof moves === 'number' ? moves : 0,
    prefs,
  };
}
