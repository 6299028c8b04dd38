/** Map links, the map preview, and finding coordinates from a link or an address. */
import { h } from '../base/element';
import { encode, mapsUrl, OUTSIDE_LINK, safeUrl } from '../base/links';
import { typedLines } from '../base/text';
import { APPLE_MAPS, GEOCODER, GOOGLE_MAPS, MAP_TILES } from '../settings';
import type { Geo } from '../store/model';
import { nameFor } from './components';
import { textOf } from './form/field';
import './map.css';

export interface Place {
  name?: string;
  address?: string;
  geo?: Geo | null;
  mapLink?: string;
}

const oneLine = (address?: string): string => typedLines(address).join(', ');

export const hasGeo = (geo: Geo | null | undefined): geo is Geo =>
  [geo?.lat, geo?.lon].every(
    value => value != null && (value as unknown) !== '' && Number.isFinite(Number(value)),
  );

/** Returns the inputs for latitude and longitude. */
export function coordinateBoxes(
  stored: { lat?: unknown; lon?: unknown } = {},
): [lat: HTMLInputElement, lon: HTMLInputElement] {
  const box = (label: string, value: unknown, limit: number): HTMLInputElement =>
    h('input', {
      // Don't set inputMode "decimal": some of those keypads have no minus key.
      type: 'number',
      step: 'any',
      min: -limit,
      max: limit,
      placeholder: label,
      'aria-label': label,
      autocomplete: 'off',
      value: textOf(value),
    });
  return [box('Latitude', stored.lat, 90), box('Longitude', stored.lon, 180)];
}

/** Returns the query that identifies the place to a map app. */
export const dest = (place: Place): string =>
  hasGeo(place.geo) ? `${place.geo.lat},${place.geo.lon}` : oneLine(place.address);

export const googleUrl = (place: Place): string => mapsUrl(dest(place));

export const directionsUrl = (place: Place): string =>
  `${GOOGLE_MAPS}/maps/dir/?api=1&destination=${encode(dest(place))}`;

export const appleUrl = (place: Place): string => {
  const at = hasGeo(place.geo) ? dest(place) : '';
  return `${APPLE_MAPS}/?q=${encode(place.name || 'Venue')}&ll=${at}&address=${encode(oneLine(place.address))}`;
};

/** Bare links to map apps, for the last row of a card. */
export function mapButtons(place: Place): HTMLElement | null {
  if (!dest(place)) return null;
  const saved = safeUrl(place.mapLink);
  const link = (words: string, href: string): HTMLElement =>
    h(
      'a',
      { class: 'btn ghost small', href, ...OUTSIDE_LINK, 'aria-label': nameFor(words, place.name) },
      words,
    );
  return h(
    'div',
    { class: 'actions quiet' },
    link('🧭 Directions', directionsUrl(place)),
    link('Google Maps', googleUrl(place)),
    link('Apple Maps', appleUrl(place)),
    saved && link('Saved link', saved),
  );
}

const NUMBER = '(-?\\d+\\.\\d+)';
const LINKS = [
  `!3d${NUMBER}!4d${NUMBER}`,
  `@${NUMBER},${NUMBER}`,
  `[?&](?:q|ll|query|destination|sll)=${NUMBER}[, ]${NUMBER}`,
  `#map=\\d+/${NUMBER}/${NUMBER}`,
  `mlat=${NUMBER}&mlon=${NUMBER}`,
].map(pattern => new RegExp(pattern));

/** Returns the coordinates in a pasted map link, or null. */
export function parseMapLink(pasted: string): Geo | null {
  let text = pasted;
  try {
    text = decodeURIComponent(pasted);
  } catch {
    // The link has a stray "%". Use it without decoding.
  }
  for (const pattern of LINKS) {
    const found = pattern.exec(text);
    const [lat, lon] = [Number(found?.[1]), Number(found?.[2])];
    if (found && Math.abs(lat) <= 90 && Math.abs(lon) <= 180) return { lat, lon };
  }
  return null;
}

/** Six decimals are accurate to about 10 cm. */
export const roundCoordinate = (degrees: number): number => Math.round(Number(degrees) * 1e6) / 1e6;

/** Looks up an address. Rejects with a message for the user. */
export async function geocode(address: string): Promise<Geo> {
  let answer: Response;
  try {
    answer = await fetch(`${GEOCODER}/search?format=json&limit=1&q=${encode(address)}`, {
      headers: { Accept: 'application/json' },
      signal: AbortSignal.timeout(20_000),
    });
  } catch {
    throw new Error('Lookup failed. Are you online?');
  }
  if (!answer.ok) throw new Error('Address lookup failed');
  const matches = (await answer.json().catch(() => null)) as Geo[] | null;
  if (!Array.isArray(matches)) throw new Error('Address lookup failed');
  const [match] = matches;
  if (!match) throw new Error('No match for that address — try adding the town or postcode');
  if (!hasGeo(match)) throw new Error('Address lookup failed');
  // The service returns coordinates as strings.
  return { lat: roundCoordinate(match.lat), lon: roundCoordinate(match.lon) };
}

const ZOOM = 16;
const TILE = 256;
const ACROSS = 2 ** ZOOM;

/** Returns the tiles around a point, each with its path and its offset from the preview's centre. */
export function tilesAround({ lat, lon }: Geo): { path: string; left: number; top: number }[] {
  const phi = (Number(lat) * Math.PI) / 180;
  const x = ((Number(lon) + 180) / 360) * ACROSS;
  const y = ((1 - Math.log(Math.tan(phi) + 1 / Math.cos(phi)) / Math.PI) / 2) * ACROSS;
  // Mercator is infinite at the poles, and a huge longitude from damaged data would make the loop below endless.
  if (!Number.isFinite(y) || Math.abs(Number(lon)) > 180) return [];
  const tiles = [];
  for (let column = Math.floor(x) - 2; column <= Math.floor(x) + 2; column++)
    for (let row = Math.floor(y) - 1; row <= Math.floor(y) + 1; row++) {
      if (row < 0 || row >= ACROSS) continue;
      const wrapped = ((column % ACROSS) + ACROSS) % ACROSS;
      tiles.push({
        path: `/${ZOOM}/${wrapped}/${row}.png`,
        left: (column - x) * TILE,
        top: (row - y) * TILE,
      });
    }
  return tiles;
}

/** A small map with a pin, which opens in a map app. */
export function miniMap(place: Place): HTMLElement | null {
  if (!hasGeo(place.geo)) return null;
  return h(
    'a',
    {
      class: 'minimap',
      href: googleUrl(place),
      ...OUTSIDE_LINK,
      'aria-label': `Map of ${place.name || 'venue'}. Opens in your maps app.`,
    },
    tilesAround(place.geo).map(({ path, left, top }) =>
      h('img', {
        // Set these before `src`, or the image is requested without them. The tile service requires a referrer.
        loading: 'lazy',
        referrerPolicy: 'origin',
        alt: '',
        width: TILE,
        height: TILE,
        style: `left:calc(50% + ${left.toFixed(1)}px);top:calc(50% + ${top.toFixed(1)}px)`,
        src: MAP_TILES + path,
        // Remove a failed tile rather than show the browser's broken-image icon.
        onerror: ({ target }) => {
          const map = (target as HTMLElement).parentElement;
          (target as HTMLElement).remove();
          if (map && !map.querySelector('img, .no-map'))
            map.append(h('span', { class: 'no-map' }, 'The map needs a connection.'));
        },
      }),
    ),
    h('span', { class: 'pin', 'aria-hidden': true }, '📍'),
    h('small', null, '© OpenStreetMap contributors'),
  );
}
