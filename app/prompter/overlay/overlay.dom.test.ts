/*
 * Drives the real prompter in a browser page and checks what the user would see and what ends up
 * in the log. Each test starts with one stored log, default settings and a focused opener button;
 * it then opens the prompter or appends the pane, sends keys, clicks or pointer events, and
 * compares the page with the store. Settings, remembered lines and the database are shared by the
 * modules, so the setup resets them before each test. The clock is moved by hand where double
 * presses, countdowns or hiding depend on time.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { button, doubleClick, find, press, pressNow, texts, until } from '../../../test/dom';
import { h } from '../../core/base/element';
import { changeLog } from '../../core/store/change-log';
import { byId, replace, subscribe } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { blank, type LogNote, type TimecodeLog } from '../../core/store/model';
import { sheet } from '../../core/ui/sheet';
import { buildScript, textToLines } from '../../formats/scripts/script';
import '../../styles.css';
import { unlink } from '../../tcnotes/link/connection';
import { setLine } from '../../tcnotes/script/changes';
import { lastLine } from '../log';
import { prompterPane } from '../pane';
import { DEF, P } from '../settings';
import { openedPrompter, openPrompter, prompterOpen } from './overlay';

const TEXT = `INTRO
${Array.from({ length: 12 }, (_, at) => `Line ${at} has a few more words to read aloud.`).join('\n')}`;
const script = (text = TEXT) => buildScript('The film', textToLines(text));
const SYNC = { frames: 90_000, ms: Date.now(), how: 'typed' };

let app: HTMLElement;
/**
 * Replaces the whole database with a single log. Fields in more win over the defaults, so store({
 * script: null }) gives a log without a script.
 */
function store(more: Partial<TimecodeLog> = {}): void {
  const log = { id: 'log', title: 'Day 1', rate: '25', notes: [], scriptAt: 1, script: script(), ...more };
  replace({ ...blank(), logs: [log] });
}
/**
 * Reads the log afresh at each call, so that an expectation sees the latest change and not an
 * earlier copy.
 */
const stored = (): TimecodeLog => byId('logs', 'log')!;
const takes = (): LogNote[] => stored().notes.filter(({ kind }) => kind === 'roll');
const lineId = (at: number): string => stored().script?.paras[at]?.id ?? '';
const root = (): HTMLElement => find('.prompter');
const hint = (): string => find('.pr-hint').textContent;
/**
 * Sends the key to whatever has the focus, as a keyboard would. Returns false if a handler
 * prevented the browser's own action, and true if the key was left to the browser.
 */
const key = (name: string, more: KeyboardEventInit = {}): boolean =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }),
  );
/** Presses R a little later, so that it isn't a double press. */
function pressRoll(): void {
  // Without fake timers this mocks only the date, which then stands still until the next call. A
  // plain key('r') straight after it therefore comes at the same moment and counts as a double
  // press.
  vi.setSystemTime(Date.now() + 450);
  key('r');
}
const lineNow = (): string => find('.pr-line.now').textContent;

beforeEach(() => {
  localStorage.removeItem('huvo-prompter');
  // A count of 0 leaves out the countdown, so Play and Roll run at once. The countdown tests set
  // P.count themselves.
  Object.assign(P, DEF, { count: 0 });
  lastLine.clear();
  app = h('div', { id: 'app' }, h('button', { id: 'opener' }, 'Open'));
  document.body.append(app);
  find('#opener').focus();
  store();
});
// Closing comes first, because it ends an open take, drops the subscriptions and gives the focus
// back while the opener is still in the page.
afterEach(() => {
  openedPrompter()?.close();
  app.remove();
  vi.useRealTimers();
});

test('it opens once, over an inert page, and gives the focus back', () => {
  // Neither an unknown log nor one without a script may open anything.
  openPrompter('none');
  store({ script: null });
  openPrompter('log');
  expect(prompterOpen()).toBe(false);
  store();
  openPrompter('log');
  // The second call is ignored along with its starting line, so the prompter stays on INTRO.
  openPrompter('log', { from: lineId(4) });
  expect([app.inert, document.activeElement, lineNow()]).toEqual([true, root(), 'INTRO']);
  expect(find('.pr-panel').inert).toBe(false);
  key('PageDown');
  key('PageDown');
  openedPrompter()?.close();
  expect([app.inert, document.activeElement?.id]).toEqual([false, 'opener']);
  openPrompter('log', { controls: false });
  expect([lineNow(), find('.pr-panel').inert]).toEqual(['Line 1 has a few more words to read aloud.', true]);
  expect(hint()).toContain('Tap the text or ▶ to start');
});

test('a damaged script leaves no black screen behind', () => {
  // One paragraph is enough to pass the check for lines, but it has no text, so loading fails
  // after the prompter has been put on the page. openPrompter then has to take it away again and
  // still pass the error on.
  store({ script: { paras: [{ id: 'a' }] } as never });
  expect(() => openPrompter('log')).toThrow();
  expect([prompterOpen(), document.querySelector('.prompter'), app.inert]).toEqual([false, null, false]);
});

test('keys drive it, unless something covers it', async () => {
  openPrompter('log');
  // The first Escape only puts the controls away; the one at the end of this test, with the
  // controls in, closes the prompter.
  key('Escape');
  expect([prompterOpen(), find('.pr-panel').inert]).toEqual([true, true]);
  key(' ');
  expect(root().dataset.state).toBe('running');
  // Together these keys leave it paused at 145 words a minute, 5 above the default of 140.
  for (const name of ['b', 'ArrowRight', 'ArrowDown', 'ArrowLeft', '+', 'F8']) key(name);
  expect([root().dataset.state, P.wpm, P.size]).toEqual(['paused', 145, 6]);
  // F5 is held back from the browser, while Ctrl+R is left to it and doesn't roll a take.
  expect([key('F5'), key('r', { ctrlKey: true })]).toEqual([false, true]);
  const { close } = sheet('Above', h('p', null, 'Words'));
  key('k');
  close();
  expect(root().dataset.state).toBe('paused');
  // Shift+Tab goes to the last control, where Space presses it.
  root().focus();
  // Backwards from the prompter itself, Tab wraps to the last control; forwards from there it goes
  // to the arrow of the reading line. The focus doesn't leave the prompter either way.
  await userEvent.tab({ shift: true });
  expect(document.activeElement?.ariaLabel).toBe('Bigger text');
  await userEvent.keyboard(' ');
  expect([P.size, root().dataset.state]).toEqual([7, 'paused']);
  await userEvent.tab();
  expect(document.activeElement?.className).toBe('pr-handle');
  // After a click, Space plays again.
  await userEvent.click(find('.pr-speed button'));
  // The focus comes back a little after the click, so the test waits for it. Without that, Space
  // would press the speed button again.
  await until(() => document.activeElement === root());
  await userEvent.keyboard(' ');
  expect(root().dataset.state).toBe('running');
  key('Escape');
  expect(prompterOpen()).toBe(false);
});

test('letters typed into Find a line stay there', async () => {
  openPrompter('log');
  await press('Script');
  find('[data-twirl="find"] summary').click();
  const box = find<HTMLInputElement>('.pr-panel input');
  // The text holds a b and spaces, which are keys of the prompter elsewhere. They have to reach
  // the box and leave the script paused.
  await userEvent.type(box, 'b line 7');
  expect([box.value, root().dataset.state]).toEqual(['b line 7', 'paused']);
  await userEvent.fill(box, 'line 7');
  await userEvent.click(find('.pr-found button'));
  expect([lineNow(), lastLine.get('log')]).toEqual([expect.stringMatching(/^Line 7/), lineId(8)]);
  // Even from inside the box, Escape puts the controls away first and doesn't close the prompter.
  box.focus();
  key('Escape');
  expect([prompterOpen(), find('.pr-panel').inert]).toEqual([true, true]);
});

test('takes are rolled, cut and rated', () => {
  store({ sync: SYNC });
  openPrompter('log');
  pressRoll();
  // The key is held down.
  key('r', { repeat: true });
  expect([takes().map(({ text }) => text), find('.pr-roll').textContent]).toEqual([['▶ Take 1'], '■ Cut']);
  expect([root().dataset.state, lineNow()]).toEqual(['running', expect.stringMatching(/^Line 0/)]);
  key('f');
  expect(stored().notes.at(-1)).toMatchObject({ text: '⚑ Take 1', para: lineId(1) });
  expect(hint()).toBe('Marked: “Line 0 has a few more words to read aloud.”');
  // While the take is still rolling, g rates nothing: after the cut its rate is still undefined.
  // The second g, once the rating bar is out, counts.
  key('g');
  pressRoll();
  expect([takes()[0]?.dur, takes()[0]?.rate, root().dataset.state]).toEqual(['0:00', undefined, 'paused']);
  expect(find('.pr-rate').textContent).toContain('Take 1 · 0:00');
  key('g');
  expect([takes()[0]?.rate, find('.pr-rate').hidden]).toEqual(['good', true]);
  // A take that starts below the top of the script is logged as a pickup, with the line's id and
  // its words.
  openedPrompter()?.cmd('goto', lineId(5));
  pressRoll();
  expect(takes()[1]).toMatchObject({
    text: '▶ Take 2 (pickup)',
    para: lineId(5),
    quote: stored().script?.paras[5]?.text,
  });
  pressRoll();
  // Later dismisses the rating bar, so the n that follows has no take to rate.
  pressNow('Later');
  key('n');
  expect(takes()[1]?.rate).toBeUndefined();
  // After a whole read-through, the next take starts at the top, as Play does.
  key('End');
  pressRoll();
  expect([takes()[2]?.text, lineNow()]).toEqual(['▶ Take 3', expect.stringMatching(/^Line 0/)]);
  pressRoll();
  // A take that is timed by the wall clock ends with the prompter.
  pressRoll();
  openedPrompter()?.close();
  expect([takes()[3]?.dur, stored().open]).toEqual(['0:00', undefined]);
});

// Each pair is a real press and a second one at the same moment. The counts are takes and finished
// takes: the first pair starts one take without cutting it, and the second cuts it without
// starting another.
test('Roll or Cut that is pressed twice by mistake counts once', () => {
  openPrompter('log');
  const pressTwice = (): number[] => {
    pressRoll();
    key('r');
    return [takes().length, takes().filter(({ dur }) => dur).length];
  };
  expect([pressTwice(), pressTwice()]).toEqual([
    [1, 0],
    [1, 1],
  ]);
});

test('a camera’s take outlives the prompter', () => {
  // In record mode the roll shows in the log's sync, and closing the prompter leaves it rolling.
  // The take therefore gets no duration, unlike the wall-clock take in the test above.
  store({ mode: 'record', sync: { ...SYNC, rolling: false } });
  openPrompter('log');
  key('r');
  openedPrompter()?.close();
  expect([stored().sync?.rolling, takes()[0]?.dur]).toEqual([true, undefined]);
});

test('buttons and pointer step away while it runs, and a nudge doesn’t bring them back', () => {
  vi.useFakeTimers();
  P.count = 3;
  openPrompter('log', { controls: false });
  const classes = (): string[] => ['away', 'no-pointer'].filter(name => root().classList.contains(name));
  const move = (clientX: number): boolean =>
    root().dispatchEvent(new PointerEvent('pointermove', { pointerType: 'mouse', clientX, bubbles: true }));
  // With a count of 3 the pointer goes at once, but the buttons stay through the countdown: they
  // are still there after 2900 ms and gone by 5100 ms, 2100 ms after the count ended.
  key(' ');
  expect(classes()).toEqual(['no-pointer']);
  vi.advanceTimersByTime(2900);
  expect(classes()).toEqual(['no-pointer']);
  vi.advanceTimersByTime(2200);
  expect(classes()).toEqual(['away', 'no-pointer']);
  // A shift of 8 pixels, from 100 to 108, is taken for a nudge. Going on to 130 is a real move and
  // brings both back.
  move(100);
  move(108);
  expect(classes()).toEqual(['away', 'no-pointer']);
  // The speed corner leaves them away too.
  find('.pr-corner button').click();
  expect([P.wpm, classes()]).toEqual([135, ['away', 'no-pointer']]);
  move(130);
  expect(classes()).toEqual([]);
  vi.advanceTimersByTime(2100);
  expect(classes()).toEqual(['away', 'no-pointer']);
  // Rolling while it runs counts down, and the buttons still go.
  key('r');
  vi.advanceTimersByTime(5500);
  expect(classes()).toEqual(['away', 'no-pointer']);
  key(' ');
  expect(classes()).toEqual([]);
});

test('buttons and pointer stay once a countdown is stopped', () => {
  vi.useFakeTimers();
  P.count = 3;
  openPrompter('log', { controls: false });
  key(' ');
  // The countdown is stopped after one second. The three seconds that follow would let any timer
  // that was left over start the script or hide the buttons.
  vi.advanceTimersByTime(1000);
  key(' ');
  vi.advanceTimersByTime(3000);
  expect([root().dataset.state, root().className]).toEqual([
    'paused',
    expect.not.stringMatching(/away|no-pointer/),
  ]);
});

test('however the script is mirrored, the speed buttons stay free while it runs', () => {
  openPrompter('log', { controls: false });
  key('r');
  // Sets the class by hand, so that the layout of the hidden state can be measured without waiting
  // for the timer.
  root().classList.add('away');
  for (const mirror of [false, true])
    for (const flip of [false, true]) {
      openedPrompter()?.cmd('set', { key: 'mirror', value: mirror });
      openedPrompter()?.cmd('set', { key: 'flip', value: flip });
      const { right } = find('.pr-corner').getBoundingClientRect();
      for (const words of ['.pr-left', '.pr-rec'])
        expect(find(words).getBoundingClientRect().left, `${words} ${mirror} ${flip}`).toBeGreaterThan(right);
    }
});

test('it follows the stored script', () => {
  openPrompter('log');
  openedPrompter()?.cmd('goto', lineId(6));
  // An edit keeps the script's import time, so the prompter stays on its line and shows the new
  // words. The change below has another import time, so it goes to the top and says that a script
  // was loaded.
  setLine('log', lineId(6), 'These words were changed on set.');
  expect(lineNow()).toBe('These words were changed on set.');
  changeLog('log', log => void (log.script = { ...script('Another\nscript'), imported: 'later' } as never));
  expect([lineNow(), hint()]).toEqual(['Another', 'Script loaded: The film']);
  // Without its log the prompter closes by itself and frees the page below.
  remove('logs', 'log');
  expect([prompterOpen(), app.inert]).toEqual([false, false]);
});

test('without the linked device that listened, it carries on at its speed', () => {
  openPrompter('log');
  openedPrompter()?.cmd('follow', true);
  expect(find('.pr-speed > span').textContent).toBe('🎙 voice');
  // Losing the link makes the prompter fall back on this device's own voice-follow, which is off
  // here, so the label shows the speed again.
  unlink();
  expect(find('.pr-speed > span').textContent).toBe('140 wpm');
});

test('a hidden page pauses it', () => {
  openPrompter('log');
  key(' ');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  hidden.mockRestore();
  // Coming back to the page must not start the script again.
  document.dispatchEvent(new Event('visibilitychange'));
  expect(root().dataset.state).toBe('paused');
});

test('the Prompter view sums up the script and lists the takes', () => {
  const note = (take: number): LogNote => ({
    id: `t${take}`,
    kind: 'roll',
    take,
    at: '2026-01-01',
    dur: '0:10',
  });
  // All 45 takes have the same time, so only their numbers can order them. The list shows 40 of
  // them, with take 45 first.
  store({ notes: Array.from({ length: 45 }, (_, at) => note(at + 1)), sync: null });
  app.append(prompterPane(stored()));
  expect(find('.pr-launch').textContent).toMatch(
    /13 lines · 120 words to read · about 0:51 at 140 words a minute/,
  );
  expect(texts('.pr-takes b')).toHaveLength(40);
  expect(find('.pr-takes li').textContent).toMatch(/^unsynced Take 45 · 0:10/);
  // A pane doesn't update itself, and its buttons keep the rating they were drawn with. It is
  // drawn anew before each click, so that the second click sees “good” and clears it.
  const rateNewest = (): void => {
    find('.pr-pane').replaceWith(prompterPane(stored()));
    find('.pr-takes button').click();
  };
  rateNewest();
  expect(takes().at(-1)?.rate).toBe('good');
  rateNewest();
  expect(takes().at(-1)?.rate).toBeUndefined();
});

test('a double click on a rating counts once', async () => {
  store({ take: 1, notes: [{ id: 't', kind: 'roll', take: 1, dur: '0:10' }] });
  app.append(prompterPane(stored()));
  // Redraws the pane at each change of the store, as the app's page does. The second click then
  // lands on a new button that already shows “good” and would clear it if double taps weren't held
  // off.
  onTestFinished(subscribe(() => find('.pr-pane').replaceWith(prompterPane(stored()))));
  await doubleClick(button(/^★ Good/));
  expect(takes()[0]?.rate).toBe('good');

  openPrompter('log', { controls: false });
  pressRoll();
  pressRoll();
  await doubleClick(button('★ Good'));
  // A click on the script would start it.
  expect([takes()[1]?.rate, root().dataset.state]).toEqual(['good', 'paused']);
});

test('a note that arrives while the reading line is dragged doesn’t move it back', () => {
  openPrompter('log');
  const arrow = find('.pr-handle');
  // The browser knows no active pointer for a made-up event, so the real method would throw.
  arrow.setPointerCapture = () => undefined;
  const pointer = (type: string, clientY: number): boolean =>
    arrow.dispatchEvent(new PointerEvent(`pointer${type}`, { isPrimary: true, pointerId: 1, clientY }));
  pointer('down', 300);
  pointer('move', 400);
  const { mark } = P;
  // The page below renders its Prompter view again.
  prompterPane(stored());
  pointer('up', 400);
  expect(mark).not.toBe(DEF.mark);
  expect(JSON.parse(localStorage.getItem('huvo-prompter') ?? '{}')).toMatchObject({ mark });
});
