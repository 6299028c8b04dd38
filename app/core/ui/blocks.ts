/** Small ready-made blocks. */
import { h, type Attributes, type Child } from '../base/element';
import type { Status } from '../store/model';

/**
 * Words to press.
 * @param look more classes: "primary", "ghost small"
 */
export const button = (
  words: Child,
  onclick: () => unknown,
  look = '',
  more: Attributes = {},
): HTMLButtonElement =>
  h(
    'button',
    { type: 'button', class: look ? `btn ${look}` : 'btn', onclick: () => void onclick(), ...more },
    words,
  );

/** The button that goes back up a level. */
export const backBtn = (label: string, onclick: () => void): HTMLButtonElement =>
  button([h('span', { class: 'back-arrow' }, '‹'), ` ${label}`], onclick, 'ghost small back-btn');

/** A mark to press, which has its name only for screen readers. */
export const iconButton = (
  mark: string,
  label: string,
  onclick: () => void,
  more: Attributes = {},
): HTMLButtonElement =>
  h(
    'button',
    { type: 'button', class: 'btn ghost icon', 'aria-label': label, onclick: () => onclick(), ...more },
    mark,
  );

/** A word for a state. It has the colour of the booking status that is as urgent. */
export const pill = (words: string, as: Status): HTMLElement =>
  h('span', { class: `pill st-${as.toLowerCase().replace(' ', '-')}` }, words);

/** A few figures at a glance, each over its name, and what else there is to say of it. */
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

/** Names with their values. A row without a value is left out, and so is a list without rows. */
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

/** What an empty list says, with the way to add to it. */
export const empty = (message: string, action?: Child): HTMLElement =>
  h('div', { class: 'empty' }, h('p', null, message), action);

/** A box outside a form, under its label. */
export const labelled = (label: string, box: HTMLElement, hint?: string): HTMLElement =>
  h(
    'div',
    { class: 'field' },
    h('label', { class: 'field' }, h('span', { class: 'field-label' }, label), box),
    hint && h('p', { class: 'hint' }, hint),
  );

type Options<T> = readonly (readonly [value: T, words: string])[];

/**
 * One button for each option. Each carries the focus key "name:value", so that the choice keeps the focus when it is
 * drawn again.
 * @param state the attribute that tells which one is chosen
 */
const optionButtons = <T extends string | number | boolean>(
  name: string,
  options: Options<T>,
  chosen: T,
  onPick: (value: T) => void,
  state = 'aria-pressed',
  attributes: Attributes = {},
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
export const choice = <T extends string | number | boolean>(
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
    h('div', { class: 'seg' }, optionButtons(name, options, chosen, onPick)),
  );

/** The views of a page, of which one is shown under them. */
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

/** What a row of chips leaves free at its end, in pixels. */
const EDGE = 16;
/** How far rows of chips were moved sideways, by their labels. */
const MOVED = new Map<string, number>();

/**
 * A row of chips of which one is chosen, such as what a list is narrowed to. On a phone it moves sideways, and stays where
 * it was moved to when it is drawn again.
 */
export function chipRow(
  label: string,
  options: Options<string>,
  chosen: string,
  onPick: (value: string) => void,
): HTMLElement {
  const row: HTMLElement = h(
    'div',
    {
      class: 'chips',
      role: 'group',
      'aria-label': label,
      onscroll: () => MOVED.set(label, row.scrollLeft),
      // A browser leaves a chip that the keyboard comes to half out of sight.
      onfocusin: ({ target }) => {
        const chip = target as HTMLElement;
        if (chip.matches(':focus-visible')) chip.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      },
    },
    optionButtons(label, options, chosen, onPick, 'aria-pressed', { class: 'chip' }),
  );
  // Once it has its place on the page. At first, only as far as the chosen one needs to be in sight.
  queueMicrotask(() => {
    const its = row.querySelector<HTMLElement>('[aria-pressed="true"]:not(:first-child)');
    row.scrollLeft =
      MOVED.get(label) ??
      (its ? its.offsetLeft + its.offsetWidth - row.offsetLeft - row.clientWidth + EDGE : 0);
  });
  return row;
}

/** A heading that opens, with a line under it that sums up what is inside. */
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

/** Lets a fold stay as the person left it when it is drawn again. `open` holds the keys of those that are open. */
export function keptOpen(element: HTMLDetailsElement, open: Set<string>, key: string): HTMLDetailsElement {
  element.open = open.has(key);
  // Its own event comes only after the redraw that a press on it can set off, by leaving a box that saves.
  new MutationObserver(() => {
    if (element.open) open.add(key);
    else open.delete(key);
  }).observe(element, { attributeFilter: ['open'] });
  return element;
}
