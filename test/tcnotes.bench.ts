/** Benchmarks a timecode log with the notes of a long shoot. */
import { test } from 'vitest';
import '../app/bookings/fixtures/plugged';
import { h } from '../app/core/base/element';
import { byId, db, replace } from '../app/core/store/database';
import { blank, type Database } from '../app/core/store/model';
import '../app/core/ui/hooks';
import { startHost } from '../app/shell/host';
import '../app/styles.css';
import { tcnotes } from '../app/tcnotes/section';
import { switchLog } from '../app/tcnotes/state';
import { compare, mainThreadTime, report } from './bench';

const copyWith = (notes: number): Database => ({
  ...blank(),
  bookings: Array.from({ length: 1000 }, (_, at) => ({
    id: `b${at}`,
    date: '2026-03-03',
    title: `Harbour film ${at}`,
    notes: 'Call the harbour master the day before, and bring the long lens. '.repeat(15),
  })),
  logs: [
    {
      id: 'l',
      title: 'Day 1',
      rate: '25',
      sync: { frames: 90_000, ms: Date.now() },
      scriptAt: 0,
      notes: Array.from({ length: notes }, (_, at) => ({
        id: `n${at}`,
        frames: 90_000 + at * 450,
        text: 'The boom dips into the frame, go again from the door',
        at: new Date(at * 1000).toISOString(),
      })),
    },
  ],
});

const frame = (): Promise<unknown> =>
  new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));

test('a log with 2,000 notes', async () => {
  const [page, bar] = [h('main'), h('nav', { id: 'rolodex' })];
  document.body.append(bar, page);
  startHost({ page, bar, sections: [{ ...tcnotes, load: () => tcnotes }], onNotice: () => undefined });
  await window.huvoGo?.('tcnotes');

  const open = async (notes: number): Promise<void> => {
    switchLog(null);
    replace(copyWith(notes));
    switchLog('l');
    await frame();
    await frame();
  };
  const box = (): HTMLTextAreaElement => page.querySelector<HTMLTextAreaElement>('.tc-compose')!;
  const type = async (): Promise<void> => {
    for (let letter = 0; letter < 20; letter++) {
      box().focus();
      document.execCommand('insertText', false, 'a');
      await frame();
    }
  };
  report(
    'Typing into a log with 2,000 notes, against one with 20',
    await compare(type, type, 9, which => open(which ? 20 : 2000), mainThreadTime),
    2,
  );

  const add = async (): Promise<void> => {
    box().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    await frame();
  };
  const save = (): void => localStorage.setItem('copy', JSON.stringify(db));
  await open(2000);
  const ratio = await compare(
    add,
    save,
    15,
    async () => {
      box().value = 'Once more';
      await frame();
    },
    mainThreadTime,
  );
  if (byId('logs', 'l')?.notes.length !== 2016) throw new Error('The notes were not added');
  report('Adding a note to it, against writing a database of 1.5 MB', ratio, 3);
  localStorage.removeItem('copy');
});
