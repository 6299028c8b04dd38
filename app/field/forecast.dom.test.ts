import { beforeEach, expect, test, vi } from 'vitest';
import { addDays } from '../core/base/dates';
import { db, replace } from '../core/store/database';
import { blank } from '../core/store/model';
import { saveLengthUnits, savePlace, saveWeatherUnits } from './defaults';
import { standInForecast, type StandInDay } from './fixtures/forecast-service';
import { cachedForecast, forecast, summary } from './forecast';
import { forecastCard, forecastLine } from './forecast-views';
import { locationFor } from './location';

/**
 * The halves and signs are deliberate test values: 14.5 rounds up to 15, and −0.4 must read as 0
 * without a minus sign.
 */
const RAINY: StandInDay = {
  weather_code: 63,
  temperature_2m_max: 14.5,
  temperature_2m_min: -0.4,
  precipitation_probability_max: 80,
  wind_speed_10m_max: 20,
  wind_gusts_10m_max: 36,
};
const TODAY = '2026-06-17';
const HOME = { lat: 51.50735, lon: -0.12776 };

let service: ReturnType<typeof standInForecast>;
beforeEach(() => {
  // Without a time zone this is local noon, so the local date is TODAY. Only the date is mocked
  // here, and real timers keep running for the polls.
  vi.setSystemTime(`${TODAY}T12:00`);
  localStorage.clear();
  service = standInForecast({ [TODAY]: RAINY });
  vi.stubGlobal('fetch', service.fetch);
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

test('a booking uses its venue’s coordinates, or else the saved location', () => {
  // Coordinates may be stored as text: "40.5" must come back as a number, and blank ones must
  // count as none rather than as 0.
  replace({
    ...blank(),
    venues: [
      { id: 'hall', name: 'Hall', geo: { lat: '40.5', lon: '-3' } as never },
      { id: 'barn', name: 'Barn', geo: { lat: '', lon: '' } as never },
    ],
  });
  const at = (venueId?: string) => locationFor({ id: 'b', date: TODAY, status: 'Confirmed', venueId });
  // Shows that both venues were kept, so the null for the barn comes from its blank coordinates.
  expect(db.venues).toHaveLength(2);
  expect([at('barn'), at(), locationFor(null)]).toEqual([null, null, null]);
  savePlace(HOME);
  expect(at('hall')).toEqual({ lat: 40.5, lon: -3, venue: true });
  expect([at('barn'), at('gone'), locationFor()]).toEqual([HOME, HOME, HOME]);
  // This JSON is cut short. It must read as no location instead of throwing.
  localStorage.setItem('huvo-loc', '{"lat":""');
  expect(locationFor()).toBeNull();
});

test('requests use rounded coordinates and are cached for three hours', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  expect(summary(await forecast(HOME.lat, HOME.lon, TODAY))).toBe(
    '🌧 Rain, 0–15°C, 80% chance of rain, wind to 20 km/h (gusts 36)',
  );
  expect(service.asked).toEqual([
    'latitude=51.51&longitude=-0.13&daily=weather_code,temperature_2m_max,temperature_2m_min,precipitation_probability_max,wind_speed_10m_max,wind_gusts_10m_max' +
      `&timezone=auto&start_date=${TODAY}&end_date=${TODAY}`,
  ]);

  // One minute short of three hours. The other coordinates also round to 51.51 and −0.13, so they
  // share the cached answer.
  vi.advanceTimersByTime(179 * 60_000);
  await forecast(51.5082, -0.1311, TODAY);
  expect(service.asked).toHaveLength(1);
  // Now exactly 180 minutes have passed, and the entry has already expired.
  vi.advanceTimersByTime(60_000);
  expect(cachedForecast(HOME.lat, HOME.lon, TODAY)).toBeUndefined();
  await forecast(HOME.lat, HOME.lon, TODAY);
  expect(service.asked).toHaveLength(2);
});

test('weather units default to the length units, and are fixed when the request starts', async () => {
  const shown = async () => summary(await forecast(HOME.lat, HOME.lon, TODAY));
  saveLengthUnits('ft');
  // Not awaited yet, so the units change while this request is under way.
  const asked = forecast(HOME.lat, HOME.lon, TODAY);
  saveWeatherUnits('c');
  expect(summary(await asked)).toContain('31–58°F, 80% chance of rain, wind to 12 mph');
  expect(await shown()).toContain('0–15°C');
  saveWeatherUnits('f');
  expect(await shown()).toContain('°F');
  // Three forecasts but two requests: the cache keeps each choice of units apart, so going back to
  // °F finds the first answer.
  expect(service.asked).toHaveLength(2);
});

// With a wind of 20, gusts of 36 are mentioned and gusts of 35 are not. An unknown chance of rain
// is left out, but a chance of 0 is shown.
test.each<[string, Partial<StandInDay>, string]>([
  ['gusts hardly over the wind', { wind_gusts_10m_max: 35 }, 'wind to 20 km/h'],
  ['no chance known', { precipitation_probability_max: null }, '🌧 Rain, 0–15°C, wind to 20 km/h (gusts 36)'],
  ['no chance at all', { precipitation_probability_max: 0 }, ', 0% chance of rain,'],
  ['a code of its own', { weather_code: 42 }, '🌡 Weather, '],
])('summary text: %s', async (_, values, words) => {
  service.days[TODAY] = { ...RAINY, ...values };
  const text = summary(await forecast(1, 1, TODAY));
  // The wind row must match the end of the text, because a text that goes on to mention gusts
  // would contain those words too.
  expect(words.startsWith('wind') ? text.endsWith(words) : text.includes(words), text).toBe(true);
});

test('a day without values yields null and is not cached', async () => {
  service.days[TODAY] = { ...RAINY, temperature_2m_max: null };
  expect(await forecast(1, 1, TODAY)).toBeNull();
  // The same place and day again: had the null been cached, this value would never be fetched.
  service.days[TODAY] = RAINY;
  expect(await forecast(1, 1, TODAY)).toMatchObject({ text: 'Rain' });
});

test('the card shows each state, and a cached forecast immediately', async () => {
  const card = (date = TODAY) => forecastCard(HOME, date, { sun: '☀ Rise 06:00', when: 'That day' })!;
  const first = card();
  expect(first.textContent).toBe('🌤Checking the forecast…☀ Rise 06:00');
  await expect
    .poll(() => first.textContent)
    .toBe('🌧Rain 0–15°C🌧 80% chance of rain · 💨 wind to 20 km/h (gusts 36)☀ Rise 06:00');
  // Compared without polling, since a cached forecast must be there as soon as the card is built.
  expect(card().textContent).toBe(first.textContent);

  expect(card(addDays(TODAY, 30)).textContent).toBe(
    '☀That day: the forecast comes within 16 days of the day.☀ Rise 06:00',
  );
  expect(card(addDays(TODAY, -1)).textContent).toBe('☀That day☀ Rise 06:00');
  // Within the 16 days, but the service has no values for this day.
  const empty = card(addDays(TODAY, 3));
  await expect.poll(() => empty.textContent).toBe('🌤No forecast for this day yet.☀ Rise 06:00');

  vi.stubGlobal('fetch', async () => new Response('', { status: 502 }));
  // A day that no other card here has used, so no earlier message or forecast can stand in for the
  // failure.
  const lost = addDays(TODAY, 4);
  const failed = card(lost);
  await expect.poll(() => failed.textContent).toBe('🌤The forecast could not be fetched.☀ Rise 06:00');
  // A re-rendered card keeps the last message until the new request succeeds.
  service.days[lost] = RAINY;
  vi.stubGlobal('fetch', service.fetch);
  const again = card(lost);
  expect(again.textContent).toBe(failed.textContent);
  await expect.poll(() => again.textContent).toContain('Rain 0–15°C');
  expect(forecastCard(null, TODAY)).toBeNull();
});

test('the line passes its text to onUse, and removes itself if there is no forecast', async () => {
  const used = vi.fn();
  const line = forecastLine(HOME, TODAY, { onUse: used })!;
  const empty = forecastLine(HOME, addDays(TODAY, 3))!;
  // Both must be in the document, or the check below that the empty line has gone would pass at
  // once.
  document.body.append(line, empty);
  await expect.poll(() => line.querySelector('button')?.textContent).toBe('Add to call sheet');
  line.querySelector('button')!.click();
  expect(used).toHaveBeenCalledExactlyOnceWith(
    '🌧 Rain, 0–15°C, 80% chance of rain, wind to 20 km/h (gusts 36)',
  );
  await expect.poll(() => empty.isConnected).toBe(false);
  expect([forecastLine(null, TODAY), forecastLine(HOME, addDays(TODAY, -1))]).toEqual([null, null]);
  line.remove();
});
