import { expect, test, vi } from 'vitest';
import { replace } from '../core/store/database';
import { blank } from '../core/store/model';
import { savePlace } from '../field/defaults';
import { sunLine, sunText } from './sun-line';

const DAY = '2026-06-21';

/** Returns the sun text with every time replaced by "T". */
const sun = (venueId?: string): string =>
  sunText(DAY, venueId ? { id: 'b', date: DAY, status: 'Confirmed', venueId } : null).replace(
    /\d\d:\d\d( [AP]M)?/g,
    'T',
  );

test("sun times use the venue's position, and name the time zone for a distant venue", () => {
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(0);
  replace({
    ...blank(),
    venues: [
      { id: 'near', name: 'Pier', geo: { lat: 51.9, lon: 1.3 } },
      { id: 'far', name: 'Ranch', geo: { lat: 36, lon: -115 } },
      { id: 'north', name: 'Cabin', geo: { lat: 70, lon: 10 } },
    ],
  });
  expect([sun(), sunLine(DAY)]).toEqual(['', '']);
  expect(sun('near')).toBe('☀ Rise T · Set T · Golden hour T');
  expect(sun('far')).toMatch(/^☀ Rise T (\S+) · Set T \1 · Golden hour T \1$/);
  expect(sun('north')).toBe('☀ Rise — · Set — · Golden hour T');

  savePlace({ lat: 36, lon: -115 });
  expect(sun()).toBe('☀ Rise T · Set T · Golden hour T');
  localStorage.clear();
});
