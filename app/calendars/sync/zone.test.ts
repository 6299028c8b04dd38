/** Checks that a change of time zone is never taken for an edit. `run.test.ts` covers the ordinary cases. */
import { describe, expect, test, vi } from 'vitest';
import { momentIn } from '../../../test/stand-ins/calendar-account';
import type { Booking, Database } from '../../core/store/model';
import { HOME, loadDevices, useZone, type Device, type World } from '../fixtures/world';

vi.mock('../../core/ui/messages', () => ({ remind: vi.fn() }));

const newWorld = await loadDevices();
const ABROAD = 'America/New_York';
/**
 * January lies far from the clock changes, so a shift in these tests comes from the zones alone.
 */
const SHOOT = { date: '2027-01-20', start: '09:00', end: '17:00' };
/**
 * Gives the moment at which the clocks of a zone show 09:00 on the day of the shoot. For New York
 * that is 14:00 UTC.
 */
const startIn = (zone: string): number => momentIn(`${SHOOT.date}T${SHOOT.start}:00`, zone);

/**
 * Runs the devices in the given order, then once more: `settle(a, b)` runs a, b, a, b. The second
 * round lets a react to what b did after a's first run.
 */
async function settle(...devices: Device[]): Promise<void> {
  for (const device of [...devices, ...devices]) await device.run();
}

describe.each(['google', 'microsoft'] as const)('%s', service => {
  async function inStep(shoot: Partial<Booking> = SHOOT): Promise<World> {
    const world = newWorld(service);
    world.a.add(shoot);
    await settle(world.a, world.b);
    return world;
  }

  test.each([
    ['the same device', 'a', ABROAD],
    ['a new device abroad', 'b', ABROAD],
    ['a new device at home', 'b', HOME],
  ] as const)('a backup from before a journey keeps its times on %s', async (_, name, zone) => {
    const world = newWorld(service);
    const { a, b, calendar, [name]: device } = world;
    // With no storage linked, the calendar is all that the two devices share, so b takes its
    // database from the backup.
    for (const { cloud } of [a, b]) Object.assign(cloud, { adapter: null, status: 'off' });
    a.add(SHOOT);
    await settle(a);
    // The backup is taken before a sends the event from New York, so its sync record is older than
    // the event it is compared with.
    const backup = JSON.parse(a.store.serialize()) as object;
    a.zone = ABROAD;
    await settle(a);

    device.zone = zone;
    device.replaceAll(backup);
    await settle(device);
    expect(device.booking()).toMatchObject(SHOOT);
    expect(calendar.only('b1').start).toBe(startIn(zone));

    // A real edit must still count: one hour later in the calendar turns 09:00 into 10:00.
    calendar.edit(calendar.only('b1'), { start: startIn(zone) + 3_600_000 });
    await device.run();
    expect(device.booking()?.start).toBe('10:00');
  });

  test('a move that another device makes while the listing is on its way shifts no booking', async () => {
    const { a, b, network } = await inStep();
    a.zone = ABROAD;
    network.fault = async ({ url }) => {
      if (!url.includes('/events')) return;
      // The hook removes itself before it runs a. Otherwise a's own request for events would start
      // a again, without end.
      network.fault = () => {};
      await a.run();
      useZone(HOME);
    };
    await settle(b, a);
    expect(b.booking()).toMatchObject(SHOOT);
  });

  test('a move shifts no booking on a device that gets an outdated copy from the storage', async () => {
    const { a, b, calendar, network } = await inStep();
    a.zone = ABROAD;
    // Writes to the storage get lost, so a's move reaches the calendar while b goes on reading the
    // copy from before it.
    network.fault = ({ method }) => (method === 'write' ? 'request lost' : undefined);
    await settle(a, b);
    expect([calendar.only('b1').start, b.booking()]).toEqual([
      startIn(ABROAD),
      expect.objectContaining(SHOOT),
    ]);
  });

  test('an event without a zone is read in the device’s own', async () => {
    const { a, b, calendar, storage } = await inStep();
    const [event, zone] = [calendar.only('b1'), HOME];
    useZone(zone);
    const sent = a.eventOf(a.booking() as Booking);
    const hash = a.hashOf(sent);
    calendar.edit(event, { start: sent.start, end: sent.end, zone: undefined, sent: undefined });
    const calSync = {
      ...a.store.db.calSync,
      events: { b1: { id: event.id, hash, at: Date.now(), day: SHOOT.date } },
    };
    // Both devices and the storage start from the same record. Parsing the text for each store
    // keeps them from sharing objects.
    storage.text = JSON.stringify({ ...a.store.db, calSync });
    for (const { store } of [a, b]) store.replace(JSON.parse(storage.text) as Database);

    await settle(b, a);
    expect([b.booking(), event.zone]).toEqual([expect.objectContaining(SHOOT), undefined]);
    calendar.edit(event, { end: momentIn(`${SHOOT.date}T18:00:00`, zone) });
    await settle(b, a);
    expect(b.booking()).toMatchObject({ ...SHOOT, end: '18:00' });
    expect(event).toMatchObject({ start: startIn(zone), zone });
  });

  // An end before 14:00 falls on the next day, when the clocks change. 21:30 in New York on 30
  // October is 01:30 UTC on the 31st, half an hour after Europe's clocks went back.
  test.each([
    ['the hour that the link’s clocks skip', ABROAD, '2027-03-13', '02:30'],
    ['the hour that the link’s clocks repeat', 'Australia/Sydney', '2027-04-03', '02:30'],
    ['the hour that the reader’s clocks repeat', ABROAD, '2027-10-30', '21:30'],
    ['a repeated hour, under another name for the zone', 'Europe/Jersey', '2027-10-30', '01:30'],
  ])('a finish in %s is kept, and is sent once', async (_, zone, date, end) => {
    const shoot = { date, start: '14:00', end };
    const { a, b, calendar, storage } = await inStep(shoot);
    a.zone = zone;
    await settle(a, b);
    b.edit('b1', { notes: 'Sent from home' });
    await settle(b, a);
    expect(a.booking()).toMatchObject(shoot);

    // The clone is needed because both values are live. Another round must write nothing, or two
    // devices could keep correcting each other.
    const before = structuredClone([storage.writes, calendar.events]);
    await settle(b, a);
    expect([storage.writes, calendar.events]).toEqual(before);
  });
});
