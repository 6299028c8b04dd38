/** One day's weather at a place, from the forecast service, kept on the device for three hours. */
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
  /** Percent; null when the service gives none. */
  rain: number | null;
  wind: number;
  gust: number;
  tUnit: string;
  wUnit: string;
}

/** The service's code for the sky of a day, with its symbol and its words. */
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

/** Whether the service can know the day yet: from today, for 16 days. */
export function canForecast(date: string): boolean {
  const end = new Date();
  end.setDate(end.getDate() + 16);
  return date >= todayISO() && parseISO(date) < end;
}

// ---- The kept answers ----

const CACHE = 'huvo-wx';
const FRESH_FOR = 3 * 3_600_000;

interface Kept {
  at: number;
  v: Forecast;
}

/** What is asked, and what its answer is kept under. A kilometre is near enough, and the place may be someone's home. */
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

/** What was fetched in the last three hours, without asking the service. */
export const cachedForecast = (lat: number, lon: number, date: string): Forecast | undefined =>
  freshAnswers().get(keyOf(question(lat, lon, date, weatherUnits())))?.v;

// ---- Asking ----

/** Null when the service knows nothing of that day yet. Fails when it can't be asked. */
export async function forecast(lat: number, lon: number, date: string): Promise<Forecast | null> {
  // Read once: a switch while the service answers must not put °F on degrees Celsius.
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

/** The service names a day at the far end of its reach, but has no values for it. */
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

// ---- In words ----

export const temperatures = ({ tmin, tmax, tUnit }: Forecast): string => `${tmin}–${tmax}${tUnit}`;

/** "wind to 20 km/h", with the gusts where they are plainly stronger. */
export const windText = ({ wind, gust, wUnit }: Forecast): string =>
  `wind to ${wind} ${wUnit}${gust > wind + 15 ? ` (gusts ${gust})` : ''}`;

/** The day in one line; empty for none. */
export function summary(day: Forecast | null | undefined): string {
  if (!day) return '';
  const rain = day.rain === null ? '' : `, ${day.rain}% chance of rain`;
  return `${day.emoji} ${day.text}, ${temperatures(day)}${rain}, ${windText(day)}`;
}
