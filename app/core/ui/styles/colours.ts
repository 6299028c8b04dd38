/**
 * Generates the stylesheet's colour rules from the palette table at build time, in place of `@palettes;`. Colours
 * with too little contrast for small text are darkened or lightened.
 */
import type { Plugin } from 'postcss';
import { PALETTES, type Colours, type Palette } from '../palettes.ts';

type Scheme = 'dark' | 'light';

/** The WCAG minimum contrast for small text. */
const READABLE = 4.5;
/** The share of a status colour in the background behind its text, as in `.pill`. */
export const TINT = 0.12;

/** Status colours and shadows, which are the same in every palette. */
const SHARED: Record<Scheme, Record<string, string>> = {
  dark: { ok: '#7fbf7a', danger: '#ef7a6a', blue: '#7fb2e5', shade: '#00000040', 'shade-2': '#00000061' },
  light: { ok: '#256223', danger: '#a2251a', blue: '#205890', shade: '#4632141a', 'shade-2': '#46321438' },
};
/** Edit days: violet, except where the palette itself is violet, or has no colour. */
const EDIT_DAY: Record<string, Record<Scheme, string>> = {
  plum: { dark: '#a9a5f5', light: '#4a4a9e' },
  mono: { dark: '#bdbdbd', light: '#4d4d4d' },
};
const VIOLET = { dark: '#c79be0', light: '#72408e' };

const channels = (colour: string): number[] => [1, 3, 5].map(at => parseInt(colour.slice(at, at + 2), 16));

const luminance = (colour: string): number => {
  const [red = 0, green = 0, blue = 0] = channels(colour)
    .map(channel => channel / 255)
    .map(channel => (channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
};

export const contrast = (one: string, other: string): number => {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
};

/** Mixes two colours as `color-mix` does in sRGB. */
export const mix = (one: string, amount: number, other: string): string => {
  const under = channels(other);
  const mixed = channels(one).map((channel, at) =>
    Math.round(channel * amount + (under[at] ?? 0) * (1 - amount)),
  );
  return `#${mixed.map(channel => channel.toString(16).padStart(2, '0')).join('')}`;
};

function readable(colour: string, scheme: Scheme, reads: (colour: string) => boolean): string {
  const towards = scheme === 'light' ? '#000000' : '#ffffff';
  let [found, moved] = [colour, 0];
  while (!reads(found) && moved < 1) found = mix(towards, (moved += 0.01), colour);
  return found;
}

function tokens(palette: Palette, scheme: Scheme): Record<string, string> {
  const colours = palette[scheme];
  const grounds = [colours.bg, colours.bg2, colours.card];
  const asWords = (colour: keyof Colours): string =>
    readable(colours[colour], scheme, found =>
      grounds.every(ground => contrast(found, mix(found, TINT, ground)) >= READABLE),
    );
  return {
    ...colours,
    muted: asWords('muted'),
    'accent-text': asWords('accent'),
    'accent-fill': readable(
      colours.accent,
      scheme,
      found => contrast(found, colours['accent-ink']) >= READABLE,
    ),
    edit: (EDIT_DAY[palette.id] ?? VIOLET)[scheme],
  };
}

const rule = (selector: string, values: Record<string, string>): string =>
  `${selector}{${Object.entries(values)
    .map(([name, value]) => `--${name}:${value}`)
    .join(';')}}`;

/** The default is Brass, in the device's light or dark scheme. */
export function colourRules(): string {
  const [brass, ...others] = PALETTES;
  if (!brass) return '';
  const light = { ...tokens(brass, 'light'), ...SHARED.light };
  return [
    rule(':root', { ...tokens(brass, 'dark'), ...SHARED.dark }),
    rule(':root[data-scheme=light]', light),
    `@media (prefers-color-scheme:light){${rule(':root:not([data-scheme])', light)}}`,
    ...others.map(palette => rule(`[data-palette=${palette.id}]`, tokens(palette, 'dark'))),
    ...others.map(palette =>
      rule(`[data-palette=${palette.id}][data-scheme=light]`, tokens(palette, 'light')),
    ),
  ].join('\n');
}

/** Puts the rules in place of `@palettes;`. */
export const palettes: Plugin = {
  postcssPlugin: 'palettes',
  AtRule: {
    palettes(place, { postcss }) {
      place.replaceWith(postcss.parse(colourRules(), { from: place.source?.input.file }));
    },
  },
};
