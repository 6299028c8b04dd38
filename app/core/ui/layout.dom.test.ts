/** Tests the layout of shared components in tight spaces, using the real stylesheet. */
import { afterEach, expect, test } from 'vitest';
import { h } from '../base/element';
import { choiceRow } from './components';
import { sheet } from './sheet';
import '../../styles.css';

afterEach(() => document.body.replaceChildren());

test('a textarea keeps its rows in a sheet that has to scroll', () => {
  const box = h('textarea', { rows: 4 });
  const filler = h('div');
  const { close } = sheet('Link', [box, filler]);
  const height = box.offsetHeight;
  filler.style.height = '200vh';
  expect(box.offsetHeight).toBe(height);
  close();
});

test.each([
  ['Whole list', 'A kit', 'Pick items'],
  ['Standard', 'Large', 'Extra large'],
  ['Contact card', 'Phone contacts', 'Website'],
])('a switch with "%s" stacks as a whole before a word breaks', (...labels) => {
  const options = labels.map(label => [label, label] as const);
  const field = choiceRow('Which', 'which', options, labels[0], () => {});
  document.body.append(field);
  const segments = [...field.querySelectorAll('button')];
  // Without this, a word that doesn't fit would break rather than overflow.
  for (const segment of segments) segment.style.overflowWrap = 'normal';

  const rowCounts = new Set<number>();
  for (let width = 150; width <= 400; width += 2) {
    field.style.width = `${width}px`;
    rowCounts.add(new Set(segments.map(segment => segment.offsetTop)).size);
    for (const segment of segments) {
      const text = new Range();
      text.selectNodeContents(segment);
      const room = segment.clientWidth - 2 * parseFloat(getComputedStyle(segment).paddingLeft);
      expect(text.getBoundingClientRect().width, `at ${width} px`).toBeLessThanOrEqual(room + 1);
    }
  }
  expect([...rowCounts]).toEqual([3, 1]);
});
