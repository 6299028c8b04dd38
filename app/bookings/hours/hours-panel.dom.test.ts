/*
 * Renders the hours panel into the page and checks what a user would see, hear from a screen
 * reader or press. `open` mounts a panel, `add` stores a shift, and the panel is expected to
 * redraw itself when the store changes. The stored period and the database are reset before each
 * test, since both would carry over. Whichever panel was opened last is destroyed afterwards, so a
 * test that opens a second one has to destroy the first itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { pressNow } from '../../../test/dom';
import { todayISO, ymd } from '../../core/base/dates';
import { replace, upsert } from '../../core/store/database';
import { blank, type Shift } from '../../core/store/model';
import '../../styles.css';
import { startShift, stopShift } from './clocking';
import { hoursPanel, type Panel } from './hours-panel';
import { HOUR } from './shifts';

let panel: Panel;
const open = (bookingId?: string): HTMLElement => {
  panel = hoursPanel({ bookingId });
  document.body.replaceChildren(panel.el);
  return panel.el;
};
/**
 * `innerText` follows the layout and so leaves out hidden text. Runs of white space become one
 * space, which lets a row be compared as a single line.
 */
const visibleTexts = (selector: string): string[] =>
  [...panel.el.querySelectorAll<HTMLElement>(selector)].map(each =>
    each.innerText.replace(/\s+/g, ' ').trim(),
  );
/**
 * Stores eight hours from local midnight. Two calls for the same day overlap completely unless the
 * fields say otherwise, and an existing id changes that shift.
 */
const add = (fields: Partial<Shift>, daysAgo = 0): void => {
  const start = new Date().setHours(0, 0, 0, 0) - daysAgo * 24 * HOUR;
  upsert('shifts', { date: ymd(start), start, end: start + 8 * HOUR, breaks: [], ...fields });
};

beforeEach(() => {
  localStorage.removeItem('huvo-hours-range');
  replace(blank());
});
afterEach(() => panel.destroy());

test('without shifts every figure is zero and there is no export button', () => {
  open();
  expect(visibleTexts('.tile')).toEqual([
    '0h 00m hours',
    '0 days',
    '0h 00m avg day',
    '0h 00m breaks',
    '0h 00m overtime over 10h days',
    '0h 00m longest day',
  ]);
  expect(visibleTexts('h2')).toEqual(['Hours per week', 'Days (0)']);
  // An empty chart still has an axis with two labels.
  expect([...panel.el.querySelectorAll('.grid text')].map(each => each.textContent)).toEqual(['0', '2']);
  expect(panel.el.querySelectorAll('.week path')).toHaveLength(0);
  expect(visibleTexts('button')).toEqual([
    'This week',
    'This month',
    'Last 90 days',
    'All time',
    '+ Add hours',
  ]);
  expect(panel.el.textContent).toContain('No hours in this period.');
});

test('the all-projects panel remembers its period, names projects and updates when shifts change', () => {
  // One shift has a booking, one points to a booking that does not exist and one has none, which
  // gives the three project names. The last is 400 days old, so it appears only under "All time".
  upsert('bookings', { id: 'b', title: 'Harbour film', date: todayISO() });
  add({ bookingId: 'b' });
  add({ bookingId: 'gone' });
  add({ bookingId: null, kind: 'edit', note: 'Colour' }, 400);
  open();
  pressNow('All time');
  expect(visibleTexts('.project-bars .name')).toEqual(['Harbour film', 'Deleted booking', 'No project']);
  pressNow(/Edit \/ post/);
  expect(visibleTexts('button.line')).toEqual([
    expect.stringMatching(/✂ edit 8h 00m No project .* · Colour$/),
  ]);
  startShift('b');
  expect(visibleTexts('.warn')).toEqual([
    expect.stringMatching(/^Clock running on “Harbour film” since .*\.$/),
  ]);
  stopShift();
  expect(visibleTexts('.warn')).toEqual([]);

  // A panel for one booking starts at "All time" and must not store its period. After "This week"
  // is pressed there, the next panel for all projects still opens with the earlier choice.
  panel.destroy();
  open('b');
  expect(visibleTexts('[aria-pressed=true]')).toEqual(['All time']);
  pressNow('This week');
  panel.destroy();
  open();
  expect(visibleTexts('[aria-pressed=true]')).toEqual(['All time', 'Shoot + edit']);
});

test('the same hours from two devices are both listed, and counted once', () => {
  // All three cover the same eight hours. The first two share the job without a booking and count
  // once, while the third is on another job and counts as well: 8 + 8 = 16 hours, in three rows.
  add({ id: 'phone' });
  add({ id: 'laptop' });
  add({ id: 'other job', bookingId: 'b' });
  open();
  expect(visibleTexts('.tile')[0]).toBe('16h 00m hours');
  expect(visibleTexts('.project-bars b')).toEqual(['8h 00m', '8h 00m']);
  expect(panel.el.querySelector('.week:last-of-type')).toHaveAccessibleName(/: 16h 00m over 1 day$/);
  expect(visibleTexts('h2')).toContain('Days (3)');
  const repeated = visibleTexts('button.line').filter(row =>
    row.includes('Overlapping hours are counted once'),
  );
  expect(repeated).toHaveLength(1);
});

test('a week shows its tooltip on hover or focus, and keeps it through a re-render', async () => {
  add({});
  open();
  const tip = (): HTMLElement => panel.el.querySelector('.chart-tip')!;
  // The twelfth week holds today's shift.
  const last = panel.el.querySelectorAll('.week')[11]!;
  expect(last.getAttribute('aria-label')).toMatch(/^Week of .*: 8h 00m over 1 day$/);
  expect(last.querySelector('.figure')?.textContent).toBe('8');
  expect(tip().hidden).toBe(true);
  await userEvent.hover(last);
  expect(tip().innerText).toMatch(/^8h 00m · 1 day · breaks 0h 00m\s+week of /);
  await userEvent.hover(panel.el.querySelector('h2')!);
  expect(tip().hidden).toBe(true);

  // Storing another shift redraws the panel while the week has focus. The tooltip has to be open
  // again afterwards.
  (last as SVGElement).focus();
  add({ end: null });
  expect(tip().hidden).toBe(false);
});

// Without a share function the file is downloaded. Cancelling the share dialog raises an
// `AbortError`, which must not lead to a download, while any other failure must.
test.each([
  ['downloaded where nothing shares files', undefined, 'CSV saved'],
  ['shared', (): Promise<void> => Promise.resolve(), undefined],
  ['not shared after all', () => Promise.reject(new DOMException('', 'AbortError')), undefined],
  ['downloaded when sharing is refused', () => Promise.reject(new Error('No app takes it')), 'CSV saved'],
])('the spreadsheet is %s', async (_, share, expectedToast) => {
  const sharing = vi.fn(share);
  Object.defineProperties(navigator, {
    canShare: { value: () => !!share, configurable: true },
    share: { value: sharing, configurable: true },
  });
  // A download goes through a click on a link, so the click is replaced to count downloads without
  // saving a file.
  const saved = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  add({});
  open();
  pressNow(/CSV/);
  const toast = (): string | undefined => document.querySelector('.toast')?.textContent;
  await expect
    .poll(() => [sharing.mock.calls.length, saved.mock.calls.length])
    .toEqual([share ? 1 : 0, expectedToast ? 1 : 0]);
  // Polled, since the export finishes after the press has returned.
  await expect.poll(() => toast()).toBe(expectedToast);
  if (share)
    expect(sharing).toHaveBeenCalledWith({
      title: 'Zarn hours',
      files: [expect.objectContaining({ name: 'zarn-hours.csv', type: 'text/csv' })],
    });
  saved.mockRestore();
});

test('the kind filter is dropped together with its chips', () => {
  add({ id: 's', kind: 'edit' });
  open();
  pressNow(/Edit \/ post/);
  // The same id turns the only editing shift into a shooting one. The chips disappear with it, and
  // a filter still set to editing would leave an empty list that nothing could bring back.
  add({ id: 's', kind: 'shoot' });
  expect(visibleTexts('h2')).toContain('Days (1)');
});
