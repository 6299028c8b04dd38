/*
 * Draws the Crew section in a real browser page and works it through its labels and buttons. Each
 * test fills the database with `start`, which makes the subscribed `draw` render the section
 * again, and then checks either the page or the saved records. The section's filter is module
 * state that outlives a single test, so `showAll` runs before each one.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { press, texts } from '../../../test/dom';
import { addDays, fmtShort, todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { changeRecord, db, replace, subscribe } from '../../core/store/database';
import { blank, type CrewPerson } from '../../core/store/model';
import { showAll, showPerson } from './navigation';
import { crew } from './section';

const holder = h('main', { id: 'page' });
/**
 * `render` only appends, so the previous content has to be removed first or cards would appear
 * twice.
 */
const draw = (): void => {
  holder.replaceChildren();
  crew.render(holder);
};
subscribe(draw);

const names = (): (string | undefined)[] => texts('.crew-card b');
/**
 * Each person's id is their name, so bookings, `showPerson` and `changeRecord` can refer to people
 * by name. `crew` is spread last, so `more` can't replace it.
 */
const start = (people: Omit<CrewPerson, 'id'>[], more = {}): void =>
  replace({ ...blank(), ...more, crew: people.map(person => ({ id: `${person.name}`, ...person })) });

beforeEach(() => {
  window.huvoGo = () => Promise.resolve();
  document.body.replaceChildren(holder);
  showAll();
});

// "camera" finds Ines because DOP belongs to the Camera department, and Tom through his notes.
// Choosing "My roles" then leaves nobody, since the group and the text must both match.
test('search matches any name of a person’s role, within the selected group', async () => {
  start([
    { name: 'Ines', role: 'DOP' },
    { name: 'Tom', role: 'Gaffer', notes: 'Camera truck' },
    { name: 'Jo', role: 'Jib assistant' },
    { name: 'Sam' },
  ]);
  const search = page.getByLabelText('Search crew');
  await search.fill('camera');
  expect(names()).toEqual(['Ines', 'Tom']);
  await press('My roles');
  expect(names()).toEqual([]);
  await search.fill('jib');
  expect(names()).toEqual(['Jo']);

  // Tom is hidden by both the group and the search at this point, so showing him must lift both,
  // which is why all four names return.
  await showPerson('Tom');
  await expect.poll(() => document.querySelector('.just-added b')?.textContent).toBe('Tom');
  expect(names()).toHaveLength(4);
});

// "Running" began two days ago but ends today, so it still counts. "Over" has ended, "Off" is
// cancelled, and "Last" is third in line and so is cut.
test('a card shows contact links and the next two shoots', () => {
  const today = todayISO();
  const booking = (title: string, from: number, more = {}) => {
    const date = addDays(today, from);
    return { id: title, title, date, status: 'Confirmed', crew: ['Ines'], ...more };
  };
  start(
    [
      {
        name: 'Ines',
        phone: '+44 (20) 79',
        email: 'ines&co@mail.example',
        link: 'ines.example',
        rate: 55,
        rateUnit: 'hour',
      },
    ],
    {
      bookings: [
        booking('Later', 9),
        booking('Last', 12),
        booking('Running', -2, { endDate: today }),
        booking('Over', -1),
        booking('Off', 1, { status: 'Cancelled' }),
      ],
    },
  );
  // The phone links keep the leading plus and drop spaces and brackets. The ampersand is escaped
  // in the email link, and a work link without a scheme gets https.
  expect([...document.querySelectorAll<HTMLAnchorElement>('.crew-card a')].map(link => link.href)).toEqual([
    'https://ines.example/',
    'tel:+442079',
    'sms:+442079',
    'mailto:ines%26co@mail.example',
  ]);
  expect(document.querySelector('.crew-card')?.textContent).toContain(
    `Booked: ${fmtShort(addDays(today, -2))} (Running), ${fmtShort(addDays(today, 9))} (Later)`,
  );
  expect(document.querySelector('.crew-card .btn.small')?.getAttribute('aria-label')).toBe('Edit Ines');
});

// The first amount and its unit become the structured rate. The whole original text, including the
// overtime part that has no field here, is added on a new line below the existing notes.
test('saving an older record parses its free-text rate and moves the original to the notes', async () => {
  start([{ name: 'Tom', rate: '$500/day, OT $60/hr', notes: 'Own van' }]);
  await press('Edit Tom');
  await expect.element(page.getByLabelText('Rate')).toHaveValue(500);
  await expect.element(page.getByRole('link', { name: 'Hours & breaks' })).toBeVisible();
  await press('Save');
  expect(db.crew).toMatchObject([
    { rate: 500, rateUnit: 'day', notes: 'Own van\nRate as typed: $500/day, OT $60/hr' },
  ]);

  // The rate is a plain number by now, so this save changes only the unit and the amount stays
  // 500.
  await press('Edit Tom');
  await page.getByLabelText('Per').selectOptions('Hour');
  await press('Save');
  expect(db.crew).toMatchObject([{ rate: 500, rateUnit: 'hour' }]);
});

test('a rate that another window cleared meanwhile stays cleared when something else is saved', async () => {
  start([{ name: 'Tom', rate: 450, rateUnit: 'day' }]);
  await press('Edit Tom');
  // The record changes while the form is still open with the old rate of 450. Saving the phone
  // number must not write that 450 back.
  changeRecord('crew', 'Tom', now => void (now.rate = ''));
  await page.getByLabelText('Phone').fill('123');
  await press('Save');
  expect(db.crew).toMatchObject([{ phone: '123', rate: '', rateUnit: 'day' }]);
});
