/** The keys that drive a stage, from keyboards, clickers and pedals. */
import type { StageCommand } from './stage/stage';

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
const COMMANDS = new Map(
  STAGE_KEYS.flatMap(([keys, ...command]) => keys.map(key => [key, command] as const)),
);

/** Returns the key without regard to Shift and Caps Lock. */
export const plainKey = ({ key }: KeyboardEvent): string => (key.length === 1 ? key.toLowerCase() : key);

/** Returns the stage command of a key with its argument, if it has one. */
export const stageCommand = (event: KeyboardEvent): [StageCommand, argument?: number] | undefined =>
  COMMANDS.get(plainKey(event));

/**
 * A key or a pedal that is held down repeats. That may change the speed, the size and the line, but not play and pause by
 * turns, nor roll one take after the other.
 */
export const mayRepeat = (action: string): boolean => ['wpm', 'size', 'step'].includes(action);

export const hasModifier = ({ ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  ctrlKey || metaKey || altKey;

/** A clicker's button that starts a slide show sends F5, which would reload the page during a take. */
export const wouldReload = ({ key }: KeyboardEvent): boolean => key === 'F5';
