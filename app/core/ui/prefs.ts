/** This device's display preferences, and haptic feedback. */
import { joinWithDots } from '../base/text';
import { PREFS } from '../keys';
import { lsJson, lsSet } from '../store/device';
import { isObject } from '../base/value';
import { PALETTES, type Palette } from './palettes';

export interface Prefs {
  text: 'normal' | 'large' | 'xlarge';
  targets: 'normal' | 'large';
  contrast: 'normal' | 'high';
  motion: 'soft' | 'bar' | 'off';
  haptics: boolean;
  palette: string;
  scheme: 'system' | 'light' | 'dark';
}

const DEFAULTS: Readonly<Prefs> = {
  text: 'normal',
  targets: 'normal',
  contrast: 'normal',
  motion: 'soft',
  haptics: true,
  palette: 'brass',
  scheme: 'system',
};

const MOTIONS = ['soft', 'bar', 'off'];

function load(): Prefs {
  const stored = lsJson(PREFS);
  const prefs: Prefs = { ...DEFAULTS, ...(isObject(stored) ? stored : {}) };
  // Older preferences have other values for `motion`.
  return MOTIONS.includes(prefs.motion) ? prefs : { ...prefs, motion: DEFAULTS.motion };
}

const prefs = load();
export const currentPrefs = (): Readonly<Prefs> => prefs;

const chosenPalette = (): Palette | undefined => PALETTES.find(({ id }) => id === prefs.palette);
const brass = PALETTES[0] as Palette;

let deviceLight: MediaQueryList | null = null;
const device = (): MediaQueryList => {
  if (!deviceLight) {
    deviceLight = matchMedia('(prefers-color-scheme: light)');
    deviceLight.addEventListener('change', () => {
      if (prefs.scheme === 'system') applyPrefs();
    });
  }
  return deviceLight;
};

export function resolvedScheme(): 'light' | 'dark' {
  if (prefs.scheme === 'light' || prefs.scheme === 'dark') return prefs.scheme;
  return device().matches ? 'light' : 'dark';
}

/** Sets the preferences as attributes on the root element, where the stylesheet reads them. */
export function applyPrefs(): void {
  const palette = chosenPalette() ?? brass;
  const scheme = resolvedScheme();
  const marks = document.documentElement.dataset;
  marks.palette = palette.id;
  marks.scheme = scheme;
  marks.text = prefs.text;
  marks.contrast = prefs.contrast;
  marks.targets = prefs.targets;
  marks.motion = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'off' : prefs.motion;
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', palette[scheme].bg);
}

/** Stores one preference and applies it. */
export function setPref<Key extends keyof Prefs>(key: Key, value: Prefs[Key]): void {
  prefs[key] = value;
  // Reload first, because another window may have changed a different preference.
  lsSet(PREFS, JSON.stringify({ ...load(), [key]: value }));
  applyPrefs();
  // Vibrate after the change, so that turning vibration on gives feedback and turning it off doesn't.
  haptic();
}

let shellHaptic = (_ms: number): boolean => false;
/** Registers the phone shell's vibration. It is tried first, and returns whether it vibrated. */
export const plugHaptic = (vibrate: (ms: number) => boolean): void => void (shellHaptic = vibrate);

/** Vibrates briefly, unless the user turned that off. */
export function haptic(ms = 12): void {
  if (!prefs.haptics || shellHaptic(ms)) return;
  try {
    navigator.vibrate?.(ms);
  } catch {
    // Vibration is only feedback, so a failure can be ignored.
  }
}

/** Describes the theme, such as "Brass · follows device". */
export const themeSummary = (): string =>
  `${(chosenPalette() ?? brass).name} · ${prefs.scheme === 'system' ? 'follows device' : prefs.scheme}`;

/** Describes the preferences that differ from the defaults, for a problem report. */
export function prefsSummary(): string {
  const changed = (key: keyof Prefs): boolean => prefs[key] !== DEFAULTS[key];
  const words = joinWithDots(
    changed('palette') && chosenPalette()?.name,
    changed('scheme') && prefs.scheme,
    changed('text') && `${prefs.text === 'large' ? 'large' : 'extra large'} text`,
    changed('targets') && 'big buttons',
    changed('contrast') && 'high contrast',
    changed('motion') && (prefs.motion === 'off' ? 'no animation' : 'Rolodex only'),
  );
  return words || 'standard';
}
