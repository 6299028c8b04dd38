import { expect, test, vi } from 'vitest';
import { savePlace } from '../defaults';
import { sun } from './sun-planner';

test('a summer day in the far north has no sunrise, and still a noon', () => {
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
