/*
 * Runs a whole stage in a real page, drives it with commands and synthetic pointer, wheel and menu
 * events, and checks where the text ends up and which state is reported. show builds a stage into
 * the shared variables, and the helpers read from that stage, so they work only after it. Settings
 * live in the shared P, which is reset before each test, while the stage and its holder are taken
 * away afterwards. Tests that step through time turn on fake timers before they call show.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { h } from '../../core/base/element';
import { buildScript, textToLines } from '../../formats/scripts/script';
import '../../styles.css';
import { find, until } from '../../../test/dom';
import { DEF, P } from '../settings';
import { makeStage, type Stage, type StageListeners, type StageState } from './stage';

let stage: Stage;
let holder: HTMLElement;
let states: StageState[];

const script = (text: string) => buildScript('', textToLines(text));
const idOf = (at: number): string => stage.lines()[at]?.id ?? '';
/**
 * The track is shifted up by a negative offset. Subtracting from 0 instead of negating keeps an
 * unmoved text at 0, because toBe tells -0 from 0.
 */
const position = (): number => 0 - new DOMMatrix(getComputedStyle(find('.pr-track')).transform).f;
const line = (at: number): HTMLElement => find(`[data-id="${idOf(at)}"]`);
/** How far the line's top is below the reading line, in px. */
const offset = (at: number): number =>
  line(at).getBoundingClientRect().top - find('.pr-marker').getBoundingClientRect().top;

/**
 * The holder has to be in the page before load, since a stage without width or height skips its
 * layout.
 */
function show(text: string, listeners: StageListeners = {}, size = [800, 600]): void {
  states = [];
  stage = makeStage({ onState: state => states.push(state), ...listeners });
  holder = h('div', { style: `position: fixed; width: ${size[0]}px; height: ${size[1]}px` }, stage.el);
  document.body.append(holder);
  stage.load({ script: script(text), focus: '' });
  stage.attach();
}
const LINES = Array.from({ length: 40 }, (_, at) => `Line ${at} has a few more words to read.`).join('\n');

beforeEach(() => void Object.assign(P, DEF));
// Real timers come back last, so that destroy cancels a pending glide on the same clock that
// scheduled it.
afterEach(() => {
  stage.destroy();
  holder.remove();
  vi.useRealTimers();
});

/**
 * At the default 140 words a minute, 280 words take 120 seconds, whatever the size or the screen.
 */
const WORDS = Array.from(
  { length: 280 },
  (_, at) => ['the', 'quick', 'prompter', 'reads', 'on'][at % 5],
).join(' ');

test.each([0, 5, 9])('a speed means the same at size %i on every screen', size => {
  P.size = size;
  for (const screen of [
    [390, 844],
    [844, 390],
    [1280, 800],
  ]) {
    show(WORDS, {}, screen);
    expect(stage.state().left, String(screen)).toBeGreaterThanOrEqual(117);
    expect(stage.state().left, String(screen)).toBeLessThanOrEqual(120);
    // Each screen gets a stage of its own. The last one is destroyed again by afterEach, so
    // destroy has to bear a second call.
    stage.destroy();
    holder.remove();
  }
});

test('it counts down at the top, runs at its speed and stops at the end', () => {
  vi.useFakeTimers();
  show(LINES);
  stage.cmd('toggle');
  expect([find('.pr-count').textContent, stage.el.dataset.state]).toEqual(['3', 'count']);
  vi.advanceTimersByTime(2000);
  expect(find('.pr-count').textContent).toBe('1');
  vi.advanceTimersByTime(1050);
  const { left } = stage.state();
  // Pausing and playing between two frames must not start a second loop.
  for (const name of ['pause', 'play', 'pause', 'play'] as const) stage.cmd(name);
  // Ten seconds of running take 10 off the time left, give or take 1 for rounding. A text moved by
  // two loops would lose about 20.
  vi.advanceTimersByTime(10_000);
  expect(stage.state().left).toBeGreaterThanOrEqual(left - 11);
  expect(stage.state().left).toBeLessThanOrEqual(left - 9);
  stage.cmd('end');
  // The end command only moves the text. The next frame notices the end and pauses, so a little
  // time has to pass.
  vi.advanceTimersByTime(50);
  expect(stage.state()).toMatchObject({ playing: false, end: true, left: 0 });
  // Playing from the end first returns to the top, and then runs without a new countdown.
  stage.cmd('toggle');
  expect(stage.state()).toMatchObject({ playing: true, counting: false, line: idOf(0) });
});

test('a tap during the countdown stops it, and a take counts down anywhere', () => {
  vi.useFakeTimers();
  show(LINES);
  stage.cmd('toggle');
  stage.cmd('toggle');
  expect(states.at(-1)).toMatchObject({ counting: false, playing: false });
  stage.cmd('play');
  stage.cmd('go', { from: idOf(9) });
  expect(states.at(-1)).toMatchObject({ counting: true, playing: true, line: idOf(9) });
  vi.advanceTimersByTime(3000);
  expect([stage.state().counting, stage.el.dataset.state]).toEqual([false, 'running']);
  P.count = 0;
  stage.cmd('pause');
  // An unknown line leaves the text where it is, and with a count of 0 the run begins at once.
  stage.cmd('go', { from: 'gone' });
  expect(stage.state()).toMatchObject({ playing: true, counting: false });
});

test('steps go to spoken lines, and pass over hidden ones', () => {
  show('ANA\nOne\n[a shot]\nTwo\nANA\nThree\nTHE END');
  const at = (): string => stage.lines()[stage.current()]?.text ?? '';
  const after = (name: 'step' | 'home' | 'end', argument?: number): string => {
    stage.cmd(name, argument);
    return at();
  };
  expect([after('step', 1), after('step', 1), after('step', 1), after('step', 1), after('step', 1)]).toEqual([
    'One',
    'Two',
    'Three',
    'THE END',
    'THE END',
  ]);
  expect([after('step', -1), after('step', -1)]).toEqual(['Three', 'Two']);
  stage.cmd('aim', { id: idOf(3), frac: 1 });
  // More than 2 px into a line, a step back goes to its start.
  find('.pr-stage').dispatchEvent(new WheelEvent('wheel', { deltaY: 10 }));
  // The entries are evaluated in order, so the offset is measured between the two steps back.
  expect([at(), after('step', -1), Math.round(offset(3)), after('step', -1)]).toEqual([
    'Two',
    'Two',
    0,
    'One',
  ]);
  // Writing to P directly doesn't reach the stage, so refresh has to redraw it.
  P.names = false;
  stage.refresh();
  stage.cmd('goto', idOf(4));
  expect(at()).toBe('Two');
  expect(after('home')).toBe('One');
});

test('the reader’s place is kept', async () => {
  const text = `ANA\n${LINES}\nANA\n[a shot]\n${LINES}`;
  show(text);
  stage.cmd('goto', idOf(30));
  find('.pr-stage').dispatchEvent(new WheelEvent('wheel', { deltaY: 20 }));
  // The place is a share of the line's height, because pixels mean nothing once the text has
  // wrapped anew.
  const through = (): number => -offset(30) / line(30).offsetHeight;
  const before = through();
  const kept = (): void => expect(Math.abs(through() - before)).toBeLessThan(0.03);
  for (const [key, value] of [
    ['size', 9],
    ['spacing', 1.6],
    ['col', 'narrow'],
    ['names', false],
    ['dirs', 'hide'],
    ['mark', 0.5],
  ]) {
    // The first measurement stays the reference throughout, so small shifts from one setting to
    // the next would add up and show.
    stage.cmd('set', { key, value });
    kept();
  }
  const reported = states.length;
  Object.assign(holder.style, { width: '400px', height: '700px' });
  // The resize is noticed later, and a layout ends with a report, so a longer list means that it
  // is done.
  await until(() => states.length > reported);
  kept();
  const changed = script(text);
  const paras = stage.lines().map(({ id }, at) => ({ ...changed.paras[at]!, id }));
  stage.update({ script: { ...changed, paras: paras.slice(5), rev: 'later' }, focus: '' });
  expect(stage.lines()[stage.current()]?.id).toBe(paras[30]!.id);
});

test('voice-follow closes in on the word heard, and never stops by itself', () => {
  vi.useFakeTimers();
  show(LINES);
  stage.cmd('follow', true);
  stage.cmd('play');
  vi.advanceTimersByTime(1000);
  expect(position()).toBe(0);
  stage.cmd('aim', { id: idOf(12), frac: 0 });
  stage.cmd('aim', { id: 'gone', frac: 0 });
  // Each frame covers three times its seconds of the remaining way, about 5% at 60 frames a
  // second, so the text nears the line without passing it.
  vi.advanceTimersByTime(4000);
  expect(Math.abs(offset(12))).toBeLessThan(2);
  stage.cmd('size', 4);
  // A new size moves every line, so the target has to be worked out again from the place that was
  // heard.
  vi.advanceTimersByTime(4000);
  expect(Math.abs(offset(12))).toBeLessThan(2);
  // A line that was chosen by hand stays, until something is heard again.
  const { moves } = stage.state();
  stage.cmd('step', -1);
  vi.advanceTimersByTime(1000);
  expect(Math.abs(offset(11))).toBeLessThan(1);
  expect(stage.state().moves).toBeGreaterThan(moves);
  stage.cmd('end');
  vi.advanceTimersByTime(500);
  expect(stage.state()).toMatchObject({ playing: true, end: true });
});

test('after the last word was heard, it plays from the top again', () => {
  vi.useFakeTimers();
  show(`${LINES}\n[fade out]`);
  stage.cmd('follow', true);
  stage.cmd('play');
  stage.cmd('aim', { id: idOf(39), frac: 1 });
  vi.advanceTimersByTime(4000);
  stage.cmd('pause');
  expect(stage.state()).toMatchObject({ end: true, line: idOf(39) });
  stage.cmd('play');
  vi.advanceTimersByTime(4000);
  expect(stage.state()).toMatchObject({ end: false, line: idOf(0) });
});

test('a speaker’s name doesn’t decide the direction of the line', () => {
  show('MAYA: שלום.\nMAYA: Hello.');
  expect([0, 1].map(at => getComputedStyle(line(at)).direction)).toEqual(['rtl', 'ltr']);
  const [name, text] = [find('bdi'), line(0)].map(element => element.getBoundingClientRect());
  expect(Math.round(text!.right - name!.right)).toBeLessThan(50);
});

test('commands from outside can’t break it', () => {
  show('');
  for (const name of [
    'constructor',
    'toggle',
    'step',
    'goto',
    'home',
    'end',
    'set',
    'go',
    'aim',
    'size',
    'wpm',
  ])
    for (const argument of [undefined, null, {}, 'x', NaN, { key: 'size', value: {} }])
      stage.cmd(name as 'step', argument);
  // Arguments that aren't numbers count as 0, so speed and size stay at their defaults. The name
  // constructor is refused because only the table's own keys are run.
  expect(stage.state()).toMatchObject({ wpm: 140, size: 5, left: 0 });
});

// ---- Input ----

const pointer = (type: string, target: Element, y: number, more: PointerEventInit = {}): boolean =>
  target.dispatchEvent(
    new PointerEvent(`pointer${type}`, {
      bubbles: true,
      isPrimary: true,
      pointerId: 1,
      pointerType: 'touch',
      buttons: 1,
      clientX: 300,
      clientY: y,
      ...more,
    }),
  );
/**
 * Both moves are measured from the press, so the halfway one isn't added twice. They need a
 * pressed button, or the stage drops the press.
 */
const drag = (target: Element, from: number, to: number, more?: PointerEventInit): void => {
  // A synthetic pointer can't be captured.
  (target as HTMLElement).setPointerCapture = () => undefined;
  pointer('down', target, from, more);
  for (const y of [from + (to - from) / 2, to]) pointer('move', target, y, more);
  pointer('up', target, to, more);
};

test('a finger drags the text, and a tap plays', () => {
  P.wheel = false;
  show(LINES);
  const { el } = stage;
  drag(el, 500, 300);
  expect([position(), stage.state().playing]).toEqual([200, false]);
  // With the wheel setting off, a mouse can't move the text, but its drag still doesn't count as a
  // tap.
  drag(el, 300, 200, { pointerType: 'mouse' });
  expect([position(), stage.state().playing]).toEqual([200, false]);
  stage.cmd('set', { key: 'flip', value: true });
  drag(el, 300, 400);
  expect(position()).toBe(300);
  // Three pixels are within the 8 px of slack, so this is a tap.
  drag(el, 300, 303);
  expect(stage.state().playing).toBe(true);
});

test('a held line is offered, and its release is no tap', () => {
  vi.useFakeTimers();
  const held: string[] = [];
  show(LINES, { onHold: id => held.push(id) });
  pointer('down', line(3), 300);
  // The hold fires after 550 ms and clears the press, so the release finds nothing to toggle.
  vi.advanceTimersByTime(600);
  pointer('up', line(3), 300);
  expect([held, stage.state().playing]).toEqual([[idOf(3)], false]);
  const rightClick = (): boolean =>
    line(5).dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientY: 500 }));
  // False means that the browser's own menu was suppressed. So soon after a touch, the event
  // counts as part of the long press and offers no line.
  expect(rightClick()).toBe(false);
  expect(held).toHaveLength(1);
});

test('a wheel glides, and a running stage waits for it', () => {
  vi.useFakeTimers();
  show(LINES);
  const wheel = (deltaY: number): void => void stage.el.dispatchEvent(new WheelEvent('wheel', { deltaY }));
  wheel(10);
  expect(position()).toBe(10);
  wheel(100);
  // A notch of 100 px glides: after 0.1 s about 24% is left, which puts the text near 86.
  vi.advanceTimersByTime(100);
  expect(position()).toBeGreaterThan(60);
  expect(position()).toBeLessThan(109);
  vi.advanceTimersByTime(1000);
  expect(position()).toBeCloseTo(110, 1);
  stage.cmd('play');
  wheel(5);
  // A running stage waits 250 ms after the wheel, so at 200 ms only the wheel's 5 px have been
  // added.
  vi.advanceTimersByTime(200);
  expect(position()).toBeCloseTo(115, 1);
  vi.advanceTimersByTime(500);
  expect(position()).toBeGreaterThan(116);
});

test('the reading line moves over a script that stays still', () => {
  const asked: string[] = [];
  show(LINES, { onLine: what => asked.push(what) });
  const arrow = find('.pr-handle');
  const top = (): number => line(0).getBoundingClientRect().top;
  const before = top();
  drag(arrow, 200, 260);
  // At the top of the script, the first line moves with it.
  expect([top() - before, offset(0)]).toEqual([60, 0]);
  stage.cmd('goto', idOf(9));
  const still = top();
  // Away from the top, the text holds still. The 40 px are about 0.067 of the 600 px height, and
  // within 10 px the mark snaps to 0.5.
  drag(arrow, 260, 300);
  expect([P.mark, Math.round(top() - still)]).toEqual([0.5, 0]);
  // This asks for a whole height more, and the mark stops at its limit.
  drag(arrow, 300, 900);
  expect(P.mark).toBe(0.75);
  P.lineLock = true;
  // Two moves while locked report it once, and the release opens no menu.
  drag(arrow, 400, 300);
  expect([P.mark, asked]).toEqual([0.75, ['locked']]);
  drag(arrow, 400, 402);
  expect(asked).toEqual(['locked', 'menu']);
  expect(JSON.parse(localStorage.getItem('huvo-prompter') ?? '').mark).toBe(0.75);
});
