/** Two forecast components that load their own data: a card that also shows sun times, and a single line. */
import { todayISO } from '../core/base/dates';
import { h, nodes, type Child } from '../core/base/element';
import { button } from '../core/ui/components';
import { facts } from '../core/ui/facts';
import {
  cachedForecast,
  canForecast,
  forecast,
  summary,
  temperatures,
  windText,
  type Forecast,
} from './forecast';
import './forecast.css';
import type { FieldLocation } from './location';

/**
 * The last "no forecast" message for each place and day. Pages re-render and fetch again after every change. Showing
 * the last message meanwhile keeps them from flickering while offline.
 */
const unknown = new Map<string, string>();
const keyOf = ({ lat, lon }: FieldLocation, date: string): string => [lat, lon, date].join();

/** Resolves to the forecast, or to a message that explains why there is none. */
async function ask(place: FieldLocation, date: string): Promise<Forecast | string> {
  const answer =
    (await forecast(place.lat, place.lon, date).catch(() => 'The forecast could not be fetched.')) ??
    'No forecast for this day yet.';
  if (typeof answer === 'string') unknown.set(keyOf(place, date), answer);
  else unknown.delete(keyOf(place, date));
  return answer;
}

interface CardOptions {
  /** A one-line summary of the day's sun times. */
  sun?: string;
  /** The date, formatted for display. */
  when?: string;
}

export function forecastCard(
  place: FieldLocation | null,
  date: string,
  { sun, when }: CardOptions = {},
): HTMLElement | null {
  if (!place) return null;
  const known = canForecast(date);
  const icon = h('span', { class: 'wx-icon', 'aria-hidden': true }, known ? '🌤' : '☀');
  const words = h('div', { class: 'wx-words' });
  const say = (...content: Child[]): void =>
    words.replaceChildren(...nodes(content, sun && h('p', { class: 'muted small' }, facts(sun))));
  const show = (day: Forecast | string): void => {
    if (typeof day === 'string') return say(h('p', null, day));
    icon.textContent = day.emoji;
    const rain = day.rain !== null && `🌧 ${day.rain}% chance of rain`;
    say(
      h('p', { class: 'wx-head' }, h('b', null, day.text), ' ', temperatures(day)),
      h('p', { class: 'small' }, facts(rain, `💨 ${windText(day)}`)),
    );
  };

  const kept = known ? cachedForecast(place.lat, place.lon, date) : undefined;
  if (kept) show(kept);
  else if (known) {
    show(unknown.get(keyOf(place, date)) ?? 'Checking the forecast…');
    void ask(place, date).then(show);
  } else if (date < todayISO()) {
    // The day is in the past, so don't promise a forecast.
    say(when && h('p', null, when));
  } else show(`${when ? `${when}: ` : ''}the forecast comes within 16 days of the day.`);
  return h('div', { class: 'card wx-card', role: 'group', 'aria-label': 'Weather and sun' }, icon, words);
}

interface LineOptions {
  /** If set, the line shows a button that calls this with the forecast text. */
  onUse?: (text: string) => void;
  label?: string;
}

/** Returns a one-line forecast, which removes itself if no forecast can be fetched. */
export function forecastLine(
  place: FieldLocation | null,
  date: string,
  { onUse, label = 'Add to call sheet' }: LineOptions = {},
): HTMLElement | null {
  if (!place || !canForecast(date)) return null;
  const line = h(
    'p',
    { class: 'wxline muted small', hidden: unknown.has(keyOf(place, date)) },
    '🌤 Checking the forecast…',
  );
  void ask(place, date).then(day => {
    if (typeof day === 'string') return line.remove();
    const text = summary(day);
    const use = onUse && button(label, () => onUse(text), 'small');
    line.replaceChildren(...nodes(text, use && [' ', use]));
    line.hidden = false;
  });
  return line;
}
