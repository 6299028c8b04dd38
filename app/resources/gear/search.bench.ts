/** Compares searching 1,000 items (a rental house) with searching 50 (one freelancer). */
import { test } from 'vitest';
import { compare, report } from '../../../test/bench';
import { addDays, todayISO } from '../../core/base/dates';
import { replace } from '../../core/store/database';
import { blank } from '../../core/store/model';
import '../../styles.css';
import { CATEGORIES } from './categories';
import { gear } from './section';

const TODAY = todayISO();

/** Renders a page with `count` items. Returns a function that alternately types and deletes a letter in its search. */
function pageWith(count: number): () => void {
  const copy = blank();
  copy.gear = Array.from({ length: count }, (_, at) => ({
    id: `item${at}of${count}`,
    name: `${at % 2 ? 'Sony' : 'Canon'} ${at}`,
    category: CATEGORIES[at % CATEGORIES.length],
    serial: `SN-${at * 7919}`,
    location: `Shelf ${at % 9}`,
    value: at,
    notes: 'Kept in its own case, with the charger and two batteries.',
  }));
  // The dates run from 20 days ago to 19 days ahead, so cards show both past use and upcoming
  // bookings. Each booking takes up to 30 neighbouring items; near the end of a list of 50, the
  // slice is shorter.
  copy.bookings = Array.from({ length: 40 }, (_, at) => ({
    id: `booking${at}`,
    title: `Harbour film ${at}`,
    date: addDays(TODAY, at - 20),
    gear: copy.gear.slice(at, at + 30).map(({ id }) => id),
  }));
  // The data has to be in place before `gear.render` below, which draws from the database.
  replace(copy);
  const page = document.createElement('section');
  page.className = 'page-card';
  document.body.append(page);
  gear.render(page);
  const box = page.querySelector<HTMLInputElement>('input[type=search]');
  if (!box) throw new Error('There is no search box');
  // Rendering stays outside the returned function, so a timed run covers one change of the search
  // text and the layout after it.
  return () => {
    page.hidden = false;
    // Each run flips the box between empty and "y". The letter occurs in the "Sony" names but in
    // no other text of these items, so typing it narrows the list to half and deleting it brings
    // everything back.
    box.value = box.value ? '' : 'y';
    box.dispatchEvent(new Event('input'));
    page.getBoundingClientRect(); // Force layout.
  };
}

test('a letter typed into the search', async () => {
  // Both pages are set up before the comparison starts, so building them is not part of the
  // measured ratio.
  const [many, few] = [pageWith(1000), pageWith(50)];
  const ratio = await compare(many, few, 40);
  report('A letter typed into the search of 1,000 items, against the same with 50', ratio, 4);
});
