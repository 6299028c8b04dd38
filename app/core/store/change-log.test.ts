import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeLog } from './change-log';
import { byId, db, replace, setSealed } from './database';
import { blank, type TimecodeLog } from './model';

const NOW = Date.parse('2026-03-02T06:00:00Z');
const log: TimecodeLog = {
  id: 'l',
  title: 'Day 1',
  notes: [
    { id: 'a', text: 'One', at: '2026-03-01T06:00:00.000Z' },
    { id: 'b', text: 'Two', at: '2026-03-01T06:01:00.000Z' },
  ],
  scriptAt: 5,
  updatedAt: 7,
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  setSealed(true);
  replace({ ...blank(), logs: [structuredClone(log)] });
});
afterEach(() => void vi.useRealTimers());

test('an edit timestamps only the parts of the log that it changed', () => {
  changeLog('l', draft => {
    if (draft.notes[0]) draft.notes[0].text = 'Uno';
  });
  expect(byId('logs', 'l')).toEqual({
    ...log,
    notes: [{ ...log.notes[0], text: 'Uno', upd: NOW, edits: { text: NOW, upd: NOW } }, log.notes[1]],
  });

  changeLog('l', draft => void draft.notes.push({ id: 'c', text: 'Three' }));
  expect(byId('logs', 'l')).toMatchObject({ scriptAt: 5, updatedAt: 7 });
  expect(byId('logs', 'l')?.notes[2]).toEqual({ id: 'c', text: 'Three' });

  changeLog('l', draft => void (draft.script = { paras: [{ text: 'Hello' }] }));
  expect(byId('logs', 'l')).toMatchObject({ scriptAt: NOW, updatedAt: 7 });

  changeLog('l', draft => void (draft.rate = '25'));
  expect(byId('logs', 'l')?.updatedAt).toBe(NOW);
});

test('an edit that doesn’t concern the notes can leave their timestamps', () => {
  const clear = (draft: { notes: { para?: string | null }[] }): void => {
    for (const note of draft.notes) note.para = null;
  };
  changeLog('l', clear, { stampNotes: false });
  expect(byId('logs', 'l')?.notes[0]).toEqual({ ...log.notes[0], para: null });
});

test('a removed note leaves its deletion marks', () => {
  changeLog('l', draft => void (draft.notes = draft.notes.filter(({ id }) => id !== 'a')));
  expect(byId('logs', 'l')).toMatchObject({ dead: { a: NOW }, updatedAt: 7 });
  expect(db.deleted).toEqual({ a: NOW });
});

test('a log that is gone is not an edit that succeeded', () => {
  expect(changeLog('other', () => {})).toBe(false);
});
