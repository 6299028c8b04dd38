/*
 * Runs the settings panel in a browser page against the real store, the shared settings P and
 * localStorage. show() puts a single log in the database and builds a fresh panel for it, whose
 * callbacks record into changes and went. The tests then press buttons or alter P, and read the
 * outcome from the summaries, P and the log. P and localStorage outlive a test, so both are reset
 * before each one, while show() replaces the database.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { find, press, texts, until } from '../../../test/dom';
import { changeLog } from '../../core/store/change-log';
import { byId, replace } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { buildScript, textToLines } from '../../formats/scripts/script';
import '../../styles.css';
import { focusOf } from '../log';
import { DEF, P } from '../settings';
import { settingsPanel, type SettingsPanel } from './settings-panel';

let panel: SettingsPanel;
let changes: string[];
let went: string[];

/**
 * A second call within a test acts as reopening the panel: the new one reads its open tab and
 * sections from localStorage again. Without text the log's script is null.
 */
function show(text?: string): void {
  const script = text === undefined ? null : buildScript('The film', textToLines(text));
  replace({ ...blank(), logs: [{ id: 'log', title: 'Day 1', notes: [], scriptAt: 1, script }] });
  changes = [];
  went = [];
  panel?.remove();
  panel = settingsPanel('log', key => changes.push(key), {
    goto: id => went.push(id),
    replace: () => undefined,
  });
  document.body.append(panel);
}
const twirl = (id: string): HTMLElement => find(`[data-twirl="${id}"]`, panel);
const summary = (id: string): string => find('.muted', twirl(id)).textContent;
const shown = (): string[] => texts('.twirl > summary b', panel);
/**
 * Returns the focus key of the pressed choice, such as "countLen:5", or undefined if none is
 * pressed.
 */
const chosen = (setting: string): string | undefined =>
  panel.querySelector<HTMLElement>(`[data-fk^="${setting}:"][aria-pressed="true"]`)?.dataset.fk;

beforeEach(() => {
  localStorage.clear();
  Object.assign(P, DEF);
});

test('it opens where it was left', async () => {
  show('Hello');
  expect(shown()).toEqual(['Text', 'Reading line', 'Rig']);
  expect(summary('text')).toBe('about 25 letters a line · normal spacing · medium column');
  expect(summary('line')).toBe('a third down · highlight bar · arrow · yellow');
  await press('Other');
  await userEvent.click(find('summary', twirl('count')));
  // The countdown starts open, so the click closes it. The toggle event that stores this fires
  // after the click, hence the wait.
  await until(() => localStorage.getItem('huvo-prompter-ui')?.includes('"count":false'));
  show('Hello');
  expect(shown()).toEqual(['Countdown', 'Speed', 'Scrolling', 'Keys and clickers']);
  expect(twirl('count').hasAttribute('open')).toBe(false);
  expect(panel.show('format', 'rig')?.hasAttribute('open')).toBe(true);
});

test('the countdown keeps its length while it is off', async () => {
  show('Hello');
  panel.show('other', 'count');
  await press('5 s');
  await press('Off');
  expect([P.count, summary('count')]).toEqual([0, 'off']);
  await press('On');
  expect([P.count, chosen('countLen')]).toEqual([5, 'countLen:5']);
  // Choosing "5 s" also stores countLen, but quietly, so three presses give three reports.
  expect(changes).toEqual(['count', 'count', 'count']);
  // The focus stays on the choice, although the panel was rendered again.
  expect((document.activeElement as HTMLElement).dataset.fk).toBe('count:true');
});

test('the reading line can be reset', async () => {
  show('Hello');
  // Changes P without telling the panel, which shows it only once show() renders again. 0.42
  // matches none of the preset marks.
  Object.assign(P, { mark: 0.42, lineLook: 'hidden', lineLock: true });
  panel.show('format', 'line');
  expect(summary('line')).toBe('42% down · highlight bar · hidden · yellow · locked');
  expect([chosen('mark'), twirl('line').textContent]).toEqual([
    undefined,
    expect.stringContaining('Where it was dragged to: 42% down the screen.'),
  ]);
  await press('Reset the reading line');
  expect(P).toEqual(DEF);
  // The reset makes one change for each key of LINE_DEF, in that order.
  expect(changes).toEqual(['mark', 'lineBar', 'lineLook', 'lineColour', 'lineStrength', 'lineLock']);
});

test('one speaker’s lines can be chosen, and the choice is the log’s', async () => {
  show('ANA: Hello\nBOB: Hi');
  panel.show('script', 'show');
  await press('BOB');
  expect(byId('logs', 'log')?.prompt).toEqual({ focus: 'BOB' });
  expect([changes, summary('show')]).toEqual([['focus'], 'directions dimmed · names shown · BOB’s lines']);
  // The stored choice survives a change of script: it counts as everyone while BOB is missing or
  // is the only speaker, and applies again once he is back beside ANA.
  for (const [text, focus] of [
    ['ANA: Hello\nCY: Hi', ''],
    ['Welcome\nBOB: Hi', ''],
    ['ANA: Hello\nBOB: Hi', 'BOB'],
  ] as const) {
    changeLog('log', log => void (log.script = buildScript('Next', textToLines(text)) as never));
    expect(focusOf(byId('logs', 'log')), text).toBe(focus);
  }
  show('ANA: Hello');
  expect(summary('show')).toBe('directions dimmed · names shown');
});

test('lines are found by their words', async () => {
  const many = Array.from({ length: 25 }, (_, at) => `Row ${at}`).join('\n');
  show(`ANA\n${'x'.repeat(50)} I don't know, Ana. ${'y'.repeat(80)}\nANA\nSCENE 4\n${many}`);
  panel.show('script', 'find');
  const box = page.getByRole('searchbox');
  const results = (): string[] => texts('.pr-found > *', panel);
  await box.fill('n');
  expect(results()).toEqual([]);
  await box.fill('DON’T');
  // The match starts at 53, so the excerpt starts at 13 and keeps 37 of the 50 x's. It ends at 53
  // + 5 + 60 = 118, which leaves 48 y's.
  expect(results()).toEqual([`ANA …${'x'.repeat(37)} I don't know, Ana. ${'y'.repeat(48)}…`]);
  await page.getByRole('button', { name: "don't know" }).click();
  expect(went).toHaveLength(1);
  await box.fill('row');
  expect(results()).toHaveLength(20);
  // The bracket must be escaped: as a bare pattern it would make the RegExp constructor throw.
  await box.fill('(nowhere');
  expect(results()).toEqual(['No line has those words.']);
  // What was typed outlives a change.
  panel.redraw();
  expect(results()).toEqual(['No line has those words.']);
  expect(summary('scenes')).toBe('1 heading');
});

test('without a script there is only the way to add one', () => {
  show();
  panel.show('script');
  expect(shown()).toEqual(['How it shows', 'Import or replace']);
  expect(summary('replace')).toBe('no script yet');
  expect(twirl('replace').textContent).toContain('📄 Add a script…');
});
