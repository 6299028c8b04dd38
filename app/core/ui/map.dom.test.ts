import { afterEach, describe, expect, test, vi } from 'vitest';
import {
  appleUrl,
  dest,
  directionsUrl,
  geocode,
  googleUrl,
  mapButtons,
  miniMap,
  parseMapLink,
  tilesAround,
  type Place,
} from './map';

/**
 * The ampersand and the line break are there for the encoding: unencoded, `&` would end the query
 * parameter, and the break has to come out as a comma and a space.
 */
const GEO: Place = { name: 'Studio & co', address: 'Pier 4\nHarwich', geo: { lat: 51.945, lon: -1.5 } };

// Half a position counts as none. `Number('')` is 0, so without the explicit check for an empty
// string the third row would link to 5,0 instead of the address.
test.each<[string, Place, at: string, ll: string]>([
  ['coordinates', GEO, '51.945%2C-1.5', '51.945,-1.5'],
  ['an address', { ...GEO, geo: null }, 'Pier%204%2C%20Harwich', ''],
  [
    'an address, with half a position',
    { ...GEO, geo: { lat: 5, lon: '' } as never },
    'Pier%204%2C%20Harwich',
    '',
  ],
])('links go by %s', (_, place, at, ll) => {
  expect(googleUrl(place)).toBe(`https://www.google.com/maps/search/?api=1&query=${at}`);
  expect(directionsUrl(place)).toBe(`https://www.google.com/maps/dir/?api=1&destination=${at}`);
  expect(appleUrl(place)).toBe(
    `https://maps.apple.com/?q=Studio%20%26%20co&ll=${ll}&address=Pier%204%2C%20Harwich`,
  );
});

// A saved link may lack its scheme, as in the first row. One with a `javascript:` scheme costs
// only its own button, and the other three stay.
test.each([
  ['osm.org/x', ['🧭 Directions', 'Google Maps', 'Apple Maps', 'Saved link']],
  ['javascript:alert(1)', ['🧭 Directions', 'Google Maps', 'Apple Maps']],
])('buttons, with the saved link %s', (mapLink, words) => {
  const links = [...(mapButtons({ ...GEO, mapLink })?.querySelectorAll('a') ?? [])];
  expect(links.map(link => link.textContent)).toEqual(words);
  expect(new Set(links.map(({ target, rel }) => `${target} ${rel}`))).toEqual(
    new Set(['_blank noopener noreferrer']),
  );
});

// `slice(0, -1)` cuts the emoji's surrogate pair in two. `encodeURIComponent` throws on a lone
// half, which would take down the whole card.
test('an address that ends in half an emoji still has its links', async () => {
  const place = { name: 'Studio 🎬'.slice(0, -1), address: 'Pier 4 🎬'.slice(0, -1) };
  const whole = { name: 'Studio ', address: 'Pier 4' };
  // Leaving off the last three characters compares the address up to `Pier%`. Apple's link has the
  // name before that, so there the half emoji must be gone without a trace.
  for (const url of [googleUrl, directionsUrl, appleUrl])
    expect(url(place)).toContain(url(whole).slice(0, -3));
  const lookup = vi.spyOn(window, 'fetch').mockResolvedValueOnce(Response.json([{ lat: 1, lon: 2 }]));
  expect(await geocode(place.address)).toEqual({ lat: 1, lon: 2 });
  lookup.mockRestore();
});

// An address of blanks yields no lines, so `dest` is empty, and that is what `mapButtons` goes by.
test('a place without coordinates and address has neither buttons nor map', () => {
  const nowhere = { name: 'Somewhere', address: ' \n ', geo: null };
  expect([dest(nowhere), mapButtons(nowhere), miniMap(nowhere)]).toEqual(['', null, null]);
  expect(appleUrl({})).toBe('https://maps.apple.com/?q=Venue&ll=&address=');
});

// The order of the patterns matters. In the first link the `!3d…!4d` pair is tried before the `@`
// pair, so it wins. A latitude of 95 is out of range, so the search moves on to `q=50.0,10.0`. The
// stray `%` makes decoding throw, and the raw text is read. `48,11` gives null because both
// numbers need a decimal point.
test.each([
  ['https://www.google.com/maps/place/X/@51.1,0.1,17z/data=!3m1!4b1!3d51.5014!4d-0.1419', 51.5014, -0.1419],
  ['https://www.google.com/maps/@-33.8,151.2,15z', -33.8, 151.2],
  ['https://maps.apple.com/?address=x&ll=48.1,11.5', 48.1, 11.5],
  ['https://maps.google.com/?q=48.1%2C11.5', 48.1, 11.5],
  ['https://www.openstreetmap.org/#map=16/51.9450/1.2880', 51.945, 1.288],
  ['https://www.openstreetmap.org/?mlat=51.9&mlon=1.2', 51.9, 1.2],
  ['https://maps.google.com/@95.0,10.0?q=50.0,10.0', 50, 10],
  ['100% at ?ll=1.5 2.5', 1.5, 2.5],
  ['https://maps.google.com/?q=48,11', null, null],
  ['https://maps.app.goo.gl/abc', null, null],
])('reads %s', (link, lat, lon) => {
  expect(parseMapLink(link)).toEqual(lat === null ? null : { lat, lon });
});

describe('looking an address up', () => {
  /** Stands in for the geocoder. It refuses what the real one refuses, and knows one town. */
  const service = vi.fn((input: string | URL | Request, init?: RequestInit): Promise<Response> => {
    const url = new URL(String(input));
    const asked = Object.fromEntries(url.searchParams);
    if (url.origin + url.pathname !== 'https://nominatim.openstreetmap.org/search' || asked.format !== 'json')
      return Promise.resolve(new Response('Not found', { status: 404 }));
    if (init?.method || init?.body || asked.limit !== '1')
      return Promise.resolve(new Response('Bad request', { status: 400 }));
    // Answers with strings, so the caller has to convert as well as round: 51.94512349 becomes
    // 51.945123. An unencoded `&` would cut `q` short and find nothing.
    const found = asked.q === 'Pier 4, Harwich & co' ? [{ lat: '51.94512349', lon: '-1.28800001' }] : [];
    return Promise.resolve(Response.json(found));
  });
  afterEach(() => vi.restoreAllMocks());
  const serve = (answer: typeof service | (() => Promise<Response>) = service): void =>
    void vi.spyOn(window, 'fetch').mockImplementation(answer);

  test('gives its position', async () => {
    serve();
    await expect(geocode('Pier 4, Harwich & co')).resolves.toEqual({ lat: 51.945123, lon: -1.288 });
    expect(service.mock.lastCall?.[1]?.headers).toEqual({ Accept: 'application/json' });
  });

  // An undefined answer falls back to `service`, which returns an empty list for "Nowhere". The
  // HTML page has status 200 and fails only when parsed as JSON.
  test.each<[string, (() => Promise<Response>) | undefined, string]>([
    ['no match', undefined, 'No match for that address — try adding the town or postcode'],
    [
      'no connection',
      () => Promise.reject(new TypeError('Failed to fetch')),
      'Lookup failed. Are you online?',
    ],
    ['a refusal', () => Promise.resolve(new Response('', { status: 429 })), 'Address lookup failed'],
    ['a page in place of a list', () => Promise.resolve(new Response('<html>')), 'Address lookup failed'],
    ['a match without a position', () => Promise.resolve(Response.json([{}])), 'Address lookup failed'],
  ])('tells %s in words', async (_, answer, message) => {
    serve(answer);
    await expect(geocode('Nowhere')).rejects.toThrow(message);
  });
});

describe('the map', () => {
  test('the place is at its middle, and it opens in a map app', () => {
    // The expected tile comes from the example in the tile service's documentation.
    const place = { ...GEO, geo: { lat: 35.6590699, lon: 139.7006793 } };
    const map = miniMap(place) as HTMLAnchorElement;
    expect(map.href).toBe(googleUrl(place));
    expect(map.ariaLabel).toBe('Map of Studio & co. Opens in your maps app.');
    // Tiles come column by column, five columns of three rows, so index 7 (2 × 3 + 1) is the
    // second row of the third column: the tile that contains the place.
    const tiles = [...map.querySelectorAll('img')];
    expect(tiles).toHaveLength(15);
    const middle = tiles[7];
    expect(middle?.src).toBe('https://tile.openstreetmap.org/16/58199/25811.png');
    expect([middle?.loading, middle?.referrerPolicy, middle?.alt]).toEqual(['lazy', 'origin', '']);
    expect(map.textContent).toContain('© OpenStreetMap contributors');
  });

  // At longitude 179.995, x is about 65535.09, so the columns run from 65533 to 65537 and the last
  // two wrap to 0 and 1. At latitude 85.0511 the middle row is 0, and dropping row -1 leaves 5 × 2
  // tiles. At latitude 90, rounding keeps y finite but far above the map, so there it is the row
  // check that leaves nothing.
  test.each([
    ['west of the date line the columns wrap', { lat: 0, lon: 179.995 }, 15, [65533, 65534, 65535, 0, 1]],
    [
      'at the top of the map the row above is left out',
      { lat: 85.0511, lon: 0 },
      10,
      [32766, 32767, 32768, 32769, 32770],
    ],
    ['there is no map of a pole', { lat: -90, lon: 0 }, 0, []],
    ['nor of the other', { lat: 90, lon: 0 }, 0, []],
    ['nor of what lies beyond the world', { lat: 0, lon: 1e300 }, 0, []],
  ])('%s', (_, at, count, columns) => {
    const tiles = tilesAround(at);
    expect(tiles).toHaveLength(count);
    // The path starts with a slash, so its parts are an empty string, the zoom, the column and the
    // row.
    expect([...new Set(tiles.map(({ path }) => Number(path.split('/')[2])))]).toEqual(columns);
    // Tiles on both sides of the date line must be placed next to each other.
    expect(new Set(tiles.map(({ left }) => Math.floor(left / 256))).size).toBe(columns.length);
  });
});
