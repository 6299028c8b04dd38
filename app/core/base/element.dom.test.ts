/*
 * Checks in a DOM how `h` turns attributes, handlers and nested children into elements, and how
 * `setTextIfChanged` replaces content. Most cases compare serialised HTML, so they also fix the
 * order of attributes and the escaping of text.
 */
import { expect, test, vi } from 'vitest';
import { h, nodes, setTextIfChanged, type Attributes, type Child } from './element';

const html = (attributes: Attributes): string => h('button', attributes).outerHTML;

// Each row holds a title, the attributes, and the text expected inside the button tag.
test.each<[string, Attributes<'button'> & { itemscope?: true }, string]>([
  ['absent, none and false are skipped', { title: undefined, id: null, 'aria-pressed': false }, ''],
  [
    '0 and the empty text are not',
    { tabIndex: 0, 'data-at': 0, title: '' },
    'tabindex="0" data-at="0" title=""',
  ],
  [
    'true is a word in aria and data',
    { 'aria-pressed': true, 'data-on': true },
    'aria-pressed="true" data-on="true"',
  ],
  ['true is empty in any other attribute', { itemscope: true }, 'itemscope=""'],
  ['a property is set as it is', { disabled: true, className: 'a' }, 'disabled="" class="a"'],
  [
    'style and class are texts',
    { class: 'btn small', style: 'top: 1px' },
    'class="btn small" style="top: 1px"',
  ],
])('attributes: %s', (_, attributes, written) => {
  // The space is added only if something is written, so skipped attributes must leave a bare
  // `<button>`.
  expect(html(attributes)).toBe(`<button${written && ` ${written}`}></button>`);
});

// The last case starts with the text "0:01" followed by an element, and that element must go too.
test.each<[string, Child]>([
  ['another text', '0:01'],
  ['no text', ''],
  ['an element beside its text', ['0:01', h('b', null, 's')]],
])('a new text takes the place of %s', (_, before) => {
  const clock = h('p', null, before);
  setTextIfChanged(clock, '0:02');
  expect(clock.innerHTML).toBe('0:02');
});

test('a value is the current one, and a handler receives its event', () => {
  const oninput = vi.fn();
  const box = h('input', { type: 'checkbox', value: 'a', checked: true, oninput });
  // Reads the live properties, since the HTML would show only the initial state of an input.
  expect([box.value, box.checked]).toEqual(['a', true]);
  box.dispatchEvent(new Event('input'));
  expect(oninput).toHaveBeenCalledOnce();
});

test('children are flattened, and text stays text', () => {
  // The 0 must survive while null, false and undefined vanish, so a plain truthiness test on
  // children would fail here.
  const list: Child[] = ['a', [0, [null, [h('b', null, '<i>')], false]], undefined, ''];
  expect(h('p', null, list).innerHTML).toBe('a0<b>&lt;i&gt;</b>');
  // An empty string still creates a text node, which the caller can fill later.
  expect(h('span', null, '').firstChild).toBeInstanceOf(Text);
  // Three nodes are expected, so the trailing empty string in the list adds none.
  expect(nodes(list).map(node => node.textContent)).toEqual(['a', '0', '<i>']);
});
