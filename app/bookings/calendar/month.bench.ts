/** Compares rendering the month with years of past bookings against rendering it without them. */
import { expect, test } from 'vitest';
import { compare, report } from '../../../test/bench';
import { addDays, todayISO } from '../../core/base/dates';
import { db, replace } from '../../core/store/database';
import { blank, STATUSES, type Booking, type Database, type Draft } from '../../core/store/model';
import '../../styles.css';
import { bookings } from '../section';

/**
 * Read once, so that both databases are laid out around the same day.
 */
const TODAY = todayISO();
const ids = (kind: string, count: number): string[] =>
  Array.from({ length: count }, (_, at) => `${kind}${at}`);

/** Builds a database with twenty bookings around today and the rest spread over earlier years. */
function copyWith(count: number): Database {
  const copy = blank();
  copy.gear = ids('gear', 200).map(id => ({ id }));
  copy.crew = ids('crew', 50).map(id => ({ id }));
  copy.bookings = ids('booking', count).map((id, at): Draft<Booking> => {
    // The first twenty run from 8 days before today to 11 days after. From there on, booking 20 is
    // 20 days back and booking 1999 is 1999 days back. Both databases therefore share the same
    // twenty recent bookings, and differ just in the past ones.
    const date = addDays(TODAY, at < 20 ? at - 8 : -at);
    return {
      id,
      title: `Harbour film ${at}`,
      date,
      endDate: addDays(date, at % 3),
      start: '08:00',
      status: STATUSES[at % 8],
      editDays: [{ date: addDays(date, 5) }, { date: addDays(date, 6) }],
      gear: ids('gear', 30),
      crew: ids('crew', 6),
    };
  });
  return copy;
}

test('the month', async () => {
  const card = document.createElement('section');
  // The card must be in the document, or there would be no layout to measure.
  document.body.append(card);
  // Built before the comparison, so that creating the data isn't part of the timings.
  const [busy, quiet] = [copyWith(2000), copyWith(20)];
  const draw = (copy: Database): void => {
    replace(copy);
    bookings.render(card);
    card.getBoundingClientRect(); // forces layout
  };
  const ratio = await compare(
    () => draw(busy),
    () => draw(quiet),
    25,
  );
  // Holds if the last draw was of the small database, which shows that `replace` really swapped
  // the data.
  expect(db.bookings).toHaveLength(20);
  report('The month drawn with 2,000 bookings, against the same with 20', ratio, 3);
});
