/** The "Display & accessibility" panel. */
import { h, type Child } from '../../core/base/element';
import { button, choiceRow, fold, keepFoldOpen } from '../../core/ui/components';
import './display-panel.css';
import { PALETTES, type Palette } from '../../core/ui/palettes';
import { currentPrefs, resolvedScheme, setPref, themeSummary, type Prefs } from '../../core/ui/prefs';
import { selfDrawn } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';

/** A preference's key, its label, and its options with their labels. */
type Group = {
  /**
   * Makes one tuple type for each preference and joins them into a union, so a key only goes with
   * its own values: `haptics` accepts true and false, but not 'large'.
   */
  [Key in keyof Prefs]: readonly [
    key: Key,
    label: string,
    values: readonly (readonly [Prefs[Key], string])[],
  ];
}[keyof Prefs];

// prettier-ignore
const SCHEMES: Group = ['scheme', 'Appearance', [['system', 'Follow device'], ['light', 'Light'], ['dark', 'Dark']]];

// prettier-ignore
const GROUPS: readonly Group[] = [
  ['text', 'Text size', [['normal', 'Standard'], ['large', 'Large'], ['xlarge', 'Extra large']]],
  ['targets', 'Button size', [['normal', 'Standard'], ['large', 'Extra large']]],
  ['contrast', 'Contrast', [['normal', 'Standard'], ['high', 'High']]],
  ['motion', 'Animation', [['soft', 'Rolodex + small touches'], ['bar', 'Rolodex only'], ['off', 'None']]],
  ['haptics', 'Vibration feedback', [[true, 'On'], [false, 'Off']]],
];

/**
 * Used by palette id when a palette has no blurb of its own.
 */
const CLASSIC_BLURBS: Record<string, string> = {
  brass: 'the original: warm dark with amber',
  noir: 'black, white and record-light red',
  forest: 'deep greens with a gold accent',
  ocean: 'navy and teal',
  plum: 'aubergine and rose',
  mono: 'greyscale, no colour at all',
};

/**
 * Quotes the option labels of the Animation group, so the two have to change together.
 */
const NOTE =
  '“Small touches” are short, gentle effects: buttons pressing, cards lifting, new notes popping in, the menu sliding in from the side, the tour spotlight gliding. Nothing else slides across the screen. Choose Rolodex only or None to stop them; everything also stops if your phone is set to reduce motion.';

/**
 * Ties the value's type to the key. Within this module the name hides TypeScript's built-in
 * `Pick`.
 */
type Pick = <Key extends keyof Prefs>(key: Key, value: Prefs[Key]) => void;

/** Renders content that re-renders after each choice. */
const choices = (content: (pick: Pick) => Child): HTMLElement =>
  selfDrawn(h('div', { class: 'prefs' }), draw =>
    content((key, value) => {
      // Store first, then draw: the content reads `currentPrefs()` while it renders, and would
      // otherwise show the previous choice.
      setPref(key, value);
      draw();
    }),
  );

/**
 * In the union, TypeScript no longer knows that this key and this value belong together, hence the
 * cast. They do match, because both come from the same group.
 */
const buttons = ([key, label, values]: Group, pick: Pick): HTMLElement =>
  choiceRow<string | boolean>(label, key, values, currentPrefs()[key], value => pick(key, value as never));

/**
 * One radio in the theme list. The swatches use the palette's colours for the scheme in force, so
 * "Follow device" shows the light or the dark set, whichever applies. The `data-fk` key identifies
 * the row after a redraw has replaced its element.
 */
const themeRow = (palette: Palette, first: boolean, pick: Pick): HTMLElement => {
  const { bg, card, accent, text } = palette[resolvedScheme()];
  const chosen = palette.id === currentPrefs().palette;
  return h(
    'button',
    {
      type: 'button',
      class: 'theme',
      role: 'radio',
      'aria-checked': String(chosen),
      // The list is a single tab stop, and arrow keys move within it.
      tabIndex: chosen || first ? 0 : -1,
      'data-fk': `palette:${palette.id}`,
      onclick: () => pick('palette', palette.id),
    },
    h(
      'span',
      { class: 'swatches', 'aria-hidden': true },
      [bg, card, accent, text].map(colour => h('i', { style: `background:${colour}` })),
    ),
    h(
      'span',
      { class: 'fold-words' },
      h('b', null, palette.name),
      h('span', { class: 'muted small' }, palette.blurb ?? CLASSIC_BLURBS[palette.id]),
    ),
    chosen && h('span', { class: 'theme-tick', 'aria-hidden': true }, '✓'),
  );
};

function themes(pick: Pick): HTMLElement {
  // If the stored palette isn't in the list, no row is chosen and all would get tabIndex -1,
  // leaving the list out of reach by Tab. The first palette then becomes the tab stop. With a
  // known one, such as `noir`, only that row has tabIndex 0.
  const known = PALETTES.some(({ id }) => id === currentPrefs().palette);
  const rows = (group: Palette['group']): HTMLElement[] =>
    PALETTES.filter(palette => palette.group === group).map(palette =>
      themeRow(palette, !known && palette === PALETTES[0], pick),
    );
  return h(
    'div',
    { class: 'themes', role: 'radiogroup', 'aria-label': 'Colour theme' },
    h('h3', null, 'Classic'),
    rows('classic'),
    h('h3', null, 'Camera brands'),
    h('p', { class: 'hint' }, 'colours inspired by the brands; not affiliated'),
    rows('brand'),
  );
}

/** Keeps the theme list open across re-renders of Settings. */
const FOLDS = new Set<string>();

/**
 * The theme list and the other groups are two separate `choices`, so a pick in one redraws only
 * that one. Settings draws this panel without `onTour`, which leaves out the Help row.
 */
export function displayPanel({ onTour }: { onTour?: () => void } = {}): HTMLElement {
  // This element lives in the fold's header, outside the redrawn content. The theme content
  // updates its text on each draw, so the header follows both the scheme and the palette.
  const summary = h('span');
  const theme = choices(pick => {
    summary.textContent = themeSummary();
    return [buttons(SCHEMES, pick), themes(pick)];
  });
  return h(
    'div',
    { class: 'prefs' },
    keepFoldOpen(fold('Colour theme', '🎨', summary, theme), FOLDS, 'themes'),
    choices(pick => GROUPS.map(group => buttons(group, pick))),
    onTour &&
      h(
        'div',
        { class: 'field', role: 'group', 'aria-label': 'Help' },
        h('span', { class: 'field-label', 'aria-hidden': true }, 'Help'),
        h('div', null, button('🧭 Take the tour again', onTour)),
      ),
    h('p', { class: 'hint' }, NOTE),
  );
}

/** @param startTour starts the set-up walkthrough again */
export function openDisplaySettings(startTour: () => void): void {
  // The set outlasts the sheet, so a list left open earlier would otherwise start unfolded here.
  FOLDS.clear();
  // `close` is declared further down, which works because this function runs only on a press,
  // after `sheet` has returned. The delay lets the sheet leave the page before the tour starts.
  const onTour = (): void => {
    close();
    setTimeout(startTour, 150);
  };
  const { close } = sheet('Display & accessibility', displayPanel({ onTour }));
}
