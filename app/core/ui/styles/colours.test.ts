import { expect, test } from 'vitest';
import { PALETTES } from '../palettes';
import { colourRules, contrast, mix, TINT } from './colours';

/** Returns the custom properties that apply to the root for this palette and scheme. */
function onRoot(palette: string, scheme: string): Record<string, string> {
  const found: Record<string, string> = {};
  const marks = [':root', ':root[data-scheme=light]', `[data-palette=${palette}]`];
  marks.push(`${marks[2]}[data-scheme=light]`);
  const holds = marks.filter(mark => scheme === 'light' || !mark.includes('light'));
  for (const [, selector = '', body = ''] of colourRules().matchAll(/^([^{}@]+)\{([^}]*)\}$/gm))
    if (holds.includes(selector))
      for (const [, name = '', value = ''] of body.matchAll(/--([\w-]+):(#\w{6})/g)) found[name] = value;
  return found;
}

test('contrast is the one of the accessibility guidelines', () => {
  expect(contrast('#000000', '#ffffff')).toBe(21);
  expect(contrast('#767676', '#ffffff')).toBeCloseTo(4.54, 2);
});

test('seventeen palettes, each with its colours in both schemes', () => {
  expect(PALETTES.map(({ id }) => id)).toHaveLength(17);
  for (const { dark, light } of PALETTES)
    for (const colour of [...Object.values(dark), ...Object.values(light)])
      expect(colour).toMatch(/^#[\da-f]{6}$/);
});

test.each(PALETTES.flatMap(({ id }) => [[id, 'dark'] as const, [id, 'light'] as const]))(
  'words read on every surface: %s, %s',
  (palette, scheme) => {
    const colour = onRoot(palette, scheme);
    const pairs: [words: string, ground: string][] = [
      ['accent-ink', 'accent-fill'],
      ['paper-ink', 'paper'],
    ];
    for (const ground of ['bg', 'bg2', 'card'])
      for (const words of ['text', 'muted', 'accent-text', 'ok', 'danger', 'blue', 'edit'])
        pairs.push([words, ground]);
    const faint = pairs.filter(([words, ground]) => !(contrast(colour[words]!, colour[ground]!) >= 4.5));
    const tinted = ['muted', 'accent-text', 'ok', 'danger', 'blue', 'edit'].flatMap(words =>
      ['bg', 'bg2', 'card']
        .filter(ground => {
          const [own, under] = [colour[words]!, colour[ground]!];
          return !(contrast(own, mix(own, TINT, under)) >= 4.5);
        })
        .map(ground => `${words} in a pill on ${ground}`),
    );
    expect([...faint, ...tinted]).toEqual([]);
  },
);
