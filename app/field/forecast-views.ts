/** The forecast as pages show it: a card with the day's sun, and a line that fills itself in. */
import { h, nodes, type Child } from '../core/base/element';
import {
  cachedForecast,
  canForecast,
  forecast,
  summary,
  temperatures,
  windText,
  type Forecast,
} from './forecast';
import { weatherUnits } from './defaults';
import './forecast.css';
import type { Place } from './location';

const MINUTE = 60_000;
/** Questions on their way, and for a minute those without an answer: pages draw their forecast again at every change. */
const asked = new Map<string, Promise<Forecast | null>>();

function ask({ lat, lon }: Place, date: string): Promise<Forecast | null> {
  const key = [lat, lon, date, weatherUnits()].join();
  const known = asked.get(key);
  if (known) return known;
  const answer = forecast(lat, lon, date);
  asked.set(key, answer);
  const forget = (): unknown => asked.delete(key);
  const forgetLater = (): unknown => setTimeout(forget, MINUTE);
  answer.then(day => (day ? forget() : forgetLater()), forgetLater);
  return answer;
}

interface CardOptions {
  /** The day's sun in a line. */
  sun?: string;
  /** The day in words. */
  when?: string;
}

export function forecastCard(
  place: Place | null,
  date: string,
  { sun, when }: CardOptions = {},
): HTMLElement | null {
  if (!place) return null;
  const known = canForecast(date);
  const icon = h('span', { class: 'wx-icon', 'aria-hidden': true }, known ? '🌤' : '☀');
  const words = h('div', { class: 'wx-words' });
  const say = (...content: Child[]): void =>
    words.replaceChildren(...nodes(content, sun && h('p', { class: 'muted small' }, sun)));
  const show = (day: Forecast | null): void => {
    if (!day) return say(h('p', null, 'No forecast for this day yet.'));
    icon.textContent = day.emoji;
    const facts = [day.rain !== null && `🌧 ${day.rain}% chance of rain`, `💨 ${windText(day)}`];
    say(
      h('p', { class: 'wx-head' }, h('b', null, day.text), ' ', temperatures(day)),
      h('p', { class: 'small' }, facts.filter(Boolean).join(' · ')),
    );
  };

  const kept = known ? cachedForecast(place.lat, place.lon, date) : undefined;
  if (kept) show(kept);
  else if (known) {
    say(h('p', null, 'Checking the forecast…'));
    ask(place, date).then(show, () => say(h('p', null, 'The forecast could not be fetched.')));
  } else say(h('p', null, `${when ? `${when}: ` : ''}the forecast comes within 16 days of the day.`));
  return h('div', { class: 'card wx-card', role: 'group', 'aria-label': 'Weather and sun' }, icon, words);
}

interface LineOptions {
  /** Gets the line's text when its button is pressed. */
  onUse?: (text: string) => void;
  label?: string;
}

/** Goes away again when there is nothing to tell. */
export function forecastLine(
  place: Place | null,
  date: string,
  { onUse, label = 'Add to call sheet' }: LineOptions = {},
): HTMLElement | null {
  if (!place || !canForecast(date)) return null;
  const line = h('p', { class: 'wxline muted small' }, '🌤 Checking the forecast…');
  ask(place, date).then(
    day => {
      const text = summary(day);
      if (!text) return line.remove();
      const use =
        onUse && h('button', { type: 'button', class: 'btn small', onclick: () => onUse(text) }, label);
      line.replaceChildren(...nodes(text, use && [' ', use]));
    },
    () => line.remove(),
  );
  return line;
}
