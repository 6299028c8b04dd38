/*
 * Plays calendar syncs through simulated devices, calendars and storage, then compares the
 * bookings with the events left in the calendar. Most cases start from a world in which one
 * booking is already synced, change the app, the calendar or both, and let the devices run again.
 * The order of those runs is part of the scenario, because it decides which device meets a change
 * first. Failures are injected through a hook on the network, by killing a run at a chosen
 * request, or by taking the storage down. The first group repeats for every service; later groups
 * cover two devices, time zones and bad connections.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { momentIn } from '../../../test/stand-ins/calendar-account';
import { json } from '../../../test/stand-ins/http';
import type { Call, Reply } from '../../../test/stand-ins/network';
import { addDays, momentOf, todayISO } from '../../core/base/dates';
import { blank } from '../../core/store/model';
import { HOME, loadDevices, SERVICE_IDS, useZone, type World } from '../fixtures/world';

/**
 * Vitest moves the mock below above the imports, so its factory runs before ordinary constants
 * exist. Hoisting the spy makes it available by then. The spy is shared by the whole file and
 * keeps its calls until a test clears it.
 */
const { remind } = vi.hoisted(() => ({ remind: vi.fn() }));
vi.mock('../../core/ui/messages', () => ({ remind }));

const newWorld = await loadDevices();
// The clock stands still, so every change must count as later than the version that it replaces.
vi.useFakeTimers({ toFake: ['Date'] });
/**
 * Ten days ahead leaves room to move events backwards: a shift of -7 still lands three days from
 * today.
 */
const DAY = addDays(todayISO(), 10);
/**
 * The end is exclusive, as for all-day events: onDay(0) starts on DAY and ends on the day after,
 * yet covers one day.
 */
const onDay = (days: number) => ({ start: addDays(DAY, days), end: addDays(DAY, days + 1) });
/**
 * An event without a key counts as an empty string, so foreign events show up in comparisons too.
 * Sorting makes the result independent of the order in which events were added.
 */
const keysIn = ({ calendar }: World): unknown[] => calendar.events.map(({ key = '' }) => key).sort();
const ABROAD = 'America/New_York';
/**
 * Turns a clock time on DAY into a moment in the given zone. The same clock time in two zones
 * gives two different moments, which is what the travel tests compare.
 */
const at = (time: string, zone: string): number => momentIn(`${DAY}T${time}:00`, zone);
/**
 * Recognises the requests that create or change an event in any of the services. A POST counts
 * only if its address ends in /events, so creating a calendar doesn't trigger a kill or a fault
 * that is meant for events.
 */
const writesEvent = ({ method, url }: Call): boolean =>
  ['PATCH', 'update', 'create'].includes(method) || (method === 'POST' && url.endsWith('/events'));

/** One all-day booking that both devices hold and the calendar shows. */
async function inStep(service: Parameters<typeof newWorld>[0]): Promise<World> {
  // The first device runs twice, so it has also listed the event that it sent itself. The second
  // device runs last and picks up the booking and the link from there.
  const world = newWorld(service);
  world.a.add({ date: DAY });
  for (const device of [world.a, world.a, world.b]) await device.run();
  return world;
}

describe.each(SERVICE_IDS)('%s', service => {
  test('events follow their bookings, and others in the calendar are left alone', async () => {
    const world = await inStep(service);
    const { a, calendar } = world;
    const sent = calendar.only('b1');
    // These copies carry no key, or keys that match nothing in the database. The last one names a
    // real booking but an edit day that it doesn't have. The sync must neither adopt nor delete
    // them.
    for (const key of [undefined, 'unknown', 'del:unknown', 'edit:b1:2030-01-01'])
      calendar.add(sent.calendarId, { ...sent, key });
    const strangers = keysIn(world).filter(key => key !== 'b1');

    const teaser = { id: 'd1', name: 'Teaser', due: DAY };
    // An end before the start means the next day: 22:00 to 02:00 ends at 02:00 on DAY + 1. The
    // deliverable and the edit day each get an event of their own, with the prefixes del: and
    // edit:.
    a.edit('b1', { start: '22:00', end: '02:00', deliverables: [teaser], editDays: [{ date: DAY }] });
    await a.run();
    // The same id shows that the event was updated in place, not deleted and created again.
    expect(calendar.only('b1')).toMatchObject({
      id: sent.id,
      start: momentOf(DAY, '22:00'),
      end: momentOf(addDays(DAY, 1), '02:00'),
    });
    expect(calendar.only(`edit:b1:${DAY}`)).toMatchObject({ title: 'Edit: Brand film', ...onDay(0) });

    // A deleted event is created again rather than cancelling its booking, and a dragged
    // deliverable event doesn't change the due date.
    calendar.remove(calendar.only('b1'));
    calendar.edit(calendar.only('del:d1'), onDay(3));
    await a.run();
    expect(calendar.only('b1').title).toBe('Brand film');
    expect(a.booking()?.deliverables).toEqual([teaser]);

    // Cancelling removes the booking's event and those of its deliverable and edit day, so just
    // the foreign keys remain.
    a.edit('b1', { status: 'Cancelled' });
    await a.run();
    expect([a.state.status, keysIn(world)]).toEqual(['ok', strangers]);
  });

  test('an event dragged years away moves its booking, unless the booking changed too', async () => {
    const { a, calendar } = await inStep(service);
    calendar.edit(calendar.only('b1'), onDay(900));
    await a.run();
    expect([a.booking()?.date, calendar.only('b1').start]).toEqual([onDay(900).start, onDay(900).start]);

    // Both sides now change the same field, and the app's date wins over the calendar's. The
    // second run would reveal an outcome that isn't stable, such as the losing date being pulled
    // after all.
    calendar.edit(calendar.only('b1'), onDay(1));
    a.edit('b1', { date: onDay(2500).start });
    await a.run();
    await a.run();
    expect([a.booking()?.date, calendar.only('b1').start]).toEqual([onDay(2500).start, onDay(2500).start]);
  });

  test('a shoot that is moved in the calendar takes its call sheet’s schedule along', async () => {
    const { a, calendar } = await inStep(service);
    const schedule = [{ id: 'boat', date: addDays(DAY, 1) }];
    a.edit('b1', { endDate: addDays(DAY, 1), callSheet: { schedule } });
    await a.run();
    // With an exclusive end, DAY + 7 to DAY + 9 is a two-day shoot that ends on DAY + 8. The whole
    // booking shifts by 7 days, so the schedule entry goes from DAY + 1 to DAY + 8.
    calendar.edit(calendar.only('b1'), { start: addDays(DAY, 7), end: addDays(DAY, 9) });
    await a.run();
    expect(a.booking()).toMatchObject({
      date: addDays(DAY, 7),
      endDate: addDays(DAY, 8),
      callSheet: { schedule: [{ id: 'boat', date: addDays(DAY, 8) }] },
    });
  });

  test('a copy of an event does not move the booking, and an exact twin is removed', async () => {
    const world = await inStep(service);
    const { a, calendar } = world;
    const sent = calendar.only('b1');
    calendar.add(sent.calendarId, sent);
    await a.run();
    const kept = calendar.only('b1');
    // Unlike the exact twin above, these copies have dates of their own, so they might be
    // deliberate and must stay: the original and three copies make 4 events.
    for (const days of [14, -7, 7]) calendar.add(kept.calendarId, { ...kept, ...onDay(days) });
    await a.run();
    expect([a.booking()?.date, calendar.events.length]).toEqual([DAY, 4]);

    // Once the original is gone, a copy takes over the booking. Of the copies at 14, -7 and 7 days
    // it is the one at -7, not the one that was added first. Removing the booking then removes all
    // the copies.
    calendar.remove(kept);
    await a.run();
    expect(a.booking()?.date).toBe(onDay(-7).start);
    a.remove('bookings', 'b1');
    await a.run();
    expect(keysIn(world)).toEqual([]);
  });

  test('clearing a place that comes from the venue does not change the booking at every run', async () => {
    const { a, calendar } = await inStep(service);
    a.store.upsert('venues', { id: 'v', name: 'Maltings', address: 'Quay St' });
    a.edit('b1', { venueId: 'v' });
    await a.run();
    // The clone freezes the expected state, because a later change to the live booking object
    // would otherwise change both sides of the comparison.
    const before = structuredClone(a.booking());
    calendar.edit(calendar.only('b1'), { location: '' });
    await a.run();
    expect(a.booking()).toEqual(before);
  });

  test('an edit in the calendar is pulled although another field of the booking was changed in the app', async () => {
    const { a, calendar } = await inStep(service);
    // Three cases in one: the title changes on both sides, the date only in the calendar, the
    // notes only in the app. Fields are merged one by one, so the app's title wins while the
    // calendar's date is still pulled, even after a kill and a second drag.
    calendar.edit(calendar.only('b1'), { title: 'Calendar', ...onDay(3) });
    a.edit('b1', { title: 'App', notes: 'Bring the drone' });
    await a.runUntilKilled(writesEvent);
    calendar.edit(calendar.only('b1'), onDay(4));
    await a.run();
    const title = 'App';
    expect(a.booking()).toMatchObject({ title, notes: 'Bring the drone', date: onDay(4).start });
    expect(calendar.only('b1')).toMatchObject({ title, ...onDay(4) });
  });

  test('a restored backup stays restored, and the calendar connected', async () => {
    const { a, calendar } = newWorld(service);
    a.add({ date: DAY });
    // Taken before the first run and given a blank calSync, this backup knows no calendar.
    // Restoring it must not disconnect the one in use.
    const unlinked = { ...(JSON.parse(a.store.serialize()) as object), calSync: blank().calSync };
    await a.run();
    const linked = JSON.parse(a.store.serialize()) as object;
    for (const backup of [linked, unlinked]) {
      a.edit('b1', { title: 'Launch', date: onDay(5).start });
      await a.run();
      a.replaceAll(backup);
      // After the restore, the calendar still shows the newer title and date. The first run must
      // overwrite them instead of pulling them as an edit, and the second must find nothing to
      // pull back.
      for (let runs = 0; runs < 2; runs++) await a.run();
      expect(a.booking()).toMatchObject({ title: 'Brand film', date: DAY });
      expect(calendar.only('b1')).toMatchObject({ title: 'Brand film', ...onDay(0) });
    }
  });

  test('a copy that the user has given a text of its own stays', async () => {
    const { a, calendar } = await inStep(service);
    const sent = calendar.only('b1');
    // A copy with its own description or guests holds something that the user would lose, so it
    // isn't treated as a twin. The guest case is left out for apple, hence 2 events there and 3
    // elsewhere.
    calendar.add(sent.calendarId, { ...sent, description: 'For the caterer' });
    if (service !== 'apple') calendar.add(sent.calendarId, { ...sent, guests: ['ann@example.com'] });
    await a.run();
    expect(calendar.events).toHaveLength(service === 'apple' ? 2 : 3);
  });

  test('one refused event does not hold up the others, and is named', async () => {
    const { a, b, calendar, network, storage } = await inStep(service);
    for (const id of ['b2', 'b3']) a.add({ id, title: `Film ${id}`, date: DAY });
    network.fault = ({ body }) => (body.includes('Film b2') ? 400 : undefined);
    await a.run();
    expect(calendar.events.map(({ key }) => key)).toEqual(['b1', 'b3']);
    // The pattern requires the title to be followed directly by “could not”. With a second refusal
    // the message would read “and 1 other event” in between, so this also checks that just one was
    // refused.
    expect(a.state).toMatchObject({ status: 'error', error: expect.stringMatching(/^“Film b2” could not/) });
    await b.run();
    // The refused event is tried again at the next run. That retry must not count as a change, or
    // the database would be uploaded after every run while the refusal lasts.
    const { writes } = storage;
    await a.run();
    expect(storage.writes).toBe(writes);
  });

  test('an app that is killed during its first run makes no second calendar, and leaves no event behind', async () => {
    const { a, calendar } = newWorld(service);
    for (const id of ['b1', 'b2']) a.add({ id, date: DAY });
    // The kill comes at the first event write. By then the run has saved the calendar id and noted
    // what it is about to send, so the next run reuses the calendar and can recognise and delete
    // the event of a booking that was removed meanwhile.
    await a.runUntilKilled(writesEvent);
    a.remove('bookings', 'b1');
    await a.run();
    expect([calendar.calendars.size, calendar.events.map(({ key }) => key)]).toEqual([1, ['b2']]);
  });

  test('an update that the app was killed in does not come back as an edit after an undo', async () => {
    const { a, calendar } = await inStep(service);
    a.edit('b1', { title: 'Typo' });
    // The calendar now says “Typo” while the booking is back at its old title, which looks just
    // like an edit made in the calendar. The note saved before sending tells the next run that the
    // text was its own.
    await a.runUntilKilled(writesEvent);
    a.edit('b1', { title: 'Brand film' });
    await a.run();
    expect([a.booking()?.title, calendar.only('b1').title]).toEqual(['Brand film', 'Brand film']);
  });

  test('events follow a device that travels, and an edit made before the journey is kept', async () => {
    const { a, calendar } = await inStep(service);
    a.edit('b1', { start: '09:00', end: '17:00' });
    await a.run();
    // Bookings store clock times without a zone. The drag to 10:00 happened at home, so it must be
    // read in the home zone first; then both ends are sent again as 10:00 and 17:00 in the new
    // zone.
    calendar.edit(calendar.only('b1'), { start: at('10:00', HOME) });
    a.zone = ABROAD;
    await a.run();
    expect(a.booking()).toMatchObject({ start: '10:00', end: '17:00' });
    expect(calendar.only('b1')).toMatchObject({ start: at('10:00', ABROAD), end: at('17:00', ABROAD) });
  });

  test.each(['the sign-in', 'the first run'])(
    'Connect reports a failure although %s sealed the app',
    async when => {
      const { a, network } = newWorld(service);
      a.store.changeSetting('calSync', link => void (link.provider = null));
      a.disconnectCalendar('phone');
      let toSeal = true;
      // Seals the app once, until the next timer fires. Only Date is faked, so this timer is real.
      // Returning nothing lets the current request through, and later ones get a 503.
      const seal = (): void => {
        toSeal = false;
        a.store.setSealed(true);
        setTimeout(() => a.store.setSealed(false));
      };
      if (when === 'the sign-in') seal();
      network.fault = ({ url, method }) => {
        // Storage and permission requests pass untouched, so the failure comes from the calendar
        // service. A run that is stopped by the seal ends as idle, without a failure, and Connect
        // must not take that for success.
        if (url === 'storage' || method === 'permissions') return;
        return toSeal ? seal() : 503;
      };
      await expect(a.connectCalendar(service)).rejects.toThrow(/503|failed/);
      expect([a.LINKS.account.service(), a.LINKS.phone.service()]).toEqual([null, null]);
    },
  );

  test('nothing runs while the app is sealed', async () => {
    const { a, calendar } = await inStep(service);
    a.store.setSealed(true);
    a.edit('b1', { title: 'Secret' });
    await a.run();
    expect(calendar.only('b1').title).toBe('Brand film');
  });
});

describe('two devices', () => {
  test.each([
    ['reaches the storage', false],
    ['does not reach the storage', true],
  ])('a push whose booking %s is not taken for an edit', async (_, storageDown) => {
    // The changed event is in the calendar before b runs, and in one case the storage doesn't have
    // the matching booking yet. If b took the event for a user's edit, it could send its older
    // version back without the notes.
    const { a, b, calendar } = await inStep('google');
    a.storageDown = storageDown;
    a.edit('b1', { date: onDay(1).start, notes: 'Bring the drone' });
    await a.syncCalendar();
    await b.run();
    a.storageDown = false;
    for (const device of [a, b]) await device.run();
    expect(b.booking()).toMatchObject({ date: onDay(1).start, notes: 'Bring the drone' });
    expect(calendar.only('b1').description).toContain('Bring the drone');
  });

  test('an event that both create at once, in different versions, ends up there once', async () => {
    const { a, b, calendar } = await inStep('google');
    calendar.remove(calendar.only('b1'));
    a.edit('b1', { title: 'Launch' });
    await Promise.all([b.run(), a.run()]);
    // Two events prove that both devices really created one. Without this check the test could
    // pass although the race never happened. The alternating runs afterwards must settle on one
    // event with the newer title.
    expect(calendar.events).toHaveLength(2);
    for (const device of [a, b, a, b]) await device.run();
    expect([b.booking()?.title, calendar.only('b1').title]).toEqual(['Launch', 'Launch']);
  });

  test.each([
    ['Alpha', 'Zulu'],
    ['Zulu', 'Alpha'],
  ])(
    'of two calendar edits (%s, %s) that each pulls before either uploads, the later wins',
    async (...places) => {
      const { a, b, calendar } = await inStep('google');
      // Device a pulls the first place and b the second. The table holds both orders of the names,
      // so a rule that compares the texts instead of the times would fail one of them.
      for (const [turn, device] of [a, b].entries()) {
        calendar.edit(calendar.only('b1'), { location: places[turn] });
        await device.syncCalendar();
      }
      for (const device of [b, a, b]) await device.run();
      expect([a.booking()?.address, calendar.only('b1').location]).toEqual([places[1], places[1]]);
    },
  );

  test('an edit in the calendar is pulled by a device that lacks the edit before it and has changed another field', async () => {
    const { a, b, calendar } = await inStep('google');
    b.edit('b1', { title: 'Launch' });
    calendar.edit(calendar.only('b1'), onDay(1));
    await a.syncCalendar();
    calendar.edit(calendar.only('b1'), onDay(2));
    for (const device of [b, a, b]) await device.run();
    expect(a.booking()).toMatchObject({ title: 'Launch', date: onDay(2).start });
    expect(calendar.only('b1')).toMatchObject({ title: 'Launch', ...onDay(2) });
  });

  test('an edit in the calendar outlasts the version that it changed, which reaches the storage later', async () => {
    const { a, b, calendar } = await inStep('google');
    b.edit('b1', { title: 'Launch', notes: 'Bring the drone' });
    // The title “Launch” reaches the calendar but not the storage, so a sees “Premiere” without
    // knowing what it replaced. When b's version arrives later, it may add its notes but not take
    // the title back.
    b.storageDown = true;
    await b.run();
    calendar.edit(calendar.only('b1'), { title: 'Premiere' });
    await a.run();
    b.storageDown = false;
    for (const device of [b, a]) await device.run();
    expect(a.booking()).toMatchObject({ title: 'Premiere', notes: 'Bring the drone' });
    expect(calendar.only('b1').title).toBe('Premiere');
  });

  test('an event that was edited is not deleted before the edit is pulled', async () => {
    const { a, calendar } = await inStep('google');
    a.edit('b1', { status: 'Cancelled' });
    calendar.edit(calendar.only('b1'), onDay(3));
    a.storageDown = true;
    // With the storage unreadable, the run keeps edited events even if their booking is cancelled.
    // Deleting the event here would lose the new date, which the next run pulls before it deletes
    // the event.
    await a.run();
    expect(a.state).toMatchObject({ status: 'error', error: expect.stringContaining('linked storage') });
    a.storageDown = false;
    await a.run();
    expect([a.booking()?.date, calendar.events, a.state.status]).toEqual([onDay(3).start, [], 'ok']);
  });

  test('an event that was deleted and created again does not undo an edit that was pulled from it', async () => {
    const { a, b, calendar, network } = newWorld('apple', true);
    a.add({ date: DAY });
    for (const device of [a, b, a]) await device.run();
    calendar.edit(calendar.only('b1'), { title: 'Launch' });
    // The edit is pulled, but every write to the phone's calendar is lost. The event is then
    // deleted, and b runs before a gets another turn, so an event that is created again with the
    // old title must not pass for a newer edit.
    network.fault = call => (writesEvent(call) ? 'request lost' : undefined);
    await a.syncCalendar();
    network.fault = () => {};
    calendar.remove(calendar.only('b1'));
    for (const device of [b, a, b]) await device.run();
    expect([b.booking()?.title, calendar.only('b1').title]).toEqual(['Launch', 'Launch']);
  });

  test('a device that cannot read the storage does not bring an outdated version back', async () => {
    const { a, b, calendar } = await inStep('google');
    a.edit('b1', { title: 'Launch' });
    for (const device of [a, a]) await device.run();
    calendar.remove(calendar.only('b1'));
    // Device b still has the old title and no way to learn of the new one. A run without the
    // storage holds back events that may be outdated, instead of creating the deleted event from
    // its old booking.
    b.storageDown = true;
    await b.run();
    await a.run();
    expect([a.booking()?.title, calendar.only('b1').title]).toEqual(['Launch', 'Launch']);
  });

  test('edits wait while the storage cannot be read, and the state says so', async () => {
    const { a, calendar } = await inStep('google');
    calendar.edit(calendar.only('b1'), { title: 'Launch' });
    a.storageDown = true;
    a.add({ id: 'b2' });
    await a.run();
    // New events still go out while the storage is down, hence 2 events. Only the pull waits,
    // because another device's push can't be told from an edit until the storage has been read.
    expect([a.booking()?.title, calendar.events.length]).toEqual(['Brand film', 2]);
    expect(a.state).toMatchObject({ status: 'error', error: expect.stringContaining('linked storage') });
    a.storageDown = false;
    await a.run();
    expect([a.booking()?.title, a.state.status]).toEqual(['Launch', 'ok']);
  });

  test('after a new Connect, a copy that the user has moved does not move the booking', async () => {
    const { a, calendar } = await inStep('apple');
    const sent = calendar.only('b1');
    // The copy starts a week before the original, so choosing the earliest event with this key
    // would move the booking.
    calendar.add(sent.calendarId, { ...sent, ...onDay(-7) });
    a.disconnectCalendar('phone');
    await a.connectCalendar('apple');
    expect([a.booking()?.date, sent.start]).toEqual([DAY, DAY]);
  });

  test('a calendar that was used earlier is overwritten, although the old map comes back from the storage', async () => {
    const { a, calendar, google } = await inStep('microsoft');
    // Switches the account and empties its map directly, without a Connect. The calendar that was
    // used earlier still holds the old title, and on the way back that must be overwritten, not
    // pulled.
    const useAccount = (provider: 'google' | 'microsoft'): boolean =>
      a.store.changeSetting(
        'calSync',
        link => void Object.assign(link, { provider, calendarId: null, events: {} }),
      );
    useAccount('google');
    a.edit('b1', { title: 'Launch' });
    await a.run();
    expect(google.calendar.account.only('b1').title).toBe('Launch');
    useAccount('microsoft');
    await a.run();
    expect([a.booking()?.title, calendar.only('b1').title]).toEqual(['Launch', 'Launch']);
  });
});

describe.each(['google', 'microsoft'] as const)('%s in two time zones', service => {
  async function timedShoot(): Promise<World> {
    const world = await inStep(service);
    world.a.edit('b1', { start: '09:00', end: '17:00' });
    for (const device of [world.a, world.b]) await device.run();
    return world;
  }

  test('a run that is killed after shifting an event shifts no booking', async () => {
    const { a, b, calendar } = await timedShoot();
    a.zone = ABROAD;
    await a.runUntilKilled(writesEvent);
    // The shifted event did reach the calendar before the kill. Device b must recognise it as the
    // same 09:00 in another zone, not as a booking that was dragged.
    expect(calendar.only('b1').start).toBe(at('09:00', ABROAD));
    await b.run();
    expect(b.booking()).toMatchObject({ date: DAY, start: '09:00', end: '17:00' });
  });

  test('a move to another zone survives a later save by a device that has not seen it', async () => {
    const { a, b, calendar } = await timedShoot();
    calendar.edit(calendar.only('b1'), { title: 'Launch' });
    await b.syncCalendar();
    a.zone = ABROAD;
    await a.run();
    // Changing any setting of the link gives b's copy a later save than a's, although b hasn't
    // seen the move to the new zone. Merging the two must not bring the old zone back.
    b.store.changeSetting('calSync', link => void (link.feed = true));
    for (const device of [b, a]) await device.run();
    expect(calendar.only('b1')).toMatchObject({ title: 'Launch', start: at('09:00', ABROAD) });
  });

  test('the device that stayed reads and sends events in the traveller’s zone', async () => {
    const { a, b, calendar } = await timedShoot();
    a.zone = ABROAD;
    await a.run();
    calendar.edit(calendar.only('b1'), { end: at('21:00', ABROAD) });
    await b.run();
    expect(b.booking()).toMatchObject({ date: DAY, start: '09:00', end: '21:00' });
    await a.run();
    expect(calendar.only('b1').end).toBe(at('21:00', ABROAD));
  });

  test('a listing that was requested before a journey shifts no booking', async () => {
    const { a, calendar, network } = await timedShoot();
    calendar.edit(calendar.only('b1'), { title: 'Launch' });
    // The hook is used for its side effect: the zone changes while the listing is on its way. The
    // run compares the zone after the listing with the one it began in, discards the result and
    // starts again.
    network.fault = ({ url }) => (url.includes('/events') ? useZone(ABROAD) : undefined);
    await a.run();
    expect(a.booking()).toMatchObject({ title: 'Launch', start: '09:00', end: '17:00' });
  });
});

describe.each(['google', 'microsoft'] as const)('%s over a bad connection', service => {
  const reply = (world: World, when: (call: Call) => boolean, change: (real: Reply) => Reply): void => {
    const standIn = world[service].calendar;
    // The original method is bound before the spy replaces it; looked up later, it would be the
    // spy calling itself. The real answer is still computed for matching calls, and only the reply
    // is altered.
    const real = standIn.answer.bind(standIn);
    vi.spyOn(standIn, 'answer').mockImplementation(call => (when(call) ? change(real(call)) : real(call)));
  };
  const isListing = ({ method, url }: Call): boolean => method === 'GET' && url.includes('/events');
  const replacing = (from: RegExp, to: string) => (real: Reply) => ({
    ...real,
    body: real.body?.replace(from, to),
  });

  // The bodies carry the field names of both services, so one table serves both. The date pattern
  // replaces month and day, turning 2030-01-02 into 2030-13-45. The paging case adds a pointer to
  // another page before the closing brace, so the listing never ends.
  test.each<[string, (real: Reply) => Reply]>([
    ['a login page', () => ({ status: 200, body: '<html>Sign in for Wi-Fi' })],
    ['half a response', real => ({ ...real, body: real.body?.slice(0, 60) })],
    ['a list of nothing', () => json(200, { items: [null], value: [null] })],
    ['an impossible date', replacing(/\d\d-\d\d(?=T00|")/g, '13-45')],
    [
      'pages without end',
      replacing(/}$/, ',"nextPageToken":"+0=","@odata.nextLink":"https://evil.example/"}'),
    ],
    ['a missing calendar', () => json(404, {})],
    ['a server error', () => json(503, { error: { message: 'Try later' } })],
  ])('%s in place of the listing changes nothing', async (_, change) => {
    const world = await inStep(service);
    const { a, calendar } = world;
    calendar.edit(calendar.only('b1'), { title: 'Launch' });
    // The calendar's edit is still waiting at this point. A bad listing must neither pull it nor
    // overwrite it, nor pass for an empty calendar and have the events created again.
    const before = structuredClone([a.store.db, calendar.events]);
    reply(world, isListing, change);
    await a.run();
    expect([a.store.db, calendar.events]).toEqual(before);
    expect(a.state).toMatchObject({ status: 'error', error: expect.stringMatching(/^(Google|Microsoft) /) });
  });

  test('a run goes on by itself after a rate limit, and ends at once if the calendar is disconnected', async () => {
    const { a, calendar, network } = await inStep(service);
    // The stub needs the real timer, since calling the global one from inside would call the stub
    // again. Waits of exactly 1000 ms are counted and shortened to nothing; other timers keep
    // their length.
    const { setTimeout: later } = globalThis;
    const onWait = vi.fn();
    vi.stubGlobal('setTimeout', (step: () => void, ms?: number) => {
      if (ms === 1000) onWait();
      return later(step, ms === 1000 ? 0 : ms);
    });
    onTestFinished(() => void vi.stubGlobal('setTimeout', later));
    let limited = 3;
    // Refuses three updates and then lets them through. The refusals add up to 7 waits of 1000 ms.
    network.fault = ({ method }) => (method === 'PATCH' && limited-- > 0 ? 429 : undefined);
    a.edit('b1', { title: 'Launch' });
    await a.run();
    expect([calendar.only('b1').title, a.state.status, onWait.mock.calls.length]).toEqual([
      'Launch',
      'ok',
      7,
    ]);

    network.fault = ({ method }) => (method === 'PATCH' ? 429 : undefined);
    a.edit('b1', { title: 'Premiere' });
    // Disconnects during the next wait. The count goes from 7 to 8 and no further, so the run
    // stops at that wait instead of sitting out the rest, and ends as idle rather than as an
    // error.
    onWait.mockImplementationOnce(() => a.disconnectCalendar());
    await a.syncCalendar();
    expect([a.state.status, onWait.mock.calls.length]).toEqual(['idle', 8]);
  });

  test('a description is cut to what the calendar takes', async () => {
    const { a, calendar } = await inStep(service);
    // Each emoji takes two UTF-16 units, so the notes are 10,000 units long. The event must be
    // accepted with the start of the notes intact, not refused as a whole.
    a.edit('b1', { notes: '🎬'.repeat(5000) });
    await a.run();
    expect(a.state.status).toBe('ok');
    expect(calendar.only('b1').description).toContain('🎬🎬');
  });

  test('an update whose response is lost does not come back as an edit after an undo', async () => {
    const { a, calendar, network } = await inStep(service);
    a.edit('b1', { title: 'Typo' });
    // The calendar carries out the update, but the app sees a failure. Unlike after a kill, the
    // run goes on to its end, and it must still remember that “Typo” may have arrived.
    network.fault = ({ method }) => (method === 'PATCH' ? 'reply lost' : undefined);
    await a.run();
    network.fault = () => {};
    a.edit('b1', { title: 'Brand film' });
    await a.run();
    expect([a.booking()?.title, calendar.only('b1').title]).toEqual(['Brand film', 'Brand film']);
  });

  test('an ended sign-in pauses the link, and says so once', async () => {
    const world = await inStep(service);
    // The spy is shared, so calls from earlier tests would spoil the count. The successful runs of
    // inStep have also reset the flag that limits the toast to once.
    remind.mockClear();
    world[service].revoke();
    await world.a.run();
    await world.a.run();
    expect(world.a.state.status).toBe('needs-auth');
    expect(remind.mock.calls).toEqual([[expect.stringContaining(' is paused until you sign in again'), 0]]);
  });

  test.each<[string, (world: World) => void]>([
    ['a disconnect', ({ a }) => a.disconnectCalendar()],
    ['an erase', ({ a }) => a.store.replace(blank())],
  ])('after %s during a run, nothing more is sent or saved', async (_, interrupt) => {
    for (const method of ['GET', 'POST']) {
      const world = await inStep(service);
      const { a, calendar, network } = world;
      for (const id of ['b2', 'b3']) a.add({ id });
      let left = '';
      // Interrupts at the listing in the first round and at the first new event in the second. The
      // request under way still completes, so the calendar ends with 1 event or with 2, and the
      // third is never sent. The database must stay as it was right after the interruption.
      network.fault = call => {
        if (call.method !== method || !call.url.includes('/events')) return;
        interrupt(world);
        left = a.store.serialize();
      };
      await a.syncCalendar();
      expect([a.store.serialize(), a.state.status]).toEqual([left, 'idle']);
      expect(calendar.events.length).toBe(method === 'GET' ? 1 : 2);
    }
  });

  test('a calendar that was deleted is made again, once', async () => {
    const { a, b, calendar } = await inStep(service);
    calendar.removeCalendar(calendar.only('b1').calendarId);
    // Device a makes the new calendar, and b must adopt its id through the storage instead of
    // making a second one.
    for (const device of [a, b, a]) await device.run();
    expect([...calendar.calendars]).toEqual([[calendar.only('b1').calendarId, 'Zarn bookings']]);
  });
});

test('Microsoft answering in UTC moves no booking', async () => {
  const { a, microsoft } = newWorld('microsoft');
  // The service now ignores the requested zone. The second run reads back what the first one sent,
  // so times taken as local would shift the booking there.
  microsoft.calendar.knowsZone = false;
  a.add({ date: '2026-07-01', start: '09:00' });
  await a.run();
  await a.run();
  expect(a.booking()?.start).toBe('09:00');
});

test('the phone passes over calendars that it should not write to, and reads a series by its first event', async () => {
  const { a, calendar, phone } = newWorld('apple');
  // Three calendars share the expected name: one belongs to a Gmail account, one can't be written
  // to, and just the third may be used. The order matters, because taking the first match by name
  // would be wrong.
  const [, , ours] = [
    { source: { type: 2, title: 'Gmail' } },
    { allowsContentModifications: false },
    { source: { type: 2, title: 'iCloud' } },
  ].map(details => {
    const id = calendar.addCalendar('Zarn bookings');
    phone.details.set(id, details);
    return id;
  });
  a.add({ date: DAY });
  await a.run();
  const first = calendar.only('b1');
  expect(first.calendarId).toBe(ours);
  // Both additions keep the id of the first event, as the occurrences of a series do. Neither the
  // one a week later nor the one 1000 days later may move the booking.
  calendar.events.push({ ...first, ...onDay(7) }, { ...first, ...onDay(1000) });
  await a.run();
  expect(a.booking()?.date).toBe(DAY);
});
