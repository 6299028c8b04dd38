/*
 * Drives the call sheet page and the "Call sheets" list in a real browser, through the buttons and
 * fields that a user would press. Before each test a fresh card is drawn, and a store subscription
 * redraws it after every reported change, so the tests also cover what a redraw does to focus and
 * to a half-typed draft. Most tests call `open` to fill the store and show the sheet of booking
 * "one", act on the page, and then compare the stored sheet, the status line and the toasts. The
 * open draft is module state shared between tests, so the cleanup has to cancel it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, checkbox, find, press, pressNow, texts, toasts } from '../../../test/dom';
import { bookings } from '../../bookings/fixtures/plugged';
import { go, viewState, openBooking } from '../../bookings/navigation';
import { addDays, todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { byId, changeRecord, replace, subscribe } from '../../core/store/database';
import { blank, type Booking, type CallSheet } from '../../core/store/model';
import { redrawKeeping } from '../../core/ui/redraw';
import { standInForecast } from '../../field/fixtures/forecast-service';
import '../../styles.css';
import { plug } from '../plug';
import { ONE_DAY, shoots } from './fixtures/shoots';
import { cancelEdit } from './editor';
import { isEditing } from './open-draft';
import { callSheetHtml, markSent } from './send';

plug();

let card: HTMLElement;
let stop: () => void;
let leaveSection: (() => void) | void;
/**
 * Keeps what the latest render returned, so that a test can leave the section the way the app
 * does, by calling it.
 */
const render = (): void => void (leaveSection = bookings.render(card));

beforeEach(async () => {
  await page.viewport(1280, 800);
  card = h('section', { class: 'page-card' });
  document.body.replaceChildren(card);
  viewState.view = 'month';
  render();
  stop = subscribe(() => redrawKeeping(card, render));
});
// The subscription ends first, so the steps after it can't redraw the card. `cancelEdit` drops a
// draft that a test left open, which would otherwise reach the next test. `share` is deleted by
// hand because `stubShare` defines it directly on `navigator`, where restoring the mocks doesn't
// undo it.
afterEach(() => {
  stop();
  cancelEdit();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  Reflect.deleteProperty(navigator, 'share');
});

/**
 * Fills the store with two bookings on the same date; "other" is there to be switched to. `fields`
 * are merged one level deep, so a `callSheet` given here replaces the whole fixture sheet, and a
 * test that wants to keep the rest must spread `ONE_DAY.callSheet` itself.
 */
async function open(fields: Partial<Booking> = {}): Promise<void> {
  replace(shoots({ ...ONE_DAY, ...fields }, { id: 'other', title: 'Other', date: ONE_DAY.date }));
  openBooking('one', { view: 'callsheet' });
  await expect.element(button(/Edit sheet/)).toBeVisible();
}
/**
 * Reads the store afresh at each call, so it can be polled. What it returns is the saved sheet,
 * not the open draft.
 */
const sheet = (): CallSheet => byId('bookings', 'one')?.callSheet ?? {};
const status = (): string => find('.status-line').textContent;
const lunch = page.getByLabelText('Lunch');
const weather = page.getByPlaceholder('e.g. 14°C');
const clipboard = () => vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
/**
 * `stubShare(undefined)` hides a share function that the browser has. The property must be
 * configurable, or the cleanup couldn't delete it.
 */
const stubShare = (share: unknown): void =>
  void Object.defineProperty(navigator, 'share', { value: share, configurable: true });

test('the sheet is edited in place, and a change from elsewhere leaves the draft alone', async () => {
  await open({ callSheet: { ...ONE_DAY.callSheet, include: { kit: false } } });
  expect(texts('.cs-sec h4')).not.toContain('Kit');
  await press(/Edit sheet/);
  // Kit is switched off, yet it is listed while editing, so that it can be switched on again.
  expect(texts('.cs-sec h4')).toContain('Kit');
  await expect.element(page.getByLabelText('Wrap')).toHaveValue('');

  await lunch.fill('13:15');
  await checkbox('Contacts').click();
  await page.getByLabelText('Ben Okafor call time').fill('06:45');
  await button('Remove line').first().click();
  await press('+ Add line');
  await page.getByLabelText('What happens').last().fill('Drone');
  // Changes the booking between two halves of one typed text. The redraw must keep the focus and
  // the draft, or " shots" would not end up behind "Drone".
  changeRecord('bookings', 'one', booking => void (booking.client = 'Quay Coffee'));
  await userEvent.keyboard(' shots');
  await press('+ Add line');
  // Still 2: neither the edits nor the change of client has saved the draft. Done then makes it
  // version 3.
  expect(sheet().version).toBe(2);

  await press('✓ Done');
  // Two lines were added but one shows up: the second stayed blank and is dropped on saving, which
  // leaves three lines. Lines without a time show "—" and come before the timed one.
  expect(texts('.cs-schedule td')).toEqual(['—', 'Pick up keys', '—', 'Drone shots', '07:30', 'Crew call']);
  expect(texts('.cs-crew td:nth-child(3)')).toEqual(['07:00', '06:45', '07:30']);
  expect(texts('.cs-sec h4')).toEqual(['Location', 'Schedule', 'Scenes', 'Crew', 'Day notes']);
  expect([sheet().lunch, sheet().schedule?.length, status()]).toEqual(['13:15', 3, '📝 Draft · v3']);
  // Done and "Edit sheet" share the focus key `cs-edit`, so the focus passes from one to the other
  // in the redraw.
  await expect.element(button(/Edit sheet/)).toHaveFocus();
});

test('a new line is added to the day of the line above it', async () => {
  // The only line is on the second of three days, so a new line that took the first or last day of
  // the shoot would fail here.
  const schedule = [{ id: 'a', date: '2031-06-11', time: '09:00', item: 'Day two' }];
  await open({ endDate: '2031-06-12', callSheet: { schedule } });
  await press(/Edit sheet/);
  await press('+ Add line');
  await expect.element(page.getByLabelText('Date').last()).toHaveValue('2031-06-11');
});

test('only the user is told to add people and a name', async () => {
  await open({ crew: [], hires: [] });
  const advice = 'Add people on the booking';
  expect(find('.cs-paper').textContent).toContain(`No crew assigned yet. ${advice}`);
  // The advice is for the person who can edit the booking. The HTML that is sent out must not
  // carry it.
  expect(callSheetHtml(byId('bookings', 'one')!)).not.toContain(advice);
  expect(document.querySelector('.warn')).toBeNull();
  // A blank profile has neither a name nor a business, and the page warns when both are missing.
  replace({ ...shoots(ONE_DAY), profile: blank().profile });
  await expect.poll(() => find('.warn').textContent).toContain('Your name isn’t on this call sheet yet');
});

test('phone numbers and addresses on the sheet can be tapped, and other figures can’t', async () => {
  // The date with a time and the coordinates are made of digits and separators like a phone
  // number, and must stay plain text. The two mail addresses have a comma and no space between
  // them, and must still become two links.
  const notes = 'Meet on 10.06.2031 10:00 at 51.5074456, -0.1277653. Ask max@example.com,zoe@example.com';
  await open({ notes });
  const links = [...document.querySelectorAll<HTMLAnchorElement>('.cs-paper a')].map(({ href }) => href);
  expect(links).toEqual([
    expect.stringContaining('maps'),
    'tel:07700900201',
    'mailto:ana@example.com',
    'mailto:cleo@example.com',
    'tel:07700900300',
    'tel:07700900100',
    'tel:07700900999',
    'mailto:max@example.com',
    'mailto:zoe@example.com',
  ]);
});

test('two numbers in one phone field are two links, and one in Arabic digits can be dialled', async () => {
  const hires = [
    { id: 'kim', name: 'Kim', phone: '07700 900400 / 020 7946 0018' },
    { id: 'omar', name: 'Omar', phone: '٠٧٧٠٠ ٩٠٠٥٠٠' },
  ];
  await open({ crew: [], hires });
  const links = [...document.querySelectorAll<HTMLAnchorElement>('.cs-crew a')].map(({ href }) => href);
  // The slash separates two numbers, while the spaces inside a number are dropped. Arabic digits
  // become Latin ones in the `tel:` link.
  expect(links).toEqual(['tel:07700900400', 'tel:02079460018', 'tel:07700900500']);
});

// Each case leaves by another route: a new view, another booking, the section being torn down, and
// the page being unloaded. All four must commit the draft once, from version 2 to 3.
test.each<[string, () => unknown]>([
  ['another view', () => go({ view: 'strips' })],
  ['another booking’s sheet', () => go({ id: 'other' })],
  ['another section', () => [leaveSection?.(), card.remove()]],
  ['another site', () => dispatchEvent(new Event('pagehide'))],
])('leaving for %s saves what is still being typed', async (_, leave) => {
  await open();
  await press(/Edit sheet/);
  // Types at the end of the existing text and leaves the field focused, so the save can't depend
  // on the field losing focus first.
  await userEvent.type(weather, ', windy');
  leave();
  await expect.poll(sheet).toMatchObject({ weather: '14°C, showers, windy', version: 3 });
  // The inputs must be gone as well as the draft, since a page brought back from the browser's
  // cache would otherwise show fields of a closed editor.
  expect([isEditing(), document.querySelector('.cs-in')]).toEqual([false, null]);
});

test('hiding the app saves the draft before any other listener runs', async () => {
  await open();
  await press(/Edit sheet/);
  await weather.fill('Fog');
  let seenByLock;
  // Stands in for the lock. It listens on `document` without capture, so a capturing listener on
  // the window runs before it and must have saved "Fog" by then.
  document.addEventListener('visibilitychange', () => (seenByLock = sheet().weather), { once: true });
  // The listener that saves checks `document.hidden`, so the event alone would do nothing.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
  expect(seenByLock).toBe('Fog');
  await press('Cancel');
  // Cancel also takes back what the background save had stored: the sheet equals the one from
  // before editing.
  expect(sheet()).toEqual(ONE_DAY.callSheet);
});

/**
 * Returns a function, so the rejected promise is created when the button calls it and not while
 * the table of cases is being built.
 */
const refuse = (name: string) => () => Promise.reject(new DOMException('', name));
const MARKED = 'Marked: call sheet sent';

// Each case gives a name, the button to press, the setup and the toasts in order. A refused or
// absent share falls back to copying the text, which counts as sent. A print that throws or a
// refused clipboard does not.
test.each<[string, RegExp, () => unknown, string[]]>([
  ['printing', /Print/, () => vi.spyOn(window, 'print').mockReturnValue(), [MARKED]],
  [
    'a print that can’t open',
    /Print/,
    () =>
      vi.spyOn(window, 'print').mockImplementation(() => {
        throw new Error('No printing');
      }),
    ['Printing is not available here; use Save PDF'],
  ],
  ['sharing', /Share/, () => stubShare(() => Promise.resolve()), [MARKED]],
  ['a refused share', /Share/, () => [stubShare(refuse('NotAllowedError')), clipboard()], ['Copied', MARKED]],
  ['no share sheet', /Share/, () => [stubShare(undefined), clipboard()], ['Copied', MARKED]],
  [
    'a refused clipboard',
    /Copy text/,
    () => clipboard().mockImplementation(refuse('NotAllowedError')),
    ['Select the text and copy it'],
  ],
])('the sheet is marked as sent only if it went out: %s', async (_, name, prepare, told) => {
  await open();
  prepare();
  await press(name);
  await expect.poll(toasts).toEqual(told);
  // Sent even after a print that threw: that failure must not leave anything behind that marks the
  // sheet once this event arrives.
  dispatchEvent(new Event('afterprint'));
  expect(status().startsWith('✅ Sent')).toBe(told.includes(MARKED));
});

test('a cancelled share does nothing, and a double tap opens one share sheet', async () => {
  await open();
  // `AbortError` is what a share gives when the user closes it. Unlike `NotAllowedError` above, it
  // must not lead to copying.
  const share = vi.fn(refuse('AbortError'));
  stubShare(share);
  const copy = clipboard();
  pressNow(/Share/);
  pressNow(/Share/);
  // Waits for one timer turn, by which time the rejected share has been dealt with. The checks are
  // that things did not happen, so there is nothing to poll for.
  await new Promise(resolve => setTimeout(resolve));
  expect([share.mock.calls.length, copy.mock.calls, toasts(), sheet().sentAt]).toEqual([
    1,
    [],
    [],
    undefined,
  ]);
});

test('a PDF that would show "?" is saved only after a warning', async () => {
  await open({ title: 'Съёмка' });
  const names: string[] = [];
  // Records the file name instead of starting a download, so an empty list proves that no file was
  // saved.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download);
  });
  await press(/Save PDF/);
  await expect.element(page.getByText('Print can save a PDF with all of them.')).toBeVisible();
  await press('Close');
  expect([names, sheet().sentAt]).toEqual([[], undefined]);
  await press(/Save PDF/);
  await press('Save PDF anyway');
  await expect.poll(toasts).toEqual(['PDF saved', MARKED]);
  // The Cyrillic title leaves nothing for the file name, hence the two hyphens in a row before the
  // date.
  expect(names).toEqual(['call-sheet--2031-06-10.pdf']);
});

test('the mail link carries the text up to 1,700 characters, and copies a longer one', async () => {
  const link = (): HTMLAnchorElement => find('a[href^="mailto:"]');
  const withNotes = (length: number): Promise<void> =>
    open({
      venueId: '',
      board: undefined,
      hires: [
        { id: 'cleo', email: ' cleo@example.com ' },
        { id: 'blank', email: ' ' },
      ],
      callSheet: { notes: 'x'.repeat(length) },
    });
  await withNotes(1);
  // Two addresses count, Ana's and Cleo's: the spaces around Cleo's are trimmed, and an address of
  // just a space is no address.
  expect([link().textContent, link().title]).toEqual(['✉ Email crew (2)', 'To: 2 crew members']);
  expect(texts('.hint')).toContain('No email address for Ben Okafor, so the email doesn’t reach them.');
  expect(link().href).toMatch(/^mailto:ana@example\.com,cleo@example\.com\?subject=Call%20sheet/);

  // Finds how many notes fill the link exactly. The link already holds one "x", and each further
  // one adds one character, so a link of 900 gives 801, and 900 - 1 + 801 = 1700.
  const room = 1701 - (link().getAttribute('href')?.length ?? 0);
  await withNotes(room);
  expect(link().getAttribute('href')).toHaveLength(1700);
  await withNotes(room + 1);
  expect(new URL(link().href).searchParams.get('body')).toBe('The call sheet is copied: paste it here.\n\n');

  const copy = clipboard();
  // Keeps the browser from opening a mail program, while the page's own click handler still runs.
  link().addEventListener('click', event => event.preventDefault());
  link().click();
  await expect
    .poll(toasts)
    .toEqual([MARKED, 'The call sheet is long, so it was copied: paste it into the email']);
  expect(copy.mock.lastCall?.[0]).toContain('x'.repeat(room + 1));
});

test('a sheet that went out without anything filled in can be marked as sent again after a change', async () => {
  await open({ callSheet: {} });
  markSent('one');
  // The start time belongs to the booking, not to the sheet, so this shows that a change to the
  // booking alone makes a sent sheet count as changed.
  changeRecord('bookings', 'one', booking => void (booking.start = '10:15'));
  await expect.poll(status).toMatch(/^⚠ Changed since it was sent/);
  await press('Mark as sent');
  await expect.poll(status).toMatch(/^✅ Sent/);
});

test('adding the forecast changes a sent sheet without a new version', async () => {
  const date = addDays(todayISO(), 2);
  const day = { weather_code: 0, temperature_2m_max: 20, temperature_2m_min: 10, wind_speed_10m_max: 5 };
  vi.stubGlobal('fetch', standInForecast({ [date]: day }).fetch);
  await open({ date });
  await press('Mark as sent');
  await expect.element(button('Mark as sent')).not.toBeInTheDocument();
  await press('Add to call sheet');
  // Still v2: the forecast alters the sheet's content without raising its version, which Done
  // would do.
  expect(status()).toMatch(/^⚠ Changed since it was sent on .* · v2$/);
  expect(sheet().weather).toContain('Clear');
  await press('Mark as sent');
  // The same forecast a second time. The sheet has this text already, so it must stay sent.
  await press('Add to call sheet');
  expect(status()).toMatch(/^✅ Sent/);
});

test('the list shows upcoming shoots and the last twelve past ones', async () => {
  const shoot = (days: number, fields: Partial<Booking> = {}): Booking => ({
    id: `b${days}`,
    title: `${days}`,
    date: addDays(todayISO(), days),
    ...fields,
  });
  // Thirteen shoots, from 2 to 14 days ago and newest first. The one 14 days ago is the thirteenth
  // and must be missing from the fold.
  const past = Array.from({ length: 13 }, (_, at) => shoot(-at - 2));
  replace(
    shoots(
      shoot(5),
      shoot(1, { status: 'Cancelled' }),
      shoot(2, { status: 'Archived' }),
      shoot(-1, { endDate: todayISO() }),
      ...past,
    ),
  );
  await press(/Call sheets/);
  // The cancelled and the archived shoot are left out. "-1" began yesterday but ends today, so it
  // is still upcoming and comes before "5".
  await expect.poll(() => texts('.cs-list > .list b')).toEqual(['-1', '5']);
  expect(texts('.cs-list details b')).toEqual(past.slice(0, 12).map(({ title }) => title));
});
