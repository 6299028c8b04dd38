/*
 * Checks the sun planner in a real browser on two awkward days: one without sunrise or sunset, and
 * one that is an hour short. The first test runs the whole tool with a fixed clock and a saved
 * place, and the second calls the chart alone in a fixed time zone.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { savePlace } from '../defaults';
import { getTimes } from '../sun';
import { arc } from './elevation-chart';
import { sun } from './sun-planner';

test('a summer day in the far north has no sunrise, but still has a solar noon', () => {
  // Only `Date` is faked, so the planner's interval is a real one until `leave` clears it. The
  // time has no zone and is therefore local noon wherever the test runs.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-21T12:00:00') });
  savePlace({ lat: 78.2, lon: 15.6 });
  const body = document.createElement('div');
  const leave = sun(body);
  const rows = [...body.querySelectorAll('.kv > *')].map(row => row.textContent.trim());
  expect(rows.filter(row => row.endsWith('—'))).toEqual([
    'First light—',
    'Sunrise —',
    'Golden hour ends—',
    'Golden hour starts—',
    'Sunset —',
    'Blue hour—',
    'Last light—',
  ]);
  expect(body.textContent).toContain('Sun does not rise or set on this date at this latitude.');
  expect(body.textContent).not.toContain('Day length');
  expect(body.querySelectorAll('.tick')).toHaveLength(0);

  const dot = body.querySelector('.sun');
  expect(Number(dot?.getAttribute('cx'))).toBe(160);
  expect(Number(dot?.getAttribute('cy'))).toBeLessThan(100);
  leave();
  localStorage.clear();
  vi.useRealTimers();
});

test('on the day the clocks change, the chart follows the clock', async () => {
  await cdp().send('Emulation.setTimezoneOverride', { timezoneId: 'Europe/London' });
  // Registered before the assertions, so the time zone is also restored when the test fails.
  onTestFinished(async () => {
    await cdp().send('Emulation.setTimezoneOverride', { timezoneId: '' });
  });
  // Month 2 is March. British clocks go forward that night, so noon comes only 11 hours after
  // midnight. A chart drawn by elapsed time would put the sun at 11/24 of the day instead of in
  // the middle.
  const noon = new Date(2026, 2, 29, 12);
  const chart = arc({ lat: 51.5, lon: 0 }, new Date(2026, 2, 29), getTimes(noon, 51.5, 0), noon);
  expect(chart.querySelector('.sun')?.getAttribute('cx')).toBe('160');
});
