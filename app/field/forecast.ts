/** Fetches one day's weather for a location, and caches it in localStorage for three hours. */
import { parseISO, todayISO } from '../core/base/dates';
import { FORECAST } from '../core/settings';
import { lsJson, lsSet } from '../core/store/device';
import { isObject } from '../core/base/value';
import { weatherUnits, type WeatherUnits } from './defaults';

export interface Forecast {
  emoji: string;
  text: string;
  tmin: number;
  tmax: number;
  /** The chance of rain in percent, or null if the service has no value. */
  rain: number | null;
  wind: number;
  gust: number;
  tUnit: string;
  wUnit: string;
}

/** Maps the service's WMO weather codes to an emoji and a description. */
const CODES = new Map<number, [emoji: string, text: string]>([
  [0, ['☀️', 'Clear']],
  [1, ['🌤', 'Mostly clear']],
  [2, ['⛅', 'Partly cloudy']],
  [3, ['☁️', 'Overcast']],
  [45, ['🌫', 'Fog']],
  [48, ['🌫', 'Freezing fog']],
  [51, ['🌦', 'Light drizzle']],
  [53, ['🌦', 'Drizzle']],
  [55, ['🌧', 'Heavy drizzle']],
  [56, ['🌧', 'Freezing drizzle']],
  [57, ['🌧', 'Freezing drizzle']],
  [61, ['🌧', 'Light rain']],
  [63, ['🌧', 'Rain']],
  [65, ['🌧', 'Heavy rain']],
  [66, ['🌧', 'Freezing rain']],
  [67, ['🌧', 'Freezing rain']],
  [71, ['🌨', 'Light snow']],
  [73, ['🌨', 'Snow']],
  [75, ['❄️', 'Heavy snow']],
  [77, ['🌨', 'Snow grains']],
  [80, ['🌦', 'Showers']],
  [81, ['🌧', 'Showers']],
  [82, ['⛈', 'Heavy showers']],
  [85, ['🌨', 'Snow showers']],
  [86, ['🌨', 'Heavy snow showers']],
  [95, ['⛈', 'Thunderstorm']],
  [96, ['⛈', 'Thunderstorm with hail']],
  [99, ['⛈', 'Thunderstorm with hail']],
]);

const DAILY =
  'weather_code,temperature_2m_max,temperature_2m_min,precipitation_probability_max,wind_speed_10m_max,wind_gusts_10m_max';

/** Whether the date is within the service's range, which is 16 days from today. */
export function canForecast(date: string): boolean {
  const end = new Date();
  end.setDate(end.getDate() + 16);
  return date >= todayISO() && parseISO(date) < end;
}

// ---- Cache ----

const CACHE = 'huvo-wx';
const FRESH_FOR = 3 * 3_600_000;

interface Kept {
  at: number;
  v: Forecast;
}

/**
 * Returns the request parameters, which are also the cache key. Coordinates are rounded to about 1 km for privacy: the
 * location may be someone's home.
 */
const question = (lat: number, lon: number, date: string, units: WeatherUnits) => ({
  latitude: lat.toFixed(2),
  longitude: lon.toFixed(2),
  date,
  units: units === 'f' ? 'i' : 'm',
});
const keyOf = (asked: ReturnType<typeof question>): string => Object.values(asked).join(',');

function freshAnswers(): Map<string, Kept> {
  const stored = lsJson(CACHE);
  const kept = Object.entries(isObject(stored) ? stored : {}) as [string, Kept][];
  return new Map(kept.filter(([, answer]) => Math.abs(Date.now() - answer?.at) < FRESH_FOR));
}

function keep(key: string, v: Forecast): void {
  const answers = freshAnswers().set(key, { at: Date.now(), v });
  lsSet(CACHE, JSON.stringify(Object.fromEntries(answers)));
}

/** Returns a forecast fetched in the last three hours, without making a request. */
export const cachedForecast = (lat: number, lon: number, date: string): Forecast | undefined =>
  freshAnswers().get(keyOf(question(lat, lon, date, weatherUnits())))?.v;

// ---- Fetching ----

/** Resolves to null if the service has no data for that day yet. Rejects if the request fails. */
export async function forecast(lat: number, lon: number, date: string): Promise<Forecast | null> {
  // Read the units once, so that changing them during the request can't label Celsius values as °F.
  const units = weatherUnits();
  const asked = question(lat, lon, date, units);
  const key = keyOf(asked);
  const kept = freshAnswers().get(key);
  if (kept) return kept.v;

  const query =
    `latitude=${asked.latitude}&longitude=${asked.longitude}&daily=${DAILY}&timezone=auto` +
    `&start_date=${date}&end_date=${date}` +
    (units === 'f' ? '&temperature_unit=fahrenheit&wind_speed_unit=mph' : '');
  const answer = await fetch(`${FORECAST}/v1/forecast?${query}`, { signal: AbortSignal.timeout(20_000) });
  if (!answer.ok) throw new Error('forecast unavailable');
  const found = read(await answer.json(), units);
  if (found) keep(key, found);
  return found;
}

/** Parses the response. Returns null if values are missing, as they can be for the last day of the service's range. */
function read(answer: unknown, units: WeatherUnits): Forecast | null {
  const daily = (answer as { daily?: Record<string, unknown[]> } | null)?.daily ?? {};
  const value = (name: string): number | null => {
    const first = daily[name]?.[0];
    return typeof first === 'number' ? first : null;
  };
  const code = value('weather_code');
  const [low, high] = [value('temperature_2m_min'), value('temperature_2m_max')];
  if (!daily.time?.length || code === null || low === null || high === null) return null;

  const [emoji, text] = CODES.get(code) ?? ['🌡', 'Weather'];
  return {
    emoji,
    text,
    tmin: Math.round(low),
    tmax: Math.round(high),
    rain: value('precipitation_probability_max'),
    wind: Math.round(value('wind_speed_10m_max') ?? 0),
    gust: Math.round(value('wind_gusts_10m_max') ?? 0),
    tUnit: units === 'f' ? '°F' : '°C',
    wUnit: units === 'f' ? 'mph' : 'km/h',
  };
}

// ---- Formatting ----

export const temperatures = ({ tmin, tmax, tUnit }: Forecast): string => `${tmin}–${tmax}${tUnit}`;

/** Formats the wind as "wind to 20 km/h", and adds the gusts if they are much stronger. */
export const windText = ({ wind, gust, wUnit }: Forecast): string =>
  `wind to ${wind} ${wUnit}${gust > wind + 15 ? ` (gusts ${gust})` : ''}`;

/** Formats the forecast as one line. Returns an empty string if there is no forecast. */
export function summary(day: Forecast | null | undefined): string {
  if (!day) return '';
  const rain = day.rain === null ? '' : `, ${day.rain}% chance of rain`;
  return `${day.emoji} ${day.text}, ${temperatures(day)}${rain}, ${windText(day)}`;
}
