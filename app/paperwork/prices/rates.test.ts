import { expect, test } from 'vitest';
import { RATES } from './rates';

test.each(Object.entries(RATES))('the rates of %s are consistent with each other', (_, { items }) => {
  for (const [key, [low, typical, high]] of Object.entries(items)) {
    expect(0 < low && low <= typical && typical <= high, key).toBe(true);
    if (key !== 'mileage') expect([low, typical, high].every(Number.isInteger), key).toBe(true);
  }
  // Shorter bookings cost more per hour, but less in all.
  for (const level of [0, 1, 2] as const) {
    const [day, half, hour] = [items.shoot_day[level], items.shoot_half[level], items.shoot_hour[level]];
    expect(half).toBeGreaterThan(day / 2);
    expect(half).toBeLessThan(day);
    expect(hour * 5).toBeGreaterThan(half);
    expect(items.edit_day[level]).toBeLessThanOrEqual(items.edit_hour[level] * 8);
  }
});
