/** Small shared components. */
import { h, type Attributes, type Child } from '../base/element';
import { equalSegments, sidewaysRow } from './control-rows';
import { withMarks } from './marks';

/**
 * @param look extra classes. The three looks are "primary" (filled, at most one on a page), none (outlined) and "ghost"
 * (bare). Each can be combined with "danger" and "small".
 */
export const button = (
  words: Child,
  onclick: () => unknown,
  look = '',
  more: Attributes<'button'> = {},
): HTMLButtonElement =>
  h(
    'button',
    { type: 'button', class: look ? `btn ${look}` : 'btn', onclick: () => void onclick(), ...more },
    withMarks(words),
  );

/**
 * Returns the accessible name of a control that repeats on its page: "Call, Priya Sandhar". It starts with the visible
 * words, so that voice control finds it.
 */
export const nameFor = (words: string, subject: string | undefined): string =>
  subject ? `${words}, ${subject}` : words;

/** The button that goes back up a level. */
export const backBtn = (label: string, onclick: () => void): HTMLButtonElement =>
  button([h('span', { class: 'back-arrow' }, withMarks('‹')), ` ${label}`], onclick, 'ghost small back-btn');

/** A bare button that shows only an icon. Screen readers get the label. */
export const iconButton = (
  mark: string,
  label: string,
  onclick: () => void,
  more: Attributes<'button'> = {},
): HTMLButtonElement => button(mark, onclick, 'ghost icon', { 'aria-label': label, ...more });

/** The stylesheet names its state colours after the booking stages that have them. */
const TONES = {
  neutral: 'st-archived',
  /** Waiting for someone, or due soon. Drawn as a dashed outline. */
  pending: 'st-enquiry',
  ok: 'st-confirmed',
  info: 'st-shot',
  danger: 'st-cancelled',
  edit: 'st-edit',
};
export type Tone = keyof typeof TONES;

/** A short label for a state. */
export const pill = (words: string, tone: Tone = 'neutral'): HTMLElement =>
  h('span', { class: `pill ${TONES[tone]}` }, words);

/** Figures as tiles, for a screen whose content they are. Above a list, use `summaryFigures` instead. */
export const stats = (...figures: [figure: string | number, name: string, more?: string][]): HTMLElement =>
  h(
    'div',
    { class: 'stats' },
    figures.map(([figure, name, more]) =>
      h(
        'div',
        { class: 'tile' },
        h('b', null, figure),
        ' ',
        h('span', null, name),
        more && h('small', null, more),
      ),
    ),
  );

/** Renders a list of names and values. Rows without a value are skipped, and null is returned if none remain. */
export function kv(...rows: [name: string, value: Child][]): HTMLElement | null {
  const set = rows.filter(([, value]) => value != null && value !== false && value !== '');
  return set.length
    ? h(
        'dl',
        { class: 'kv' },
        set.map(([name, value]) => h('div', null, h('dt', null, name), h('dd', null, value))),
      )
    : null;
}

/** Renders an empty list's message, with an optional button for adding to it. */
export const empty = (message: string, action?: Child): HTMLElement =>
  h('div', { class: 'empty' }, h('p', null, message), action);

/** Renders an input under its label, outside a form. */
export const labelled = (label: string, box: HTMLElement, hint?: string): HTMLElement =>
  h(
    'div',
    { class: 'field' },
    h('label', { class: 'field' }, h('span', { class: 'field-label' }, label), box),
    hint && h('p', { class: 'hint' }, hint),
  );

type Options<T> = readonly (readonly [value: T, words: string])[];

/**
 * Renders one button per option. Each has the focus key "name:value", so that it keeps the focus across a re-render.
 * @param state the ARIA attribute that marks the chosen option
 */
const optionButtons = <T extends string | number | boolean>(
  name: string,
  options: Options<T>,
  chosen: T,
  onPick: (value: T) => void,
  state = 'aria-pressed',
  attributes: Attributes<'button'> = {},
): HTMLElement[] =>
  options.map(([value, words]) =>
    h(
      'button',
      {
        type: 'button',
        [state]: String(value === chosen),
        'data-fk': `${name}:${value}`,
        onclick: () => onPick(value),
        ...attributes,
      },
      words,
    ),
  );

/** A labelled row of buttons of which one is chosen. */
export const choiceRow = <T extends string | number | boolean>(
  label: string,
  name: string,
  options: Options<T>,
  chosen: T,
  onPick: (value: T) => void,
): HTMLElement =>
  h(
    'div',
    { class: 'field', role: 'group', 'aria-label': label },
    h('span', { class: 'field-label', 'aria-hidden': true }, label),
    equalSegments(h('div', { class: 'seg' }, optionButtons(name, options, chosen, onPick))),
  );

/** Renders a tab list for the views of a page. */
export const tabs = <T extends string>(
  label: string,
  options: Options<T>,
  shown: T,
  onPick: (value: T) => void,
): HTMLElement =>
  h(
    'div',
    { class: 'seg', role: 'tablist', 'aria-label': label },
    optionButtons(label, options, shown, onPick, 'aria-selected', { role: 'tab' }),
  );

/** A row of filter chips, one of them chosen. */
export const chipRow = (
  label: string,
  options: Options<string>,
  chosen: string,
  onPick: (value: string) => void,
): HTMLElement =>
  sidewaysRow(
    'chips',
    label,
    optionButtons(label, options, chosen, onPick, 'aria-pressed', { class: 'chip' }),
  );

/** Renders a collapsible section with a title and a summary line. */
export const fold = (title: string, icon: string, summary: Child, ...body: Child[]): HTMLDetailsElement =>
  h(
    'details',
    { class: 'fold' },
    h(
      'summary',
      null,
      h('span', { 'aria-hidden': true }, icon),
      h('span', { class: 'fold-words' }, h('b', null, title), h('span', { class: 'muted small' }, summary)),
    ),
    h('div', { class: 'fold-body' }, body),
  );

/** Keeps a fold open or closed across re-renders. `open` holds the keys of the open folds. */
export function keepFoldOpen(
  element: HTMLDetailsElement,
  open: Set<string>,
  key: string,
): HTMLDetailsElement {
  element.open = open.has(key);
  // The `toggle` event is too late: clicking the fold can blur an input, whose save re-renders the page first.
  new MutationObserver(() => {
    if (element.open) open.add(key);
    else open.delete(key);
  }).observe(element, { attributeFilter: ['open'] });
  return element;
}
