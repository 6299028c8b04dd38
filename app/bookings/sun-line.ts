/** The sun times and weather forecast shown on days and bookings. */
import { fmtLong, fmtTime, noonOf } from '../core/base/dates';
import { h, type Child } from '../core/base/element';
import type { Booking } from '../core/store/model';
import { facts } from '../core/ui/facts';
import { forecastCard, forecastLine } from '../field/forecast-views';
import { locationFor } from '../field/location';
import { sunClock } from '../field/sun-clock';
import { getTimes } from '../field/sun';

/** Returns the sun times at the booking's venue, or else at the device's saved location. Empty if there is neither. */
export function sunText(date: string, booking?: Booking | null): string {
  const place = locationFor(booking);
  if (!place) return '';
  const noon = noonOf(date);
  const { sunrise, sunset, goldenHour } = getTimes(noon, place.lat, place.lon);
  const fmt = place.venue ? sunClock(noon, place.lon).fmt : fmtTime;
  return `☀ Rise ${fmt(sunrise)} · Set ${fmt(sunset)} · Golden hour ${fmt(goldenHour)}`;
}

export function sunLine(date: string, booking?: Booking | null): Child {
  const sun = sunText(date, booking);
  return (
    sun && [h('p', { class: 'sunline muted small' }, facts(sun)), forecastLine(locationFor(booking), date)]
  );
}

/** Renders the forecast card for the shoot's first day. */
export const dayCard = (booking: Booking): HTMLElement | null =>
  forecastCard(locationFor(booking), booking.date, {
    sun: sunText(booking.date, booking),
    when: fmtLong(booking.date),
  });
