/*
 * Tests the listening of `earFor` against a scripted recogniser: when it starts and stops, where
 * it aims and when it gives up. Before each test, the script is installed as the browser's
 * recogniser, and the setting and the consent are on, so a check with a running state starts it.
 * The tests then speak through the newest instance, while the callbacks collect aims and failures
 * in two shared arrays. The last test turns to the consent sheet and the desktop shell.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { press } from '../../../test/dom';
import { buildScript, textToLines } from '../../formats/scripts/script';
import { analyse } from '../script-lines';
import { P } from '../settings';
import type { StageState } from '../stage/stage';
import type { SpeechRecogniser } from './listen';
import { agreeVoice, askVoice, earFor, voiceAgreed, voiceSupported } from './voice';

/** Stands in for the browser's speech recogniser, which needs a microphone and an outside service. */
class Scripted implements Partial<SpeechRecogniser> {
  /**
   * Gets one entry for each successful start, so its length tells how often listening began.
   */
  static all: Scripted[] = [];
  static refuses = false;
  onresult: SpeechRecogniser['onresult'] = null;
  onerror: SpeechRecogniser['onerror'] = null;
  onend: SpeechRecogniser['onend'] = null;
  aborted = false;
  start(): void {
    if (Scripted.refuses) throw new Error('refused');
    Scripted.all.push(this);
  }
  abort(): void {
    this.aborted = true;
    // The end event comes at once, within the abort. The listener must not take it for an ending
    // after which it starts again.
    this.onend?.();
  }
  /** Delivers the transcripts so far, as one result each. */
  hears(...transcripts: string[]): void {
    const results = transcripts.map(transcript => [{ transcript }]);
    this.onresult?.(Object.assign(new Event('result'), { results }));
  }
}
const latest = (): Scripted => Scripted.all.at(-1)!;

const lines = analyse(
  buildScript('', textToLines('INTRO\nWelcome to the old brewery\nWe opened it last year')),
);
const state = (more: Partial<StageState>): StageState => ({
  playing: true,
  counting: false,
  line: lines[0]!.id,
  through: 0,
  wpm: 140,
  size: 5,
  left: 9,
  end: false,
  follow: true,
  moves: 0,
  ...more,
});
let aims: [line: string, through: number][];
let failures: string[];
/**
 * By default, `read` returns the same array each time. `earFor` compares arrays by identity, so a
 * new one would count as an edit.
 */
const ear = (read = () => lines) =>
  earFor(
    read,
    (id, through) => aims.push([id, through]),
    words => failures.push(words),
  );

beforeEach(() => {
  Object.assign(globalThis, { SpeechRecognition: Scripted });
  Scripted.all = [];
  Scripted.refuses = false;
  P.voice = true;
  agreeVoice();
  aims = [];
  failures = [];
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

test('it listens while the stage runs, and aims at the words heard', () => {
  const { check, listening } = ear();
  check(state({ counting: true }));
  check(state({ playing: false }));
  expect(listening()).toBe(false);
  check(state({}));
  check(state({}));
  expect(Scripted.all).toHaveLength(1);
  latest().hears('welcome to');
  latest().hears('welcome to the', 'old brewery');
  latest().hears('welcome to the', 'old brewery', 'we opened');
  expect(aims).toEqual([
    [lines[1]!.id, 2 / 5],
    [lines[1]!.id, 1],
    [lines[2]!.id, 2 / 5],
  ]);
  // Kept because a recogniser may still deliver words after the stop. They must not add a fourth
  // aim.
  const first = latest();
  check(state({ playing: false }));
  first.hears('last year');
  expect([first.aborted, listening(), aims.length]).toEqual([true, false, 3]);
  vi.runAllTimers();
  expect(Scripted.all).toHaveLength(1);
});

test('it goes on from where the user has moved the text, and starts where the text stands', () => {
  const letters = (code: number): string => String.fromCharCode(97 + code).repeat(3);
  // Makes 100 different words, so that a match fits only one place. Number 69 is 2 × 26 + 17,
  // which gives "rrrccc".
  const words = Array.from({ length: 100 }, (_, at) => letters(at % 26) + letters(Math.floor(at / 26)));
  const script = analyse(
    buildScript(
      '',
      textToLines(`MONDAY\nThe end of the first day\n${words.join(' ')}\nTUESDAY\nOne of the crew is late`),
    ),
  );
  const [, opening, paragraph, heading, scene] = script.map(({ id }) => id);
  const { check } = ear(() => script);
  const place = { line: opening, through: 0, moves: 0 };
  check(state(place));
  latest().hears('the end of');
  // Many scenes have an "of the".
  check(state({ ...place, line: heading, moves: 1 }));
  latest().hears('one of the');
  check(state({ ...place, playing: false }));
  // The pause ended the first recogniser, so a new one starts here, 60 words into the paragraph.
  // The words heard lie just ahead, and the last of them is the 72nd.
  check(state({ ...place, line: paragraph, through: 0.6 }));
  latest().hears(`${words[69]} ${words[70]} ${words[71]}`);
  expect(aims).toEqual([
    [opening, 3 / 6],
    [scene, 3 / 6],
    [paragraph, 72 / 100],
  ]);
});

test('after an edit, it follows the new words', () => {
  const edited = analyse(buildScript('', textToLines('We moved to a new harbour\nEverybody came along')));
  let shown = lines;
  const { check } = ear(() => shown);
  check(state({}));
  latest().hears('welcome to the old');
  // Only the new array tells `earFor` of the edit. The running recogniser goes on with the new
  // lines, hence the single start below.
  shown = edited;
  check(state({ line: edited[0]!.id }));
  latest().hears('we moved to a new');
  expect(aims.at(-1)).toEqual([edited[0]!.id, 5 / 6]);
  expect(Scripted.all).toHaveLength(1);
});

test('it listens through a long silence, and gives up only if the recogniser keeps ending at once', () => {
  const { check, listening } = ear();
  check(state({}));
  // Lets the recogniser run for `after` ms and end without speech, then leaves 250 ms for a
  // restart.
  const end = (after: number): void => {
    vi.advanceTimersByTime(after);
    latest().onerror?.({ error: 'no-speech' });
    latest().onend?.();
    vi.advanceTimersByTime(250);
  };
  for (let silent = 0; silent < 100; silent++) end(8000);
  latest().hears('welcome to the');
  expect([aims.length, failures]).toEqual([1, []]);
  // Here no time passes before the end. Twenty such endings in a row are tolerated, and the next
  // one gives up.
  for (let broken = 0; broken < 20; broken++) end(0);
  expect([listening(), failures]).toEqual([true, []]);
  end(0);
  expect([listening(), failures]).toEqual([false, [expect.stringContaining('could not start')]]);
});

test.each([
  ['not-allowed', /needs the microphone/],
  ['network', /could not reach/],
])('after "%s" it gives up', (error, words) => {
  const { check, listening } = ear();
  check(state({}));
  // Unlike "no-speech", these codes stop the listening at the first report, before any end event.
  latest().onerror?.({ error });
  expect([listening(), failures]).toEqual([false, [expect.stringMatching(words)]]);
});

test('a recogniser that can’t start is told', () => {
  Scripted.refuses = true;
  const { check, listening } = ear();
  // `start` throws during this call, so the failure is reported before `listen` returns. `earFor`
  // must not store the listener after that.
  check(state({}));
  expect([listening(), failures]).toEqual([false, [expect.stringContaining('could not start')]]);
});

test('consent is asked for until it is given, and the desktop shell offers nothing', async () => {
  vi.useRealTimers();
  // Removes the consent that `beforeEach` gave.
  localStorage.clear();
  const then = vi.fn<() => void>();
  askVoice(then);
  await press('Not now');
  expect([voiceAgreed(), then.mock.calls.length]).toEqual([false, 0]);
  askVoice(then);
  await press('🎙 Turn on voice-follow');
  expect([voiceAgreed(), then.mock.calls.length]).toEqual([true, 1]);
  expect(voiceSupported()).toBe(true);
  globalThis.zarnDesktop = {};
  expect(voiceSupported()).toBe(false);
  globalThis.zarnDesktop = undefined;
});
