/*
 * Renders small interface parts at fixed pixel widths with the app's real stylesheet, then checks
 * the text they yield and the boxes the browser measured. Most expectations are about layout, such
 * as where a line wraps or whether two boxes overlap, so they need a real browser and the imported
 * CSS. Tests put their content in the body and look it up by class across the whole document. They
 * therefore rely on the body being emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import '../../styles.css';
import { h, type Child } from '../base/element';
import { button, choiceRow } from './components';
import { toolsRow } from './control-rows';
import { facts } from './facts';
import { marksInText } from './marks';
import { toast } from './messages';
import { sheet, sheetFoot } from './sheet';

/**
 * The holder must be in the document before anything is measured, because detached elements have
 * empty boxes. The fixed width makes wrapping predictable.
 */
function show(width: number, ...children: Child[]): HTMLElement {
  const holder = h('div', { style: `width: ${width}px` }, children);
  document.body.append(holder);
  return holder;
}
/**
 * The boxes are snapshots in document order. After a change, call this again instead of reusing
 * earlier results.
 */
const boxesOf = (selector: string): DOMRect[] =>
  [...document.querySelectorAll(selector)].map(element => element.getBoundingClientRect());

// One test fakes `setTimeout`, and leftover toasts or sheets would be found by the next test's
// selectors.
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

// A symbol becomes an icon at the start or end of a label, not between words as in "3 Mar → 5
// Mar". The full-width "＋" counts, while the ordinary "+" of a phone number or "C++" stays text.
test.each([
  ['＋ Scene', ['＋']],
  ['Open the board →', ['→']],
  ['✕', ['✕']],
  ['3 Mar → 5 Mar', []],
  ['+44 7700 900233', []],
  ['C++', []],
])('"%s" keeps its text and has the icons %j', (label, marks) => {
  const holder = show(
    300,
    button(label, () => {}),
  );
  // An icon keeps its character as text, so the label still reads the same.
  expect(holder.textContent).toBe(label);
  expect([...holder.querySelectorAll('.mark')].map(mark => mark.textContent)).toEqual(marks);
});

// The first argument already holds two facts joined by a dot, and these get separate `.fact`
// elements. The false and empty arguments leave no stray dot behind.
test('a line wraps between its facts, not inside them', () => {
  const line = show(190, facts('Monday 28 · 07:30 – 17:00 h', false, '', 'Brand film'));
  expect(line.textContent).toBe('Monday 28 · 07:30 – 17:00 h · Brand film');
  const [day, times] = boxesOf('.fact');
  // The times start below the day, so the line broke between them. Equal heights then show that
  // the times themselves stayed on one line.
  expect(times!.top).toBeGreaterThanOrEqual(day!.bottom);
  expect(times!.height).toBe(day!.height);
});

test('a long text with several arrows keeps its end', () => {
  const directions = 'Leave the M4 at J12 → A4 towards Theale → second left after the pub';
  expect(show(190, facts(directions)).textContent).toBe(directions);
});

test.each([90, 150, 230])(
  'facts %i px wide read as one line of text, and no line of it begins with a dot',
  width => {
    const line = show(
      width,
      facts(
        'Videographer and editor',
        'Tilsley Films',
        'Brings a van, two lights and the long lens',
        'A cam',
      ),
    );
    const text =
      'Videographer and editor · Tilsley Films · Brings a van, two lights and the long lens · A cam';
    // Unlike `textContent`, `innerText` follows the rendering, so facts laid out as separate
    // blocks would add line breaks here.
    expect(line.innerText).toBe(text);
    // What a triple click selects.
    const selection = getSelection()!;
    // The cursor starts inside the second fact. Reaching the whole text from there shows that the
    // browser treats the facts as one paragraph.
    selection.collapse(line.querySelectorAll('.fact')[1]!.firstChild, 3);
    selection.modify('move', 'backward', 'paragraphboundary');
    selection.modify('extend', 'forward', 'paragraphboundary');
    expect(selection.toString()).toBe(text);

    // The range measures the content itself, which could stick out of its holder without changing
    // the holder's own box.
    const range = document.createRange();
    range.selectNodeContents(line);
    expect(range.getBoundingClientRect().right).toBeLessThanOrEqual(line.getBoundingClientRect().right);
    const dots = boxesOf('.fact-dot');
    expect(dots).toHaveLength(3);
    // A dot at the start of a line would share the holder's left edge.
    for (const dot of dots) expect(dot.left).toBeGreaterThan(line.getBoundingClientRect().left);
  },
);

// The arrow in "Settings → About" and the plain "+" in "2 + 2" stay text, so five marks are
// expected.
test('a hint draws the marks that its buttons show, and leaves other characters alone', () => {
  const text = 'Tap ▲ ▼, then ✎ (or ⠿), “＋ Day” or Settings → About, 2 + 2';
  const holder = show(600, marksInText(text));
  expect(holder.textContent).toBe(text);
  expect([...holder.querySelectorAll('.mark')].map(mark => mark.textContent)).toEqual([
    '▲',
    '▼',
    '✎',
    '⠿',
    '＋',
  ]);
});

test.each([
  [360, 1],
  [200, 3],
])('a choice %i px wide has equal buttons on %i line(s)', (width, lines) => {
  const options = ['Rolodex + small touches', 'Rolodex only', 'None'].map(words => [words, words] as const);
  show(
    width,
    choiceRow('Animation', 'motion', options, 'None', () => {}),
  );
  const boxes = boxesOf('.seg > *');
  // Buttons on the same line share a top, so the number of distinct tops is the number of lines.
  // At 200 px each of the three options has its own line, not two and one.
  expect(new Set(boxes.map(box => box.top)).size).toBe(lines);
  // Rounding ignores fractions of a pixel between the buttons.
  expect(new Set(boxes.map(box => Math.round(box.width))).size).toBe(1);
});

test('toasts stack above a sheet’s foot, whichever came first, and go back when it closes', async () => {
  // Keeps the toasts from expiring on a slow machine.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  toast('Before');
  // Measured before the sheet opens, as the position to which the toasts must return.
  const [atRest] = boxesOf('.toast');
  const { close } = sheet('Question', [h('p', null, 'Sure?'), sheetFoot(button('Yes', () => {}, 'primary'))]);
  const clearance = (): number => boxesOf('.sheet-foot')[0]!.top - boxesOf('.toast').at(-1)!.bottom;
  // Resize observers have run by the second frame.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  expect(clearance()).toBeGreaterThan(0);
  // This toast arrives while the sheet is open, whereas the first had to be moved up by it.
  toast('After');
  expect(clearance()).toBeGreaterThan(0);
  toast('A third that is long enough to take several lines. '.repeat(4));
  const [first, second, third] = boxesOf('.toast');
  expect([first!.bottom < second!.top, second!.bottom < third!.top]).toEqual([true, true]);
  close();
  expect(boxesOf('.toast').at(-1)!.bottom).toBe(atRest!.bottom);
});

test('a row of tools fades at its end only while more follow', async () => {
  const tools = ['Print', 'Save PDF', 'Email client', 'Share'].map(label => button(label, () => {}));
  const row = toolsRow('Send', tools);
  show(200, row);
  const fades = (): boolean => getComputedStyle(row).maskImage !== 'none';
  await expect.poll(fades).toBe(true);
  // The browser limits this to the largest possible offset, which is the end of the row. The fade
  // may follow a little later, so both states are polled.
  row.scrollLeft = row.scrollWidth;
  await expect.poll(fades).toBe(false);
});
