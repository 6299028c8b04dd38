/*
 * Checks what crew, contact and equipment links carry, and when no link is made at all. The crew
 * tests fill the store with `replace` first, because `crewSnapshot` and `crewLink` take their
 * content from the stored booking, even where it differs from the one passed in. One test goes the
 * whole way, from the store through `crewLink` and back through `readShared`. The others look at a
 * snapshot on its own, or at a refusal.
 */
import { expect, test } from 'vitest';
import { db, replace } from '../../core/store/database';
import { blank, type Booking, type Database } from '../../core/store/model';
import { ONE_DAY, scene, shoots } from '../../paperwork/callsheet/fixtures/shoots';
import { readShared } from '../documents/read';
import { contactSnapshot } from './contact-share';
import { PARTS, type CrewLinkParts } from './crew-parts';
import { crewLink, crewSnapshot } from './crew-snapshot';
import { selectedGear } from './gear-choice';
import { gearLink, gearSnapshot } from './gear-snapshot';

const allParts = (on: boolean): CrewLinkParts =>
  Object.fromEntries(PARTS.map(({ key }) => [key, on])) as CrewLinkParts;

test('no price, rate, budget, value or private note reaches a crew link', () => {
  const [word, price] = ['SECRET', 987_654];
  const money = { number: word, notes: word, deposit: price, lines: [{ id: 'l', desc: word, price }] };
  const booking: Booking = {
    ...ONE_DAY,
    type: 'template',
    notes: word,
    hires: [{ id: 'h', name: 'Cleo', rate: price, days: price, notes: word }],
    rentals: [{ id: 'r', item: 'Dolly', from: word, cost: price }],
    licences: [{ id: 'l', title: word, cost: price }],
    deliverables: [{ id: 'd', name: 'Hero film', link: word }],
    extraChecks: [{ id: 'c', stage: 'prep', text: word }],
    board: { list: [scene('1', { notes: word }), { id: 'b', type: 'break' }, scene('2', { set: word })] },
    quote: money,
    invoice: money,
    budget: { lines: [{ id: 'b', desc: word, rate: price, actual: price }] },
  };
  const data = shoots(booking);
  replace({
    ...data,
    profile: { ...data.profile, bio: word },
    billing: { updatedAt: 1, dayRate: price, payment: word },
    projectTemplates: [{ id: 'template', name: word, base: 'event' }],
    crew: data.crew.map(person => ({ ...person, rate: price, notes: word, link: word })),
    gear: data.gear.map(item => ({ ...item, value: price, serial: word, notes: word, location: word })),
    venues: data.venues.map(venue => ({ ...venue, notes: word, permitNotes: word, contact: word })),
  });
  // With `made` fixed at 0, its digits can't contain 987654 by chance.
  const json = JSON.stringify({ ...crewSnapshot(booking, allParts(true)), made: 0 });
  // Without this match, a snapshot that dropped everything would pass the next check.
  expect(json).toMatch(/Event.*Old Mill.*Ana Ruiz.*Cleo.*Roastery.*Main camera.*Hero film/);
  expect(json).not.toMatch(new RegExp(`${word}|${price}`));
});

test('a crew link is read back as the booking is stored now', async () => {
  // The leading break ends a first day that has no scenes. That day isn't sent but still counts,
  // so the remaining one is day 2, dated 2031-06-11.
  const list = [{ id: 'empty-day', type: 'break' } as const, ...(ONE_DAY.board?.list ?? [])];
  replace(shoots({ ...ONE_DAY, title: 'Renamed', endDate: '2031-06-11', board: { list } }));
  // `toMatchObject` ignores extra keys in objects but compares array lengths, so there must be
  // exactly three crew members, one contact and one day of scenes.
  expect(await readShared(await crewLink(ONE_DAY, allParts(true)))).toMatchObject({
    ref: 'one',
    title: 'Renamed',
    endDate: '2031-06-11',
    producer: 'Mara Lind · Lind Films · 07700 900100',
    call: { general: '07:30', wrap: '18:00', breaks: '30 min approved · agreed by e-mail' },
    location: { address: '4 Mill Lane, Bristol' },
    crew: [
      { name: 'Ana Ruiz', call: '07:00' },
      { name: 'Ben Okafor', call: '07:30' },
      { name: 'Cleo Marsh' },
    ],
    contacts: [{ name: 'Priya Shah' }],
    kit: [{ qty: 1 }, { name: 'Panel', cat: 'Lighting', qty: 3 }, { name: 'Sandbag' }],
    scenes: [
      {
        n: 2,
        date: '2031-06-11',
        pages: '1 5/8',
        items: [{ tod: 'DAY', pages: '1 3/8' }, { banner: 'Company move' }, { kind: 'sb-ext-night' }],
      },
    ],
  });
});

test('unticked parts are not in the link, and the practice job has no ref', () => {
  replace(shoots({ ...ONE_DAY, practice: true }));
  // The practice flag is set only in the store, so the empty `ref` below also shows that the
  // stored booking is read.
  const doc = crewSnapshot(ONE_DAY, allParts(false));
  expect(Object.keys(doc).sort().join(' ')).toBe(
    'by call date end endDate kind location made producer ref schedule start title type v',
  );
  expect([doc.location.rules, doc.ref]).toEqual(['', '']);
});

test('a booking with a mistyped year is not made into a link that nobody can open', async () => {
  replace(shoots({ ...ONE_DAY, date: '0031-06-10' }));
  await expect(crewLink(ONE_DAY, allParts(true))).rejects.toThrow('start date');
});

test('a contact card leaves out what is empty or private', () => {
  const profile = { ...blank().profile, name: ' Ana ', title: ' ', bio: 'About me' };
  expect(contactSnapshot(profile)).toEqual({ v: 1, kind: 'contact', name: 'Ana' });
});

const EQUIPMENT: Database = {
  ...blank(),
  gear: [
    { id: 'panel', name: 'Panel', category: 'Lighting', qty: '3', value: 0, log: [{ id: 's', cost: 80 }] },
    { id: 'bag', name: 'Bag', qty: 1, serial: '' },
    { id: 'cam', name: 'Camera', category: 'Camera', shared: { by: 'Sam' } },
  ],
  kits: [
    { id: 'lights', name: 'Lights', gear: ['bag', 'deleted', 'panel'], gearQty: { panel: 2 } },
    { id: 'gone', name: 'Gone', gear: ['deleted'] },
  ],
};

test('an equipment list is sorted, and its kits point into it', () => {
  replace(structuredClone(EQUIPMENT));
  const picked = new Set<string>();
  const whole = gearSnapshot(selectedGear({ scope: 'all', kitId: 'lights', picked }));
  // Camera comes before Lighting, and the item without a category comes last. The quantity '3'
  // becomes a number. A quantity of 1 and an empty serial are left out, but a value of 0 stays.
  expect(whole.items).toEqual([
    { ref: 'cam', name: 'Camera', category: 'Camera' },
    { ref: 'panel', name: 'Panel', category: 'Lighting', qty: 3, value: 0 },
    { ref: 'bag', name: 'Bag' },
  ]);
  // Each pair is a position in `items` and a quantity: the bag is at 2, once, and the panel at 1,
  // twice, as `gearQty` says. The id `deleted` is skipped, and the kit `gone`, which holds nothing
  // else, is dropped.
  expect(JSON.stringify(whole.kits)).toBe('[{"ref":"lights","name":"Lights","items":[[2,1],[1,2]]}]');
  // Now the list holds only this kit's gear, so the positions change: the panel is at 0, the bag
  // at 1.
  const kit = gearSnapshot(selectedGear({ scope: 'kit', kitId: 'lights', picked }));
  expect([kit.title, JSON.stringify(kit.kits[0]?.items)]).toEqual(['Lights', '[[1,1],[0,2]]']);
});

test.each([
  ['packed', () => btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(300))))],
  ['unpacked', () => 'é'.repeat(1000)],
])('a list that the recipient would refuse for its %s size is not made into a link', async (_, notes) => {
  // `notes()` runs for each item, because one random text repeated 1600 times would compress well.
  const items = Array.from({ length: 1600 }, (_, i) => ({ id: `g${i}`, name: 'Cable', notes: notes() }));
  await expect(gearLink({ items, kits: db.kits })).rejects.toThrow('Share it in parts');
});
