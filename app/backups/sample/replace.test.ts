import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  addExample,
  changePart,
  changeRecord,
  changeSetting,
  db,
  replace,
  setSealed,
  upsert,
} from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { sameCopy } from '../../core/store/merge';
import { blank } from '../../core/store/model';
import { normalise } from '../../core/store/shape';
import { loadSample } from './load';
import { replaceSamples } from './replace';

const PRACTICE = {
  id: 'practice-booking',
  date: '2026-01-01',
  title: 'Practice job',
  practice: true,
} as const;

/** The copy of a studio that has never filled in its profile. */
const studio = normalise({ bookings: [{ id: 'real', date: '2026-01-01', updatedAt: 5 }], updatedAt: 5 });

const jobTitled = (start: string): string =>
  db.bookings.find(({ title }) => title?.startsWith(start))?.id ?? '';

beforeEach(() => {
  setSealed(true);
  replace(blank());
  upsert('bookings', { id: 'mine', date: '2026-01-01' });
  loadSample();
  addExample('crew', { id: 'sample-talent', name: 'Sample talent', sample: true });
  addExample('bookings', PRACTICE);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 1000 });
});
afterEach(() => void vi.useRealTimers());

test.each<[string, () => unknown]>([
  ['as it was loaded', () => {}],
  [
    'once the practice job was worked on',
    () => changeRecord('bookings', PRACTICE.id, job => void (job.status = 'Quoted')),
  ],
  [
    'once some of it was deleted',
    () => {
      remove('bookings', db.shifts[0]?.bookingId ?? '');
      for (const list of ['bookings', 'crew', 'gear', 'venues'] as const) remove(list, db[list][0]?.id ?? '');
    },
  ],
])('sample data makes way for the stored copy %s', (_, change) => {
  change();
  replaceSamples(studio);
  const { name, business, email } = db.profile;
  expect([name, business, email]).toEqual(['', '', '']);
  expect(sameCopy({ ...db, profile: studio.profile, updatedAt: 5 }, studio)).toBe(true);
});

test.each<[string, () => unknown]>([
  ['a job', () => changeRecord('bookings', jobTitled('Bakehouse'), job => void (job.notes = 'Mine'))],
  ['a board', () => changePart(jobTitled('Bakehouse'), 'board', board => ({ ...board, cast: [] }))],
  ['a quote', () => changePart(jobTitled('Maya'), 'quote', () => ({ number: 'Q-1', lines: [] }))],
  ['a budget', () => changePart(jobTitled('Maya'), 'budget', () => ({ lines: [] }))],
  ['a person of their own', () => upsert('crew', { name: 'Ann' })],
  [
    'a real title for the practice job',
    () => changeRecord('bookings', PRACTICE.id, job => void (job.title = 'Real')),
  ],
])('nothing is replaced if the user has entered %s', (_, change) => {
  change();
  const before = db;
  replaceSamples(studio);
  expect(db).toBe(before);
});

test('what the user has entered in the settings stays', () => {
  changeSetting('profile', profile => void (profile.name = 'Dana'));
  changeSetting('billing', billing => void (billing.dayRate = 500));
  replaceSamples(studio);
  expect(db).toMatchObject({ profile: { name: 'Dana', business: '' }, billing: { dayRate: 500 } });
});
