/** Finds a booking's coordinates for sun times and the forecast. */
import { byId } from '../core/store/database';
import type { Booking, Geo } from '../core/store/model';
import { hasGeo } from '../core/ui/map';
import { savedPlace } from './defaults';

export interface FieldLocation extends Geo {
  /** True if the coordinates come from the venue and not from this device's saved location. */
  venue?: true;
}

export function locationFor(booking?: Booking | null): FieldLocation | null {
  const geo = byId('venues', booking?.venueId)?.geo;
  return hasGeo(geo) ? { lat: Number(geo.lat), lon: Number(geo.lon), venue: true } : savedPlace();
}
