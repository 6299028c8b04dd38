import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, find, press, texts, toasts, topSheet } from '../../../test/dom';
import type { LogNote, TimecodeLog } from '../../core/store/model';
import { storedLog, storeLog } from '../fixtures/stored-log';
import { tcnotes } from '../section';
import { switchLog } from '../state';
import { dropLine, setLine, setScript } from './changes';
import { jumpTo } from './view';

const script = {
  name: 'Boathouse',
  paras: [
    { id: 'a', text: 'one two three', marks: [[0, 3, 'b'] as const] },
    { id: 'b', text: 'Cut to black.' },
  ],
};
const start = Date.parse('2026-03-02T06:00:00Z');
/** Held at 00:00:10:00, so that marks have a known timecode. */
const sync = { frames: 240, ms: start, rolling: false };

let leave: (() => void) | undefined;
function show(log: Partial<TimecodeLog> = {}): void {
  storeLog({ script, sync, ...log });
  document.body.replaceChildren(document.createElement('main'));
  leave = tcnotes.render(find('main')) as () => void;
  switchLog('l', 'script');
}
afterEach(() => leave?.());

const line = (text: string) => page.getByText(text, { exact: true });
const select = (from: [string, number], to: [string, number]): void =>
  getSelection()?.setBaseAndExtent(textOf(from[0]), from[1], textOf(to[0]), to[1]);
const textOf = (lineId: string): Node => {
  const text = find(`#sc-${lineId} .sc-text`).lastChild;
  return text?.firstChild ?? (text as Node);
};
const marks = (): Partial<LogNote>[] => storedLog().notes.map(({ id, at, ...note }) => note);

test('a tapped line is marked at the running timecode', async () => {
  show();
  await expect.element(button('⏱ Mark')).toBeDisabled();
  await line('one two three').click();
  expect(texts('.sc-target')).toEqual(['¶ one two three']);
  await line('one two three').click();
  await expect.element(button('⏱ Mark')).toBeDisabled();

  await line('Cut to black.').click();
  await press('⏱ Mark');
  expect(marks()).toEqual([{ frames: 240, text: '', para: 'b', quote: 'Cut to black.' }]);
  await expect.element(button('Mark at 00:00:10:00')).toBeVisible();
  await expect.element(button('⏱ Mark')).toBeDisabled();
});

test('selected words are marked, up to the end of their line', async () => {
  show();
  select(['a', 4], ['b', 3]);
  await expect.element(page.getByText('“two three”')).toBeVisible();
  await press('✎ Mark + note');
  await page.getByLabelText('Note', { exact: true }).fill(' Wow ');
  await press('Save', topSheet());
  const words = { frames: 240, text: 'Wow', para: 'a', start: 4, end: 13, quote: 'two three' };
  expect(marks()).toEqual([words]);
  await expect.element(button('Mark at 00:00:10:00: Wow')).toBeVisible();
  // The badge inside the line doesn't count as text.
  select(['a', 0], ['a', 3]);
  await expect.element(page.getByText('“two”')).toBeVisible();
});

test('pressing the timecode of a mark’s note keeps the words just typed', async () => {
  show({ notes: [{ id: 'n', para: 'b', quote: 'Cut to black.', frames: 240, text: 'Wow' }] });
  await press('Mark at 00:00:10:00: Wow');
  await topSheet().getByLabelText('Note text').fill('Too early');
  await press('00:00:10:00', topSheet());
  await expect.element(page.getByRole('dialog', { name: 'Edit timecode' })).toBeVisible();
  expect(marks()).toMatchObject([{ frames: 240, text: 'Too early' }]);
  await press('Close', topSheet());
});

test('from the keyboard, Enter chooses a line and marks it, and Escape lets it go', async () => {
  show();
  button('Cut to black.').element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(button('⏱ Mark')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Cut to black.')).toHaveFocus();
  await userEvent.keyboard(' ');
  await userEvent.keyboard('{Enter}');
  expect(marks()).toHaveLength(1);
  await expect.element(button('Mark at 00:00:10:00')).toBeVisible();
  await expect.element(button('Cut to black.')).toHaveFocus();
});

const pinned: LogNote[] = [
  { id: 'words', para: 'a', start: 4, end: 7, quote: 'two' },
  { id: 'line', para: 'a', quote: 'one two three' },
  { id: 'other', para: 'b', quote: 'Cut to black.' },
];

test('marks follow the words of an edited line', () => {
  storeLog({ script, notes: pinned });
  setLine('l', 'a', 'zero one two');
  expect(storedLog().notes).toMatchObject([
    { start: 9, end: 12, quote: 'two' },
    { quote: 'zero one two' },
    {},
  ]);
  expect(storedLog().script?.paras[0]).toEqual({ id: 'a', text: 'zero one two' });
  expect(storedLog().script?.rev).toBeTruthy();
  setLine('l', 'a', 'nothing');
  expect(storedLog().notes[0]).toMatchObject({ para: 'a', quote: 'nothing' });
  expect(storedLog().notes[0]).not.toHaveProperty('start');
});

test('without their line, notes keep its quote', () => {
  storeLog({ script, notes: pinned });
  dropLine('l', 'a');
  expect(storedLog().script?.paras).toHaveLength(1);
  expect(storedLog().notes[0]).toEqual({
    id: 'words',
    para: null,
    quote: 'two',
    upd: expect.any(Number),
    edits: expect.any(Object),
  });

  // Replacing the script isn't an edit of its notes, which would undo an edit that another device hasn't sent yet.
  storeLog({ script, notes: pinned });
  setScript('l', { paras: [{ id: 'b', text: 'Cut to black.' }] });
  expect(storedLog().notes).toEqual([
    { id: 'words', para: null, quote: 'two' },
    { id: 'line', para: null, quote: 'one two three' },
    pinned[2],
  ]);
  expect(storedLog()).toMatchObject({ updatedAt: 1, scriptAt: expect.any(Number) });
});

test('a note’s line is found in a long script', async () => {
  const paras = Array.from({ length: 2000 }, (_, at) => ({
    id: `${at}`,
    text: `Line ${at} `.repeat(at % 30),
  }));
  show({ script: { paras }, notes: [{ id: 'n', para: '1599', quote: 'Line' }] });
  jumpTo(storedLog(), storedLog().notes[0] as LogNote);
  // The lines around it are laid out only now.
  await new Promise(requestAnimationFrame);
  const { top, bottom } = find('#sc-1599').getBoundingClientRect();
  expect(top).toBeGreaterThan(0);
  expect(bottom).toBeLessThan(find('.sc-bar').getBoundingClientRect().top);
});

test('a line with marks is taken out only after a question', async () => {
  show({ notes: pinned });
  await line('Cut to black.').click();
  await press('✏ Edit line');
  await page.getByLabelText('The line').fill(' ');
  await press('Save');
  expect(toasts()).toContain('A line needs some words. Use Take out to remove it.');
  const question = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
  await press('Take out');
  expect(storedLog().script?.paras).toHaveLength(2);
  await press('Take out');
  await vi.waitFor(() => expect(storedLog().script?.paras).toHaveLength(1));
  expect(question).toHaveBeenCalledWith(
    'Take this line out of the script? Its 1 mark keep their quote, no longer pinned to a line.',
  );
  jumpTo(storedLog(), storedLog().notes[2] as LogNote);
  expect(toasts()).toContain('This note is no longer pinned to a line');
});

test.each([
  ['MAYA: שלום לכולם.', 'rtl'],
  ['(1984) مرحبا', 'rtl'],
  ['MAYA: Hello, שלום.', 'ltr'],
  ['שלום: Hello.', 'ltr'],
])('the line %j runs in the direction of its own words', (text, direction) => {
  show({ script: { paras: [{ id: 'a', text }] } });
  expect(getComputedStyle(find('.sc-text')).direction).toBe(direction);
});
