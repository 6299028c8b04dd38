/** Where a booking takes place, for its sun and its weather. */
import { byId } from '../core/store/database';
import type { Booking, Geo } from '../core/store/model';
import { hasGeo } from '../core/ui/map';
import { savedPlace } from './defaults';

export interface Place extends Geo {
  /** The coordinates are the venue's own, wherever this device is. */
  venue?: true;
}

export function locationFor(booking?: Booking | null): Place | null {
  const geo = byId('venues', booking?.venueId)?.geo;
  return hasGeo(geo) ? { lat: Number(geo.lat), lon: Number(geo.lon), venue: true } : savedPlace();
}
