import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { defaultsPanel, defaultsState } from './defaults-panel';

beforeEach(() => {
  localStorage.clear();
  document.body.replaceChildren(defaultsPanel());
});

test('what the tools start from is kept in the units that they read, whatever is shown', async () => {
  expect(defaultsState()).toBe('Metres · °C, km/h');
  await page.getByLabelText('Camera height (m)').fill('2');
  await page.getByRole('button', { name: 'Feet' }).click();
  await expect.element(page.getByRole('button', { name: 'Feet' })).toHaveFocus();
  expect(defaultsState()).toBe('Feet · °F, mph');
  await page.getByRole('button', { name: '°C, km/h' }).click();

  for (const [label, typed, shown] of [
    ['Camera height (ft)', '0', 6.56],
    ['Compass declination (°)', '-2.5', -2.5],
    ['Sound meter calibration (dB)', '0', 94],
    ['Sound meter calibration (dB)', '101', 101],
  ] as const) {
    const box = page.getByLabelText(label);
    await box.fill(typed);
    await userEvent.keyboard('{Tab}');
    await expect.element(box).toHaveValue(shown);
  }
  await page.getByRole('button', { name: 'Enter' }).click();
  await page.getByLabelText('Latitude').fill('51.45');
  await page.getByLabelText('Longitude').fill('-2.59');
  await userEvent.keyboard('{Enter}');
  expect(Object.fromEntries(Object.entries(localStorage))).toEqual({
    'huvo-units': 'ft',
    'huvo-wx-units': 'c',
    'huvo-eyeh': '2',
    'huvo-decl': '-2.5',
    'huvo-cal': '101',
    'huvo-loc': '{"lat":51.45,"lon":-2.59}',
  });
});
