/** Every key of the prompter, from keyboards, clickers and pedals. The same table holds on all three surfaces. */
import type { StageCommand } from './stage/stage';

/** Actions that the stage can't do alone. The prompter over the app's page and the remote handle them. */
type AppAction = 'roll' | 'flag' | 'voice' | 'good' | 'ng' | 'close';
export type PrompterAction = StageCommand | AppAction;
export type RunPrompterAction = (action: PrompterAction, argument?: unknown) => void;

// prettier-ignore
const STAGE_KEYS: [keys: string[], command: StageCommand, argument?: number][] = [
  // B and the full stop are a clicker's button for a blank screen.
  [[' ', 'Enter', 'k', 'b', '.'], 'toggle'],
  [['PageDown'], 'step', 1],
  [['PageUp'], 'step', -1],
  [['ArrowUp', 'ArrowLeft'], 'wpm', -5],
  [['ArrowDown', 'ArrowRight'], 'wpm', 5],
  [['+', '='], 'size', 1],
  [['-', '_'], 'size', -1],
  [['Home'], 'home'],
  [['End'], 'end'],
];
const APP_KEYS = new Map<string, AppAction>([
  ['r', 'roll'],
  ['f', 'flag'],
  ['v', 'voice'],
  ['g', 'good'],
  ['n', 'ng'],
  ['Escape', 'close'],
]);
/** Actions whose keys work only in the app's own window. The second screen passes all others on to it. */
const ONLY_IN_APP: readonly AppAction[] = ['voice', 'close'];

const COMMANDS = new Map(
  STAGE_KEYS.flatMap(([keys, ...command]) => keys.map(key => [key, command] as const)),
);

/** Returns the key without regard to Shift and Caps Lock. */
const plainKey = ({ key }: KeyboardEvent): string => (key.length === 1 ? key.toLowerCase() : key);

/** Returns the stage command of a key with its argument, if it has one. */
export const stageCommandOfKey = (event: KeyboardEvent): [StageCommand, argument?: number] | undefined =>
  COMMANDS.get(plainKey(event));

/** Whether the second screen has to pass a key on to the app. */
export function isKeyForApp(event: KeyboardEvent): boolean {
  const action = APP_KEYS.get(plainKey(event));
  return !!action && !ONLY_IN_APP.includes(action);
}

/** Runs the action of a key. Returns false if the key has none. */
export function promptKey(event: KeyboardEvent, act: RunPrompterAction): boolean {
  const own = APP_KEYS.get(plainKey(event));
  const command: Parameters<RunPrompterAction> | undefined = own ? [own] : stageCommandOfKey(event);
  if (!command) return false;
  if (!event.repeat || mayRepeatWhileHeld(command[0])) act(...command);
  return true;
}

/**
 * A key or a pedal that is held down repeats. That may change the speed, the size and the line, but not play and pause by
 * turns, nor roll one take after the other.
 */
export const mayRepeatWhileHeld = (action: string): boolean => ['wpm', 'size', 'step'].includes(action);

export const hasModifier = ({ ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  ctrlKey || metaKey || altKey;

/** A clicker's button that starts a slide show sends F5, which would reload the page during a take. */
export const wouldReloadPage = ({ key }: KeyboardEvent): boolean => key === 'F5';
