/** How the app looks and feels on this device, and the short vibration that answers a press. */
import { dotted } from '../base/text';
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
  // Older versions kept other words here.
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

/** Puts the preferences onto the page, as marks on its root that the stylesheet reads. */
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

/** Changes one preference, keeps it, and shows it at once. */
export function setPref<Key extends keyof Prefs>(key: Key, value: Prefs[Key]): void {
  prefs[key] = value;
  // Another window may have kept a choice of its own since this one read them.
  lsSet(PREFS, JSON.stringify({ ...load(), [key]: value }));
  applyPrefs();
  // Last, so that switching vibration off gives no tick, and switching it on gives one.
  haptic();
}

let shellHaptic = (_ms: number): boolean => false;
/** The phone's shell has its own way to vibrate: it is asked first, and says whether it did. */
export const plugHaptic = (vibrate: (ms: number) => boolean): void => void (shellHaptic = vibrate);

/** A short vibration for feedback, unless the person switched it off. */
export function haptic(ms = 12): void {
  if (!prefs.haptics || shellHaptic(ms)) return;
  try {
    navigator.vibrate?.(ms);
  } catch {
    // Feedback only: nothing is lost without it.
  }
}

/** The theme in a few words: "Brass · follows device". */
export const themeSummary = (): string =>
  `${(chosenPalette() ?? brass).name} · ${prefs.scheme === 'system' ? 'follows device' : prefs.scheme}`;

/** What differs from the defaults, for a problem report. */
export function prefsSummary(): string {
  const changed = (key: keyof Prefs): boolean => prefs[key] !== DEFAULTS[key];
  const words = dotted(
    changed('palette') && chosenPalette()?.name,
    changed('scheme') && prefs.scheme,
    changed('text') && `${prefs.text === 'large' ? 'large' : 'extra large'} text`,
    changed('targets') && 'big buttons',
    changed('contrast') && 'high contrast',
    changed('motion') && (prefs.motion === 'off' ? 'no animation' : 'Rolodex only'),
  );
  return words || 'standard';
}
