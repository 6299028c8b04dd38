/*
 * Starts the app on a phone-sized screen with one drone, one venue that forbids drones and one
 * booking that uses both. The test opens the booking, follows its warning to the venue, and edits
 * the venue there. It then reads the stored data to see that the edit reached the booking too.
 */
import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { device, openApp, PHONE, stored } from './app';

test('a job tells what its venue restricts, and takes over the corrected address', async () => {
  const date = todayISO();
  // Venue and booking start with the same address, so the final check can tell that saving the
  // venue changed both copies.
  const address = '12 Dock Street';
  const page = await openApp(
    await device({
      viewport: PHONE,
      data: {
        gear: [{ id: 'mavic', name: 'Mavic', category: 'Drones' }],
        venues: [{ id: 'one', name: 'Studio One', address, perms: { drones: 'no' } }],
        bookings: [
          {
            id: 'job',
            title: 'Harbour film',
            date,
            status: 'Confirmed',
            venueId: 'one',
            address,
            gear: ['mavic'],
          },
        ],
      },
    }),
  );
  const job = page.getByRole('button', { name: /Harbour film/ });
  await job.last().tap();
  await page.getByText('⚠ Drones: not allowed at Studio One (your booking includes drones gear)').waitFor();
  await page.getByRole('button', { name: 'Rules & details →' }).tap();
  await page.getByRole('heading', { name: 'Upcoming shoots here' }).waitFor();

  await page.getByRole('button', { name: 'Edit' }).tap();
  await page.getByLabel('Address', { exact: true }).fill('14 Dock Street');
  await page.getByLabel('Drones').selectOption('✓ Allowed');
  await page.getByRole('button', { name: 'Save' }).tap();
  // Waits for the new rule to show before the stored data is read.
  await page.getByText('✓ Drones').waitFor();
  expect(await stored(page)).toMatchObject({
    venues: [{ address: '14 Dock Street', perms: { drones: 'allowed' } }],
    bookings: [{ address: '14 Dock Street' }],
  });
  await page.getByRole('button', { name: '‹ Venues' }).tap();
  await page.getByRole('heading', { name: 'Venues' }).waitFor();
});
