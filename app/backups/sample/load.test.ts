import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { addDays, parseISO, todayISO } from '../../core/base/dates';
import { changeSetting, db, replace, setSealed } from '../../core/store/database';
import { mergeDb, sameCopy } from '../../core/store/merge';
import { blank, type Booking, type Database, type Stored } from '../../core/store/model';
import { bookingsOn, endOf, gearClash } from '../../core/store/queries';
import { normalise } from '../../core/store/shape';
import { loadSample } from './load';

const HOUR = 3_600_000;
const REPLACED = ['bookings', 'crew', 'gear', 'kits', 'venues', 'insurance', 'shifts'] as const;

const titled = (start: string): Booking => {
  const found = db.bookings.find(({ title }) => title?.startsWith(start));
  if (!found) throw new Error(`No booking is called ${start}`);
  return found;
};

beforeEach(() => {
  setSealed(true);
  replace(blank());
});

test('sample data replaces the records, here and on a linked device, and keeps the rest', () => {
  const ahead = Date.now() + 24 * HOUR;
  const old = normalise({
    ...Object.fromEntries(
      REPLACED.map(list => [list, [{ id: `my-${list}`, date: '2026-01-01', updatedAt: ahead }]]),
    ),
    profile: { name: 'Ana', title: 'Director', currency: '€', updatedAt: ahead },
    logs: [{ id: 'log', notes: [{ id: 'note' }], updatedAt: 5 }],
    projectTemplates: [{ id: 'tpl-1', name: 'Car shoot' }],
    templates: { wedding: { Shot: ['Cake'] }, updatedAt: 5 },
    billing: { dayRate: 500, updatedAt: 5 },
    myRoles: [{ id: 'r', name: 'Falconer' }],
    later: { kept: true },
    updatedAt: ahead,
  });
  replace(structuredClone(old));
  loadSample();

  const { logs, projectTemplates, templates, billing, myRoles } = old;
  expect(db).toMatchObject({ logs, projectTemplates, templates, billing, myRoles, later: { kept: true } });
  expect(db.profile).toMatchObject({
    name: 'Ana',
    business: 'Tilsley Films',
    title: 'Videographer and editor',
    currency: '€',
    location: '',
  });
  expect(Object.keys(db.deleted).sort()).toEqual(REPLACED.map(list => `my-${list}`).sort());
  // The other device holds the old records, stamped by a clock that is a day ahead.
  const set = structuredClone(db);
  expect(sameCopy(mergeDb(old, set), set)).toBe(true);

  loadSample();
  expect(REPLACED.map(list => db[list].length)).toEqual([8, 4, 10, 2, 2, 2, 12]);
  const again = structuredClone(db);
  expect(sameCopy(mergeDb(set, again), again)).toBe(true);
});

test('on a new phone that is linked later, the sample profile leaves the real one alone', () => {
  changeSetting('profile', profile => void Object.assign(profile, { name: 'Ana', currency: '€' }));
  const real = structuredClone(db);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + HOUR });
  onTestFinished(() => void vi.useRealTimers());
  replace(blank());
  loadSample();
  expect(db.profile.name).not.toBe('');
  expect(mergeDb(db, real).profile).toMatchObject({ name: 'Ana', currency: '€', business: '', phone: '' });
  changeSetting('profile', profile => void (profile.bio = 'Typed'));
  expect(mergeDb(db, real).profile).toMatchObject({ name: 'Ana', business: '', bio: 'Typed' });
});

test('sample records refer to each other, and demonstrate the pages’ features', () => {
  loadSample();
  const ids = (list: keyof Database): string[] => (db[list] as Stored[]).map(({ id }) => id);
  const named = [...db.bookings, ...db.kits].flatMap(({ gear = [], gearQty = {} }) => [
    ...gear,
    ...Object.keys(gearQty),
  ]);
  expect(ids('gear')).toEqual(expect.arrayContaining(named));
  expect(ids('crew')).toEqual(expect.arrayContaining(db.bookings.flatMap(({ crew = [] }) => crew)));
  expect(ids('bookings')).toEqual(expect.arrayContaining(db.shifts.map(({ bookingId }) => bookingId)));

  const today = todayISO();
  const [film, interviews, wedding] = ['Bakehouse', 'Leadership', 'Maya'].map(titled) as [
    Booking,
    Booking,
    Booking,
  ];
  expect(bookingsOn(today).map(({ title }) => title)).toEqual(['Recce at Combe Hollow']);
  expect(bookingsOn(addDays(today, 2))).toEqual([film, interviews]);
  expect([wedding.date, endOf(wedding)]).toEqual([addDays(today, 9), addDays(today, 11)]);
  const short = (booking: Booking): unknown[] =>
    db.gear
      .filter(({ id }) => booking.gear?.includes(id) && gearClash(booking, id).length)
      .map(({ category }) => category);
  expect([film, interviews, wedding].map(short)).toEqual([['Camera', 'Audio'], ['Camera', 'Audio'], []]);

  const festival = db.shifts[2]!;
  const start = parseISO(festival.date).setHours(10);
  const lunch = start + 4 * HOUR;
  expect(festival).toMatchObject({
    date: addDays(today, -20),
    start,
    end: start + 14 * HOUR,
    breaks: [{ start: lunch, end: lunch + HOUR }],
    updatedAt: start,
  });
});
