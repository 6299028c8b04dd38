/** Measures the search over 10,000 records, against serialising them. */
import { test } from 'vitest';
import { compare, mainThreadTime, report } from '../../../test/bench';
import { addDays, todayISO } from '../../core/base/dates';
import { db, replace } from '../../core/store/database';
import { blank } from '../../core/store/model';
import '../../styles.css';
import { buildIndex } from './find';
import { openSearch } from './panel';

const list = <T>(length: number, make: (place: number) => T): T[] =>
  Array.from({ length }, (_, place) => make(place));
/** One record in a hundred holds the word. */
const rare = (place: number): string => (place % 100 ? '' : ' pelican');
const NOTES = 'Call the day before, and bring the long lens and both batteries. ';

// There are 3,000 bookings, crew and gear each and 1,000 venues, so 'pelican' is in 100 records.
// Booking dates run from 1000 days ago to 499 days ahead, and notes are repeated zero to three
// times. Only odd bookings get a quote, since spreading the 0 of an even one adds nothing.
replace({
  ...blank(),
  bookings: list(3000, place => ({
    id: `b${place}`,
    title: `Harbour film ${place}${rare(place)}`,
    client: `Client ${place % 300}`,
    date: addDays(todayISO(), (place % 1500) - 1000),
    status: 'Confirmed',
    notes: NOTES.repeat(place % 4),
    crew: [`c${place % 3000}`],
    gear: list(8, item => `g${(place + item) % 3000}`),
    shots: list(4, shot => ({ id: `s${shot}`, text: 'Wide of the quay at first light' })),
    ...(place % 2 && {
      quote: {
        number: `Q-${place}`,
        date: addDays(todayISO(), place % 700),
        lines: list(4, line => ({
          id: `l${line}`,
          desc: 'Camera operator',
          qty: 1,
          unit: 'day',
          price: 600,
        })),
      },
    }),
  })),
  crew: list(3000, place => ({
    id: `c${place}`,
    name: `Person ${place}${rare(place)}`,
    role: 'Gaffer',
    phone: `+44 20 7946 ${place}`,
    email: `person${place}@example.com`,
    notes: NOTES,
  })),
  gear: list(3000, place => ({
    id: `g${place}`,
    name: `Lens ${place}${rare(place)}`,
    category: 'Lenses',
    serial: `SN-${place * 7919}`,
    location: `Shelf ${place % 9}`,
    notes: NOTES,
  })),
  venues: list(1000, place => ({
    id: `v${place}`,
    name: `Studio ${place}${rare(place)}`,
    address: `${place} Dock Road`,
    access: NOTES,
  })),
});
/**
 * The yardstick handles the same data on the same machine, so the results are ratios and not times
 * that depend on the computer.
 */
const serialise = (): string => JSON.stringify(db);

test('the index', async () => {
  report(
    'Building the search index of 10,000 records, against serialising them',
    await compare(buildIndex, serialise),
    10,
  );
});

// Both words draw at most five results per page, so the second case mainly adds matching and
// ordering.
test.each([
  ['a word in 1 % of them', 'pelican', 2],
  ['a letter in all of them', 'e', 5],
])('%s', async (what, word, bound) => {
  // In the second case the panel is still open, and this only focuses the box.
  openSearch();
  const box = document.querySelector<HTMLInputElement>('#searchInput')!;
  /** Types the last letter, and waits for the results to be painted. */
  const search = async (): Promise<void> => {
    box.value = word;
    box.dispatchEvent(new Event('input'));
    // Outlasts the panel's typing pause of 120 ms, after which the search runs.
    await new Promise(resolve => setTimeout(resolve, 200));
    // A frame callback runs before the painting, and the timeout set inside it runs afterwards.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
  };
  const ratio = await compare(search, serialise, 9, undefined, mainThreadTime);
  // A search without results would be quick and would pass for a good measurement.
  if (!document.querySelector('.search-row mark')) throw new Error('Nothing was found');
  report(`Searching 10,000 records for ${what}, against serialising them`, ratio, bound);
});
