/** How the app looks and feels on this device, and the short vibration that answers a press. */
import { PREFS } from '../keys';
import { lsJson, lsSet } from '../store/device';

export interface Prefs {
  text: 'normal' | 'large' | 'xlarge';
  targets: 'normal' | 'large';
  contrast: 'normal' | 'high';
  motion: 'soft' | 'bar' | 'off';
  haptics: boolean;
  palette: string;
  scheme: 'system' | 'light' | 'dark';
}

export const DEFAULTS: Readonly<Prefs> = {
  text: 'normal',
  targets: 'normal',
  contrast: 'normal',
  motion: 'soft',
  haptics: true,
  palette: 'brass',
  scheme: 'system',
};

const prefs: Prefs = { ...DEFAULTS, ...(lsJson(PREFS) as Partial<Prefs> | null) };

const device = (query: string): boolean => matchMedia(query).matches;

export const resolvedScheme = (): 'light' | 'dark' => {
  if (prefs.scheme !== 'system') return prefs.scheme;
  return device('(prefers-color-scheme: light)') ? 'light' : 'dark';
};

/** Puts the preferences onto the page, as marks on its root that the stylesheet reads. */
export function applyPrefs(): void {
  const marks = document.documentElement.dataset;
  marks.palette = prefs.palette;
  marks.scheme = resolvedScheme();
  marks.text = prefs.text;
  marks.contrast = prefs.contrast;
  marks.targets = prefs.targets;
  marks.motion = device('(prefers-reduced-motion: reduce)') ? 'off' : prefs.motion;
}

/** Changes one preference, keeps it, and shows it at once. */
export function setPref<Key extends keyof Prefs>(key: Key, value: Prefs[Key]): void {
  prefs[key] = value;
  lsSet(PREFS, JSON.stringify(prefs));
  applyPrefs();
  haptic();
}

/** A short vibration for feedback, unless the person switched it off. */
export function haptic(ms = 12): void {
  if (!prefs.haptics) return;
  try {
    navigator.vibrate?.(ms);
  } catch {
    // Feedback only: nothing is lost without it.
  }
}
