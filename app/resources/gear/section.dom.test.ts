/*
 * Drives the Equipment section in a real browser page, from a seeded database through the rendered
 * DOM and back to the stored records. Each test fills the store with `open`, which also renders
 * into one shared `card`, then clicks or types and checks either the visible text or `db`. The
 * forms and sheets opened by the buttons are looked up on the whole page, not inside `card`.
 * Changes made straight to the store need a `draw` call before the card is read again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, press, texts } from '../../../test/dom';
import { addDays, fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { byId, db, replace, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { blank, type Booking, type Database, type GearItem } from '../../core/store/model';
import '../../styles.css';
import { editKit } from './kit-form';
import { showAll } from './navigation';
import { gear } from './section';
import { serviceNudge } from './service-nudge';

const TODAY = '2026-06-17';
/**
 * Negative numbers give days before `TODAY`, so `day(-2)` is 2026-06-15.
 */
const day = (after: number): string => addDays(TODAY, after);
const card = h('section', { class: 'page-card' });

/**
 * `gear.render` appends to the page it is given, so the card is emptied first. Without that, a
 * second draw would leave two copies of the section.
 */
function draw(): void {
  card.replaceChildren();
  gear.render(card);
}
/** Replaces the database with `data` and renders the section. */
function open(data: Partial<Database>): void {
  // `blank()` comes first in the spread, so a test names only the collections it needs and nothing
  // stays from the test before.
  replace({ ...blank(), ...data });
  draw();
}
/**
 * The name doubles as the id, which lets `cards()` be compared with plain names.
 */
const items = (...names: string[]): GearItem[] => names.map(name => ({ id: name, name, category: 'Lens' }));
/**
 * Books one `cam` unless `fields`, spread last, overrides it.
 */
const booking = (id: string, date: string, fields: Partial<Booking> = {}): Booking => ({
  id,
  date,
  title: id,
  status: 'Confirmed',
  gear: ['cam'],
  ...fields,
});
/**
 * Ids come back in the order shown, so comparisons check the sorting as well as the filtering.
 */
const cards = (): string[] =>
  [...card.querySelectorAll<HTMLElement>('.gear-card')].map(({ dataset }) => dataset.id ?? '');
/**
 * `innerText` follows the layout, so block elements and the line breaks in notes become separate
 * lines. Runs of breaks count as one. A missing element gives one empty string.
 */
const linesOf = (element?: HTMLElement | null): string[] => (element?.innerText ?? '').split(/\n+/);
const text = (selector: string): string | undefined => card.querySelector(selector)?.textContent;

beforeEach(() => {
  // Noon without a zone is local time, which keeps the date equal to `TODAY` in every time zone.
  // Only the clock is mocked here; timers still run.
  vi.setSystemTime(`${TODAY}T12:00`);
  document.body.replaceChildren(card);
  // The chosen view is module state, so it would otherwise carry over from a test that switched to
  // the kits.
  showAll();
});

test('a card shows an item’s details, location and bookings', () => {
  // `Sooner` began two days ago but ends today, so it still counts as booked, while `Over` ended
  // yesterday and becomes the past shoot. The cancelled booking leaves the bag free. Two cameras
  // at $5,400 and a bag at $0 give 3 items worth $10,800.
  open({
    gear: [
      {
        id: 'cam',
        name: 'FX6',
        category: 'cameras',
        qty: 2,
        serial: '501',
        value: 5400,
        location: ' Van ',
        notes: 'Dial\nsticks',
        warranty: day(3),
      },
      { id: 'bag', name: 'Bag', value: 0 },
    ],
    bookings: [
      booking('Later', day(9)),
      booking('Sooner', day(-2), { endDate: TODAY, client: 'Acme', gearQty: { cam: 2 } }),
      booking('Over', day(-1)),
      booking('Off', day(4), { status: 'Cancelled', gear: ['cam', 'bag'] }),
    ],
  });
  // The stored `cameras` is shown under `Camera`, and an item without a category under `Other`.
  expect(texts('h2', card)).toEqual(['Camera', 'Other']);
  const [cam, bag] = card.querySelectorAll<HTMLElement>('.gear-card');
  expect(linesOf(cam)).toEqual([
    'FX6',
    '2 owned · S/N 501 · $5,400 each',
    '📍 Van',
    '2 booked',
    '🔧',
    '✎',
    `⏰ Warranty ends ${fmtShort(day(3))}`,
    `${fmtShort(day(-2))} – ${fmtShort(TODAY)} ×2 — Sooner (Acme)`,
    `${fmtShort(day(9))} — Later`,
    'Used on 1 past shoot',
    'Dial',
    'sticks',
  ]);
  // A value of 0 is shown as $0, not left out as if nothing had been entered.
  expect(linesOf(bag)).toEqual(['Bag', '$0', '📍 Where is it?', 'Free', '🔧', '✎']);
  expect(text('.due')).toBe(`🔧 Due: FX6 (warranty ends ${fmtShort(day(3)).toLowerCase()})`);
  expect(text('.figures')).toBe('3 items · $10,800 total value · 1 booked ahead');
  expect(text('[role=tab][aria-selected=true]')).toBe('Items (3)');
});

test('search and filters narrow the list, and a removed filter hides nothing', async () => {
  // Five items plus the light make six, the number at which the search box appears in this test.
  // With five it is absent, as checked below.
  const gear = items('Zoom', 'Prime', 'Macro', 'Wide', 'Fisheye');
  gear.push({ id: 'Van light', name: 'Van light', category: 'Lighting', location: 'Shelf' });
  Object.assign(gear[0] ?? {}, { location: 'Van', serial: 'Z-1' });
  open({ gear });

  // The search ignores case and looks at more than names: `Zoom` matches through its location,
  // `Van light` through its name.
  await userEvent.type(page.getByRole('searchbox', { name: 'Search equipment' }), 'VAN');
  expect(cards()).toEqual(['Zoom', 'Van light']);
  await press('📍 Van');
  expect(cards()).toEqual(['Zoom']);
  // Filters add up with the search. `Zoom` is the only item left in the van and it is a lens, so
  // adding Lighting leaves nothing.
  await press('Lighting');
  expect(text('.empty')).toBe('No matches.');
  await expect.element(button('Lighting')).toHaveAttribute('aria-pressed', 'true');
  await press('Anywhere');
  // A second press releases the category filter, and the search text alone applies again.
  await press('Lighting');
  expect(cards()).toEqual(['Zoom', 'Van light']);

  // Selects Lighting once more and then deletes the only item in it. The filter no longer has a
  // matching category, so it must not hide the five remaining items.
  await press('Lighting');
  remove('gear', 'Van light');
  draw();
  expect(cards()).toHaveLength(5);
  expect(card.querySelector('.search')).toBeNull();
  // A sixth item brings the search box back, and the old text must not return with it.
  upsert('gear', { id: 'Tele', name: 'Tele' });
  draw();
  expect(cards()).toHaveLength(6);
  await expect.element(page.getByRole('searchbox')).toHaveValue('');
});

test('a kit is saved, shown by category, and duplicated without its shared origin', async () => {
  open({
    gear: [
      { id: 'cam', name: 'FX6', category: 'Camera', value: 1000 },
      { id: 'led', name: 'LED', category: 'lighting', qty: 4, value: 100 },
    ],
  });
  editKit({ name: 'Harbour film', gear: ['cam', 'led'], gearQty: { led: 3 } });
  await press('Save');
  // Writes to the stored kit directly, giving the original a `shared` origin that the copy must
  // lose.
  Object.assign(db.kits[0] ?? {}, { shared: { by: 'Jo' }, notes: 'Tape' });
  showAll('kits');
  draw();
  await press('Duplicate Harbour film');
  draw();
  const [kit, copy] = db.kits;
  expect(copy).toMatchObject({ name: 'Harbour film (copy)', gear: ['cam', 'led'], gearQty: { led: 3 } });
  expect(copy).not.toHaveProperty('shared');
  expect(copy?.id).not.toBe(kit?.id);
  // The first kit card is the original. One camera and three of the four lights make 4 items,
  // worth 1000 + 3 × 100 = $1,300.
  expect(linesOf(card.querySelector('.kit-card'))).toEqual([
    'Harbour film',
    '4 items · $1,300',
    '⧉',
    '✎',
    'Camera: FX6',
    'Lighting: LED ×3',
    'Tape',
  ]);
});

test('the location form moves an item, unless it was deleted meanwhile', async () => {
  open({ gear: [{ id: 'cam', name: 'FX6', location: 'Van' }] });
  const move = async (to: string): Promise<void> => {
    await press('Where FX6 is');
    await page.getByLabelText('Where it is').fill(to);
  };
  // The spaces around the place are trimmed before it is saved.
  await move('  With Jo ');
  await press('Save');
  await expect.element(page.getByText('FX6: With Jo')).toBeVisible();
  await move('');
  await press('Save');
  await expect.element(page.getByText('Place cleared')).toBeVisible();
  expect(byId('gear', 'cam')?.location).toBe('');
  await move('Shelf');
  // The item disappears while its form is still open. Saving must not bring it back.
  remove('gear', 'cam');
  await press('Save');
  expect(db.gear).toEqual([]);
});

test('the service log lists entries newest first and updates the firmware version', async () => {
  // `polish` isn't a known kind, so the row falls back to the label for `other`. The cost of 0
  // must still be shown.
  const log = [{ id: 'old', date: '2020-05-01', kind: 'polish', cost: 0, note: 'By Jo' }];
  open({ gear: [{ id: 'cam', name: 'FX6', firmware: '1.0', serviceEvery: 12, log }] });
  await press('Service log for FX6');
  const sheet = page.getByRole('dialog', { name: 'Service log: FX6' });
  await expect.element(sheet.getByText('📝 Other')).toBeVisible();
  await expect.element(sheet.getByText(`${fmtShort('2020-05-01')} · $0 · By Jo`)).toBeVisible();

  const entry = async (firmware: string): Promise<void> => {
    await press('+ Log an entry');
    await page.getByLabelText('Firmware now (optional)').fill(firmware);
    await press('Save');
  };
  // An empty firmware field means "unchanged", so the version stays at 1.0.
  await entry('');
  expect(byId('gear', 'cam')?.firmware).toBe('1.0');
  await entry('2.0');
  // Entries are stored in the order they were added, with the new ones at the end. Only the sheet
  // reverses them.
  expect(byId('gear', 'cam')).toMatchObject({
    firmware: '2.0',
    log: [{ id: 'old' }, { date: TODAY, kind: 'service', cost: '' }, { date: TODAY, note: '' }],
  });
  await expect.element(sheet.getByText(/^Next service due .* · firmware 2\.0$/)).toBeVisible();

  vi.spyOn(window, 'confirm').mockReturnValueOnce(true);
  // With the newest entry first, the last button belongs to the one from 2020.
  await button(/^Remove entry/)
    .last()
    .click();
  await expect.element(sheet.getByText('📝 Other')).not.toBeInTheDocument();
  expect(byId('gear', 'cam')?.log).toHaveLength(2);
});

test('the reminder appears every third day for an overdue service, and never for one due soon', async () => {
  vi.useFakeTimers();
  const reminders = async (): Promise<number> => {
    serviceNudge();
    // The reminder is delayed by 2500 ms, so the fake clock must advance that far before its toast
    // can be counted.
    await vi.advanceTimersByTimeAsync(2500);
    const shown = document.querySelectorAll('.toast');
    // Removing the toasts makes the next call count only its own.
    for (const toast of shown) toast.remove();
    return shown.length;
  };
  try {
    // A timestamp left in storage by an earlier run could suppress the first reminder.
    localStorage.removeItem('huvo-service-nudge');
    // Bought on 28 May with a one-month interval, this item is due on 28 June. That is 11 days
    // ahead, so it is only due soon.
    open({ gear: [{ id: 'a', serviceEvery: 1, purchased: day(-20) }] });
    expect(await reminders()).toBe(0);
    // Bought on 18 April, this one was due on 18 May. The first call reminds and stores the time,
    // and the second falls within the three days.
    upsert('gear', { id: 'b', serviceEvery: 1, purchased: day(-60) });
    expect([await reminders(), await reminders()]).toEqual([1, 0]);
    vi.setSystemTime(Date.now() + 3 * 86_400_000);
    expect(await reminders()).toBe(1);
  } finally {
    // Runs even when an assertion fails, so that fake timers can't stall whatever runs next.
    vi.useRealTimers();
  }
});
