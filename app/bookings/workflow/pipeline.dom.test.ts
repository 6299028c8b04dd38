/*
 * These browser tests fill the store, open the pipeline sheet and read the rendered page back as
 * lists of texts. The first test covers grouping, order, progress and the redraw after a store
 * change, the second the redraw at midnight, and the third the empty state. The store is shared by
 * the tests, so each one replaces its whole content before it opens the sheet.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { texts } from '../../../test/dom';
import { replace, upsert } from '../../core/store/database';
import { blank, type Booking, type Draft } from '../../core/store/model';
import { openPipeline } from './pipeline';

afterEach(() => document.body.replaceChildren());

test('projects are sorted by stage and date, each with its next due deliverable', async () => {
  const data = blank();
  // The given fields override the defaults, so a booking without any is at stage Shot and dated
  // 2026-05-04.
  const booking = (id: string, fields: Partial<Draft<Booking>>): void =>
    void data.bookings.push({ id, title: id, date: '2026-05-04', status: 'Shot', type: 'other', ...fields });
  booking('late', { date: '2026-06-01' });
  booking('early', {
    client: 'Acme',
    checks: { 'shot:hours-logged': 1 },
    deliverables: [
      { id: '1', name: 'Teaser', due: '2020-01-01', status: 'Delivered' },
      { id: '2', name: 'Film', due: '2020-02-03', status: 'Planned' },
      { id: '3', name: 'Stills', status: 'Planned' },
    ],
  });
  booking('first', { status: 'Enquiry' });
  booking('off', { status: 'Cancelled' });
  replace(data);

  const onOpen = vi.fn();
  openPipeline(onOpen);
  expect(texts('.pipeline h3')).toEqual(['Enquiry (1)', 'Shot (2)']);
  expect(texts('.pipeline b')).toEqual(['first', 'early', 'late']);
  expect(texts('.pipeline .pill')).toEqual(['0/42', '1/42', '0/42']);
  // Only Film qualifies: Teaser is due earlier but already delivered, and Stills has no due date.
  expect(texts('.pipeline .late')).toEqual([expect.stringMatching(/^Due .*: Film$/)]);

  // The open sheet redraws on this change. January sorts "new" ahead of "early" and "late", but
  // still behind "first", which is in an earlier stage.
  upsert('bookings', { id: 'new', title: 'new', date: '2026-01-01', status: 'Shot' });
  expect(texts('.pipeline b')).toEqual(['first', 'new', 'early', 'late']);
  await page.getByRole('button', { name: 'early' }).click();
  expect(onOpen.mock.calls).toMatchObject([[{ id: 'early' }]]);
  expect(document.querySelector('.sheet')).toBeNull();
});

test('a deliverable becomes late at midnight in a pipeline that stayed open', async () => {
  // Months count from 0, so this is 20 June, one minute before midnight.
  vi.useFakeTimers({ now: new Date(2026, 5, 20, 23, 59) });
  onTestFinished(() => void vi.useRealTimers());
  const deliverables = [{ id: '1', name: 'Film', due: '2026-06-20', status: 'Planned' }];
  const booking: Booking = { id: 'b', title: 'Film', date: '2026-06-01', status: 'In post', deliverables };
  replace({ ...blank(), bookings: [booking] });
  openPipeline(() => undefined);
  expect(texts('.pipeline .late')).toEqual([]);
  // 61 seconds lead to 00:00:01 on 21 June, when a film due on 20 June is one day late.
  await vi.advanceTimersByTimeAsync(61_000);
  expect(texts('.pipeline .late')).toHaveLength(1);
});

test('an empty pipeline offers the form that fills it', async () => {
  replace(blank());
  openPipeline(() => undefined);
  expect(texts('.pipeline p')).toEqual(['No projects yet.']);
  await page.getByRole('button', { name: 'New booking' }).click();
  await expect.element(page.getByRole('dialog', { name: 'New booking' })).toBeVisible();
  expect(document.querySelector('.pipeline')).toBeNull();
});
