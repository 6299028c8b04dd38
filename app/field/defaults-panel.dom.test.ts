/*
 * Works the panel as a user would, in a browser page with empty storage, and then compares the raw
 * stored strings. The camera height is entered in metres before the switch to feet, so a
 * conversion that leaked into storage would show.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, press } from '../../test/dom';
import { defaultsPanel, defaultsState } from './defaults-panel';

beforeEach(() => {
  localStorage.clear();
  document.body.replaceChildren(defaultsPanel());
});

test('defaults are stored in the tools’ own units, whichever units are displayed', async () => {
  expect(defaultsState()).toBe('Metres · °C, km/h');
  await page.getByLabelText('Camera height (m)').fill('2');
  await press('Feet');
  await expect.element(button('Feet')).toHaveFocus();
  expect(defaultsState()).toBe('Feet · °F, mph');
  await press('°C, km/h');

  // A height of 0 is below the minimum, so the stored 2 m stays and shows as 6.56 ft. A
  // calibration of 0 reads back as the default 94.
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
  await press('Enter');
  await page.getByLabelText('Latitude').fill('51.45');
  await page.getByLabelText('Longitude').fill('-2.59');
  await userEvent.keyboard('{Enter}');
  // Compares the whole storage, so an unexpected extra key fails too.
  expect(Object.fromEntries(Object.entries(localStorage))).toEqual({
    'huvo-units': 'ft',
    'huvo-wx-units': 'c',
    'huvo-eyeh': '2',
    'huvo-decl': '-2.5',
    'huvo-cal': '101',
    'huvo-loc': '{"lat":51.45,"lon":-2.59}',
  });
});
