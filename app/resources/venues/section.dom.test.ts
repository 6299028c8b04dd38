import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { press, texts } from '../../../test/dom';
import { addDays, todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { db, replace, subscribe } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { blank, type Venue } from '../../core/store/model';
import { openVenue } from './navigation';
import { venues } from './section';

const holder = h('main', { id: 'page' });
const draw = (): void => {
  holder.replaceChildren();
  void venues.render(holder);
};
subscribe(draw);

const headings = (): string[] => texts('h1, h2', holder);
const start = (list: Venue[], more = {}): void => replace({ ...blank(), ...more, venues: list });

beforeEach(() => {
  window.huvoGo = () => Promise.resolve();
  document.body.replaceChildren(holder);
});

test('a corrected address is copied only to the bookings that have the old one', async () => {
  const booking = (id: string, venueId: string, address?: string) => ({
    id,
    venueId,
    address,
    date: todayISO(),
  });
  start([{ id: 'mill', name: 'Old mill', address: 'Mill Lane' }], {
    bookings: [
      booking('same', 'mill', ' Mill Lane\n'),
      booking('own', 'mill', 'Mill Lane, back gate'),
      booking('none', 'mill'),
      booking('elsewhere', 'pier', 'Mill Lane'),
    ],
  });
  const addresses = (): (string | undefined)[] => db.bookings.map(({ address }) => address);
  await press(/^Old mill/);
  await press('Edit');
  await page.getByLabelText('Address', { exact: true }).fill('2 Mill Lane ');
  await press('Save');
  expect(addresses()).toEqual(['2 Mill Lane', 'Mill Lane, back gate', undefined, 'Mill Lane']);

  await press('Edit');
  await page.getByLabelText('Address', { exact: true }).fill('');
  await press('Save');
  expect(addresses()).toEqual(['', 'Mill Lane, back gate', undefined, 'Mill Lane']);
  await press('Edit');
  await page.getByLabelText('Address', { exact: true }).fill('3 Mill Lane');
  await press('Save');
  expect(addresses()[0]).toBe('');
});

test('an address with half an emoji opens in the list and on its own page', async () => {
  start([
    { id: 'half', name: 'Old mill', address: 'Mill Lane \ud83c' },
    { id: 'pier', name: 'Pier' },
  ]);
  expect(texts('.venue-card b')).toEqual(['Old mill', 'Pier']);
  await press(/^Old mill/);
  expect(headings()[0]).toBe('Old mill');
  expect(texts('.warn', holder)).toEqual([]);
  await press('‹ Venues');
});

test('a venue’s page shows its details, and returns to the list when the venue is deleted', async () => {
  const booking = {
    id: 'job',
    title: 'Harbour film',
    date: addDays(todayISO(), -1),
    endDate: todayISO(),
    venueId: 'mill',
  };
  start([{ id: 'mill', name: 'Old mill' }], { bookings: [booking] });
  await openVenue('mill');
  expect(headings()).toEqual(['Old mill', 'Access & logistics', 'Upcoming shoots here']);
  expect(holder.textContent).toContain('Nothing recorded yet.');
  expect(holder.querySelector('.row-list')?.textContent).toContain('Harbour film');

  start([
    {
      id: 'mill',
      name: 'Old mill',
      perms: { drones: 'no', tripods: 'allowed' },
      rules: 'No shoes',
      permit: 'Required',
      contact: 'Bea',
      email: 'bea@mill.example',
      checked: addDays(todayISO(), -181),
      notes: 'Tea',
    },
  ]);
  expect(headings()).toEqual([
    'Old mill',
    'Equipment rules',
    'Rules & restrictions',
    'Permits & insurance',
    'Access & logistics',
    'Contact',
    'Notes',
    'Upcoming shoots here',
  ]);
  expect(holder.querySelector('.perm-chips')?.textContent).toBe(
    '✓ Tripods & stands: Allowed✕ Drones: Not allowed',
  );
  expect(holder.querySelector('.stale')?.textContent).toMatch(/· worth re-checking$/);

  remove('venues', 'mill');
  expect(headings()).toEqual(['Venues']);
});

test('the search appears only with more than four venues, and stops filtering when it disappears', async () => {
  const list = ['Pier', 'Mill', 'Studio', 'Barn', 'Attic'].map(name => ({ id: name, name }));
  start([...list.slice(1), { id: 'Pier', name: 'Pier', address: 'Dock Street' }]);
  const names = (): string[] => texts('.venue-open b', holder);
  expect(names()).toEqual(['Attic', 'Barn', 'Mill', 'Pier', 'Studio']);
  await page.getByLabelText('Search venues').fill('dock');
  expect(names()).toEqual(['Pier']);
  remove('venues', 'Attic');
  expect(names()).toEqual(['Barn', 'Mill', 'Pier', 'Studio']);
  expect(page.getByLabelText('Search venues').query()).toBeNull();
});
