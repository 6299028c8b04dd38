import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { find, press, pressNow, texts } from '../../../test/dom';
import { h } from '../../core/base/element';
import { byId, replace } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { blank, type LogNote, type TimecodeLog } from '../../core/store/model';
import { locking, uncovered } from '../../core/ui/cover';
import { sheet } from '../../core/ui/sheet';
import { buildScript, textToLines } from '../../formats/scripts/script';
import '../../styles.css';
import { setLine } from '../../tcnotes/script/changes';
import { openedPrompter } from '../overlay/overlay';
import { lastLine } from '../log';
import { DEF, P } from '../settings';
import { agreeVoice } from '../voice/voice';
import type { FarScreen, FarScreenState } from './far-screen';
import { REMOTE, openRemote } from './remote';
import { fromLink } from './screens';

const TEXT = Array.from({ length: 12 }, (_, at) => `Line ${at} has a few more words to read.`).join('\n');
const script = buildScript('The film', textToLines(TEXT));
const lineId = (at: number): string => script.paras[at]?.id ?? '';

const store = (more: Partial<TimecodeLog> = {}): void => {
  const log = { id: 'log', title: 'Day 1', rate: '25', notes: [], scriptAt: 1, script, ...more };
  replace({ ...blank(), logs: [structuredClone(log)] });
};
const notes = (): readonly LogNote[] => byId('logs', 'log')?.notes ?? [];

const sent: unknown[][] = [];
const screen = (): FarScreen => ({
  kind: 'link',
  name: 'the tablet',
  send: (...command) => sent.push(command),
  closeScreen: () => sent.push(['closed']),
});
const state = (more: Partial<FarScreenState> = {}): FarScreenState => ({
  playing: false,
  counting: false,
  line: lineId(0),
  through: 0,
  wpm: 150,
  size: 5,
  left: 65,
  end: false,
  follow: false,
  moves: 0,
  prefs: { ...DEF },
  ...more,
});
const status = (): string => find('.pr-rstatus').textContent;
const key = (name: string): boolean =>
  find('.pr-remote').dispatchEvent(
    new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }),
  );

beforeEach(() => {
  Object.assign(P, DEF, { count: 0 });
  document.body.append(h('div', { id: 'app' }));
  store();
  lastLine.clear();
  sent.length = 0;
});
afterEach(() => {
  REMOTE?.close(true);
  openedPrompter()?.close();
  vi.useRealTimers();
  document.body.replaceChildren();
});

test('the remote drives the far screen, and shows what it reports', async () => {
  const remote = openRemote('log', screen());
  expect([status(), texts('.pr-play'), texts('.pr-speed > span')]).toEqual([
    'Waiting for the prompter on the tablet…',
    ['▶ Play'],
    ['140 wpm'],
  ]);
  await press('Faster');
  key('PageDown');
  pressNow(/Line 3 /);
  expect(sent).toEqual([
    ['wpm', 5],
    ['step', 1],
    ['goto', lineId(3)],
  ]);
  remote.state(state({ playing: true, line: lineId(3) }));
  expect([status(), texts('.pr-play'), texts('.pr-speed > span'), texts('[aria-current]')]).toEqual([
    'running · 1:05 left',
    ['❚❚ Pause'],
    ['150 wpm'],
    ['Line 3 has a few more words to read.'],
  ]);
  expect(lastLine.get('log')).toBe(lineId(3));

  setLine('log', lineId(3), 'Changed on set.');
  expect(texts('[aria-current]')).toEqual(['Changed on set.']);

  remote.lost('It is gone.');
  expect([status(), texts('.pr-play'), texts('[aria-current]')]).toEqual(['It is gone.', ['▶ Play'], []]);
});

test('takes are logged here, and a take timed by the wall clock ends with the remote', () => {
  const remote = openRemote('log', screen());
  remote.state(state({ line: lineId(4) }));
  key('r');
  expect(sent).toEqual([['go', { from: lineId(4) }]]);
  expect(status()).toBe('● REC take 1 · paused · 1:05 left');
  vi.setSystemTime(Date.now() + 450);
  remote.key('R');
  expect(sent.at(-1)).toEqual(['pause']);
  key('g');
  key('f');
  vi.setSystemTime(Date.now() + 450);
  key('r');
  key('Escape');
  expect(sent.at(-1)).toEqual(['closed']);
  expect(REMOTE).toBeNull();
  expect(notes()).toMatchObject([
    { take: 1, quote: 'Line 4 has a few more words to read.', dur: '0:00', rate: 'good' },
    { text: '⚑', para: lineId(4) },
    { take: 2, dur: '0:00' },
  ]);
});

test('a newer remote leaves the far screen open, and a deleted log closes it', () => {
  openRemote('log', screen());
  openRemote('log', screen());
  expect(sent).toEqual([]);
  expect(document.querySelectorAll('.pr-remote')).toHaveLength(1);
  remove('logs', 'log');
  expect([sent, REMOTE]).toEqual([[['closed']], null]);
});

test('while the app is locked, the microphone is off and the script runs at its speed', () => {
  let listening = false;
  class Recogniser {
    start = (): void => void (listening = true);
    abort = (): void => void (listening = false);
  }
  vi.stubGlobal('SpeechRecognition', Recogniser);
  agreeVoice();
  P.voice = true;
  const remote = openRemote('log', screen());
  const follows = state({ playing: true, follow: true });
  remote.state(follows);
  expect([listening, sent]).toEqual([true, []]);

  const lock = h('div', { class: 'lock' });
  document.body.append(lock);
  remote.state(follows);
  expect([listening, sent]).toEqual([false, [['follow', false]]]);
  lock.remove();
  remote.state({ ...follows, follow: false });
  expect([listening, sent.at(-1)]).toEqual([true, ['follow', true]]);
  vi.unstubAllGlobals();
});

const ask = (t: string, more = {}): void => fromLink({ t, log: 'log', ...more });

test('the linked device opens the prompter here, and drives only the stage', () => {
  const box = h('input', null);
  const { close } = sheet('A form', box);
  box.focus();
  ask('pr-open', { from: lineId(5) });
  expect([openedPrompter()?.logId, document.activeElement]).toEqual(['log', box]);
  close();
  expect(find('.pr-panel').inert).toBe(true);
  ask('pr-cmd', { cmd: 'step', arg: 1 });
  expect(find('.pr-line.now').textContent).toContain('Line 6 ');
  for (const cmd of ['roll', 'flag', 'constructor', null]) ask('pr-cmd', { cmd });
  ask('pr-cmd', { cmd: 'set', arg: { key: '__proto__', value: { x: 1 } } });
  fromLink({ t: 'pr-close', log: 'other' });
  expect([notes(), !!openedPrompter()]).toEqual([[], true]);
  ask('pr-close');
  expect(openedPrompter()).toBeNull();
});

test.each([
  ['locked', 'Waiting: the tablet is locked. Unlock it, and the prompter opens there.'],
  ['no script', 'the tablet has no copy of this script yet. Open this log there, then try again.'],
  [undefined, 'The prompter on the tablet was closed.'],
])('the remote says why the linked device shows no prompter: %s', (why, sentence) => {
  openRemote('log', screen());
  ask('pr-closed', { why });
  expect(status()).toBe(sentence);
});

test('the prompter waits for its script and for the lock screen, but not after it was closed', () => {
  vi.useFakeTimers();
  store({ script: null });
  ask('pr-open');
  vi.advanceTimersByTime(3000);
  const lock = document.body.appendChild(h('div', { class: 'lock' }));
  store();
  vi.advanceTimersByTime(100_000);
  expect(openedPrompter()).toBeNull();
  lock.remove();
  uncovered.emit();
  expect(openedPrompter()?.logId).toBe('log');
  openedPrompter()?.close();

  // A page that locks while it is hidden has no lock screen yet.
  locking.emit();
  ask('pr-open');
  expect(openedPrompter()).toBeNull();
  uncovered.emit();
  expect(openedPrompter()?.logId).toBe('log');
  openedPrompter()?.close();

  store({ script: null });
  ask('pr-open');
  ask('pr-close');
  store();
  vi.advanceTimersByTime(10_000);
  expect(openedPrompter()).toBeNull();

  store({ script: null });
  ask('pr-open');
  vi.advanceTimersByTime(5000);
  store();
  vi.advanceTimersByTime(10_000);
  expect(openedPrompter()).toBeNull();
});
