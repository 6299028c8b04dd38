/*
 * Renders the bookings section in a real browser and reads the booking page's text back from it.
 * Each test starts with a blank store and a new card; `open` saves a booking and navigates to its
 * page. A store subscription redraws the card after a change, so a test can alter a record and
 * look again without rendering by hand. The exception is the test of a damaged block, which draws
 * the page directly.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { texts } from '../../../test/dom';
import { fmtLong, fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { byId, changeRecord, replace, subscribe, upsert } from '../../core/store/database';
import { blank, type Booking, type SceneStrip } from '../../core/store/model';
import { redrawKeeping } from '../../core/ui/redraw';
import '../../styles.css';
import '../fixtures/plugged';
import { end, scene } from '../fixtures/strips';
import { go, openBooking } from '../navigation';
import { bookings } from '../section';
import { detail } from './page';

let card: HTMLElement;
let stop: () => void;
const render = (): void => void bookings.render(card);

// The store is emptied and the card is in the document before the first render. The subscription
// comes last, so that it serves only the changes the test itself makes.
beforeEach(() => {
  replace(blank());
  card = h('section', { class: 'page-card' });
  document.body.replaceChildren(card);
  render();
  // Redraws through redrawKeeping rather than plain render, because a test below expects the focus
  // to survive a tick.
  stop = subscribe(() => redrawKeeping(card, render));
});
// Unsubscribes before the page is emptied, so that no later change draws into a card that has left
// the document.
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

const open = (fields: Partial<Booking> = {}): void => {
  // The given fields come last and can override the defaults, as the type or the date.
  upsert('bookings', { id: 'b', title: 'Harbour film', date: '2026-03-03', type: 'brand', ...fields });
  openBooking('b');
};
const block = (id: string) => page.elementLocator(card.querySelector(`#${id}`)!);

test('the summary says what, when, for whom and where', () => {
  // Only the stakeholders' addresses belong in the summary: Dana's name is given here but is not
  // expected below.
  open({
    endDate: '2026-03-05',
    start: '08:00',
    end: '18:00',
    status: 'In post',
    editDays: [{ date: '2026-03-10', start: '09:00' }, { date: '2026-03-11' }],
    shared: { at: 1_770_000_000_000, by: 'Mia' },
    stakeholders: [{ name: 'Dana', email: 'dana@acme.example' }, { email: 'ola@acme.example' }],
    client: 'Acme',
    address: 'Pier 4\nHarwich',
  });
  // Formatted in the same way as on the page, because the result depends on the browser's language
  // and time zone.
  const added = new Date(1_770_000_000_000).toLocaleDateString();
  expect(texts('.hero > *')).toEqual([
    'Harbour film',
    'In post',
    `${fmtLong('2026-03-03')} → ${fmtLong('2026-03-05')} · 08:00 – 18:00 · Brand / commercial`,
    `✂ Edit days: ${fmtShort('2026-03-10')} 09:00, ${fmtShort('2026-03-11')}`,
    `🔗 Shared by Mia · added ${added}`,
    '✉ dana@acme.example, ola@acme.example',
    '🏢 Acme',
    '📍 Pier 4, Harwich',
  ]);
  // The line break in the address has become a comma and a space, which the link carries as
  // %2C%20.
  expect(card.querySelector('.hero a')).toHaveProperty(
    'href',
    expect.stringContaining('query=Pier%204%2C%20Harwich'),
  );
});

test('a block that can’t be rendered leaves the others in place', () => {
  // Keeps the expected error out of the test output. The spy is restored when the test ends, even
  // if an assertion fails.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  // No stored booking looks like this: it stands for a fault that nobody has thought of.
  const deliverables = [
    {
      id: 'd',
      // Throws when the deliverables block reads the name, that is, in the middle of rendering.
      get name(): string {
        throw new Error('broken');
      },
    },
  ];
  const booking: Booking = { id: 'b', title: 'Harbour film', date: '2026-03-03' };
  // Drawn through detail without the store. The spread passes the same array on, so the getter is
  // still in place when the block reads it.
  card.replaceChildren(detail({ ...booking, deliverables }, go));
  expect(texts('.warn p', card)).toEqual([
    '“Deliverables” can’t be shown, because something in it is damaged.',
  ]);
  expect(texts('h1, h2', card)).toEqual(
    expect.arrayContaining(['Harbour film', 'People', 'Media & backups']),
  );
});

test('an empty booking shows a hint in each block', () => {
  open();
  // The title, the status pill and the line with the date. The other lines need data that this
  // booking lacks.
  expect(texts('.hero > *')).toHaveLength(3);
  // Each text is cut after 34 characters, so the heading and the start of the hint are checked but
  // not its full wording.
  expect(texts('#bk-people section').map(words => words.slice(0, 34))).toEqual([
    'Stakeholders (0)No stakeholders ad',
    'Crew (0)No crew assigned: Edit the',
    'Hires (0)People hired in for this ',
  ]);
  expect(texts('#bk-kit :is(h2, .block-card > *)')).toEqual([
    'Equipment (0)',
    'No equipment selected.',
    'Open equipment list →',
    'Rented (0)+ Add rented item',
  ]);
});

test('equipment is counted in units, priced, and warned about where another job takes it too', () => {
  for (const [id, category, qty] of [
    ['light', 'Lighting', 3],
    ['lens', 'Lens', 1],
    ['flag', 'Lighting', 9],
    ['tape', '', 1],
  ] as const)
    upsert('gear', { id, name: id, category, qty, value: 100 });
  upsert('kits', { id: 'k', name: 'Interview set' });
  // Both bookings take two lights through this shared gearQty. The id gone has no record and must
  // not count.
  const job = { gear: ['light', 'lens', 'flag', 'gone', 'tape'], gearQty: { light: 2 } };
  upsert('bookings', { id: 'other', title: 'Car launch', date: '2026-03-03', ...job, gear: ['light'] });
  open({ ...job, kits: ['k', 'gone'] });
  // Two lights and one each of lens, flag and tape make 5 units, at 100 each 500. The two jobs
  // need 2 + 2 = 4 lights but only 3 exist, so that item clashes. The flag moves up beside the
  // light because they share a category, and the tape without one falls under “Other”.
  expect(texts('#bk-kit :is(h2, .block-card > :not(section, .row-actions))')).toEqual([
    'Equipment (5)',
    'Kits: Interview set',
    '⚠ 1 item is also booked on another job that overlaps these dates.',
    'Lightinglight ×2 ⚠ also on: Car launchflag',
    'Lenslens',
    'Othertape',
    'Kit value on this shoot: $500',
  ]);
  // Four lights cover both jobs, so the warning and the mark on the row must go.
  changeRecord('gear', 'light', item => void (item.qty = 4));
  expect(texts('#bk-kit .warn, #bk-kit .clash')).toEqual([]);
});

test('an equipment name that is one long word wraps inside its card', () => {
  // 400 characters without a space, so the line can break only inside the word.
  upsert('gear', { id: 'cable', name: 'Kabel'.repeat(80) });
  open({ gear: ['cable'] });
  const right = (selector: string): number => card.querySelector(selector)!.getBoundingClientRect().right;
  expect(right('.gear-lines span')).toBeLessThanOrEqual(right('#bk-kit'));
});

test('the page summarises the board, and warns about imported scenes until they are checked', async () => {
  const deck = (id: string): SceneStrip => scene(id, { scene: id, ie: 'INT', set: 'DECK', eighths: 4 });
  // The strip between the two scenes closes a shooting day. Scene 1 is therefore scheduled and
  // scene 2 is left over, and 4 + 4 eighths make the one page expected below.
  open({
    board: { list: [deck('1'), end('x'), deck('2')] },
    shots: [{ id: 's', text: 'Ropes', scene: '2' }],
    shotImportReview: { at: 1_770_000_000_000, scenes: 2 },
  });
  await expect
    .element(page.getByText('2 scenes · 1 page · 1 shooting day · 1 not scheduled yet'))
    .toBeVisible();
  await expect.element(page.getByText('Scene 2 · DECK')).toBeVisible();
  await expect.element(page.getByText(/^⚠ 2 scenes came from/)).toBeVisible();
  await page.getByRole('button', { name: 'Checked' }).click();
  expect(texts('#bk-shots .warn')).toEqual([]);
  // The key itself must be gone: a property left behind as undefined would still fail this check.
  expect(byId('bookings', 'b')).not.toHaveProperty('shotImportReview');
});

test('the work fold stays open after a tick, shows progress, and is removed on a cancelled booking', async () => {
  open({ status: 'Confirmed' });
  const work = block('bk-work');
  await work.getByText('Confirmed 0/6').click();
  // The tick is saved and redraws the whole page, so both the open fold and the focus on the
  // checkbox have to be carried over to new elements.
  await work.getByRole('checkbox', { name: 'Deposit received' }).click();
  await expect.element(page.getByText('Confirmed 1/6')).toBeVisible();
  await expect.element(page.getByRole('checkbox', { name: 'Deposit received' })).toHaveFocus();

  await page.getByRole('button', { name: 'Open: Crew asked and confirmed' }).click();
  // The arrow of a checklist line moves the focus to the block it names, here through the crew
  // handler of the page.
  expect(document.activeElement?.id).toBe('bk-crew');
  // A cancelled booking has no workflow, and with no other blocks to hold the fold is left out
  // altogether.
  changeRecord('bookings', 'b', booking => void (booking.status = 'Cancelled'));
  expect(document.getElementById('bk-work')).toBeNull();
});

test('the back button leads to the day the page was opened from, while the booking is on that day', async () => {
  open({ editDays: [{ date: '2026-03-10' }] });
  const back = (): string | undefined => texts('.back-btn')[0];
  expect(back()).toBe(`‹ ${fmtShort('2026-03-03')}`);
  // Changes only the remembered day and leaves the booking open. The 10th is one of its edit days,
  // so Back follows.
  go({ day: '2026-03-10' });
  expect(back()).toBe(`‹ ${fmtShort('2026-03-10')}`);
  // Without the edit day the booking is no longer on the 10th, and Back returns to the booking's
  // own date.
  changeRecord('bookings', 'b', booking => void (booking.editDays = []));
  expect(back()).toBe(`‹ ${fmtShort('2026-03-03')}`);
});

test('applying a template adds only the missing items', async () => {
  upsert('projectTemplates', { id: 'tpl', name: 'Car shoot', shots: 'Wheels' });
  open();
  expect(texts('.bk-tools-more button')).toEqual(['📐 Save as template']);
  // Turns the template's id into the booking's type, which is what makes the apply button appear.
  changeRecord('bookings', 'b', booking => void (booking.type = 'tpl'));
  const apply = page.getByRole('button', { name: '↻ Apply template items' });
  await apply.click();
  await expect.element(page.getByText('1 item added from the template')).toBeInTheDocument();
  // The item from the first press is there now, so the second must add nothing.
  await apply.click();
  await expect.element(page.getByText('Nothing missing from the template')).toBeInTheDocument();
});
