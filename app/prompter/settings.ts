/**
 * How the prompter looks and runs on this screen. The app and the prompter's own window each hold a copy of the settings,
 * and store only those that were changed in them.
 */
import { isObject } from '../core/base/value';
import { lsJson, lsSet } from '../core/store/device';

const KEY = 'huvo-prompter';

/** About how many characters fit on a line, by text size. A higher size is bigger text. */
export const SIZES = [52, 44, 38, 33, 29, 25, 22, 19, 16, 13];
/** The width of the column of text. The third value is its share of the stage's width. */
export const COLS = [
  ['narrow', 'Narrow', 0.62],
  ['medium', 'Medium', 0.8],
  ['full', 'Full width', 0.95],
] as const;
/** The named heights of the reading line, as a share of the stage's height. */
export const MARKS = [
  [0.2, 'Near the top'],
  [0.33, 'A third down'],
  [0.5, 'The middle'],
] as const;
const MARK_RANGE = [0.1, 0.75] as const;
export const LOOKS = [
  ['arrow', 'Arrow'],
  ['thin', 'Arrow and thin line'],
  ['hidden', 'Hidden'],
] as const;
export const LINE_COLOURS = [
  ['yellow', 'Yellow'],
  ['white', 'White'],
  ['red', 'Red'],
  ['green', 'Green'],
] as const;
export const STRENGTHS = [
  ['faint', 'Faint'],
  ['normal', 'Normal'],
  ['bold', 'Bold'],
] as const;
export const SPACINGS = [
  [1.15, 'Tight'],
  [1.32, 'Normal'],
  [1.6, 'Loose'],
] as const;
export const COUNT_LENGTHS = [3, 5, 10] as const;
export const DIRS = [
  ['dim', 'Dimmed'],
  ['hide', 'Hidden'],
  ['read', 'Like the rest'],
] as const;
const WPM_MIN = 60;
const WPM_MAX = 300;

export type DirectionsDisplay = (typeof DIRS)[number][0];

export interface PrompterSettings {
  /** An index into `SIZES`. */
  size: number;
  /** The speed in words a minute. */
  wpm: number;
  /** The height of the reading line, as a share of the stage's height. */
  mark: number;
  lineBar: boolean;
  lineLook: (typeof LOOKS)[number][0];
  lineColour: (typeof LINE_COLOURS)[number][0];
  lineStrength: (typeof STRENGTHS)[number][0];
  /** The reading line can't be dragged. */
  lineLock: boolean;
  col: (typeof COLS)[number][0];
  /** The line height as a multiple of the font size. */
  spacing: number;
  mirror: boolean;
  /** The stage is upside down. */
  flip: boolean;
  /** The seconds of the countdown. 0 is off. */
  count: number;
  /** The length to use when the countdown is switched on again. */
  countLen: number;
  dirs: DirectionsDisplay;
  /** Whether speakers' names are shown. */
  names: boolean;
  /** Whether the script follows the talent's voice. */
  voice: boolean;
  /** Whether a wheel, a trackpad or a mouse drag scrolls the script. A finger always does. */
  wheel: boolean;
}
export type SettingKey = keyof PrompterSettings;

/** What "Reset the reading line" restores. */
export const LINE_DEF = {
  mark: 0.33,
  lineBar: true,
  lineLook: 'arrow',
  lineColour: 'yellow',
  lineStrength: 'normal',
  lineLock: false,
} as const satisfies Partial<PrompterSettings>;

/** The default settings. */
export const DEF: Readonly<PrompterSettings> = {
  size: 5,
  wpm: 140,
  ...LINE_DEF,
  col: 'medium',
  spacing: 1.32,
  mirror: false,
  flip: false,
  count: 3,
  countLen: 3,
  dirs: 'dim',
  names: true,
  voice: false,
  wheel: true,
};

const between = (low: number, value: number, high: number): number => Math.min(high, Math.max(low, value));

export const clampSize = (size: number): number => between(0, Math.round(size), SIZES.length - 1);
export const clampWpm = (wpm: number): number => between(WPM_MIN, wpm, WPM_MAX);
export const clampMark = (mark: number): number =>
  between(MARK_RANGE[0], Math.round(mark * 1000) / 1000, MARK_RANGE[1]);

/** Returns a valid value, or undefined to leave the setting as it is. */
type Clean<Value> = (value: unknown) => Value | undefined;

const toNumber = (value: unknown): number =>
  typeof value === 'string' ? parseFloat(value) : typeof value === 'number' ? value : NaN;
const finite =
  (clamp: (value: number) => number): Clean<number> =>
  value =>
    Number.isFinite(toNumber(value)) ? clamp(toNumber(value)) : undefined;
const oneOf =
  <Value>(table: readonly (readonly [Value, ...unknown[]])[]): Clean<Value> =>
  value =>
    table.find(([key]) => key === value)?.[0];
const seconds =
  (...lengths: number[]): Clean<number> =>
  value =>
    lengths.find(length => length === toNumber(value));

/** Every setting with the check that its new values pass. Settings also arrive from linked devices. */
const SETTABLE: { [Key in SettingKey]: Clean<PrompterSettings[Key]> } = {
  size: finite(clampSize),
  wpm: finite(clampWpm),
  mark: finite(clampMark),
  lineBar: Boolean,
  lineLook: oneOf(LOOKS),
  lineColour: oneOf(LINE_COLOURS),
  lineStrength: oneOf(STRENGTHS),
  lineLock: Boolean,
  col: oneOf(COLS),
  spacing: oneOf(SPACINGS),
  mirror: Boolean,
  flip: Boolean,
  count: seconds(0, ...COUNT_LENGTHS),
  countLen: seconds(...COUNT_LENGTHS),
  dirs: oneOf(DIRS),
  names: Boolean,
  voice: Boolean,
  wheel: Boolean,
};
const isSetting = (key: string): key is SettingKey => Object.hasOwn(SETTABLE, key);

/** Checks settings from localStorage or from another device. Unknown ones are kept. */
export function checkedSettings(stored: unknown): PrompterSettings {
  const settings: PrompterSettings = { ...DEF, ...(isObject(stored) ? stored : {}) };
  // In older settings, the highlight bar is one of the pointer's looks.
  if ((settings.lineLook as string) === 'band') Object.assign(settings, { lineLook: 'arrow', lineBar: true });
  for (const key of Object.keys(DEF) as SettingKey[])
    Object.assign(settings, { [key]: SETTABLE[key](settings[key]) ?? DEF[key] });
  return settings;
}

/** This screen's settings. Read them when they are needed, because any part of the prompter may change them. */
export const P: PrompterSettings = checkedSettings(lsJson(KEY));

/** Changes that the storage refused. They hold until the page is left. */
let unsaved: Partial<PrompterSettings> = {};

/** Stores a changed setting. Another window may have stored others meanwhile, which this one doesn't know yet. */
export function save(key: SettingKey): void {
  unsaved = { ...unsaved, [key]: P[key] };
  if (lsSet(KEY, JSON.stringify({ ...checkedSettings(lsJson(KEY)), ...unsaved }))) unsaved = {};
}

/** Reads the stored settings again, because another window may have changed them. */
export const reload = (): void => void Object.assign(P, checkedSettings(lsJson(KEY)), unsaved);

/** Stores one setting, if its value is valid. Returns false for an unknown key. */
export function setSetting(key: string, value: unknown): boolean {
  if (!isSetting(key)) return false;
  Object.assign(P, { [key]: SETTABLE[key](value) ?? P[key] });
  save(key);
  return true;
}
