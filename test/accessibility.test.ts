import axe from 'axe-core';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { SectionId } from '../app/core/ui/section';
import { DESK, device, goTo, openApp, PHONE } from './app';
import { sampleData } from './sample';

type Press = [control: string | RegExp, heading: string | RegExp];

/** The sections, with the buttons to click in each and the heading that each click should bring up. */
const WALK: [section: SectionId, heading: string, ...Press[]][] = [
  [
    'bookings',
    'Bookings',
    ['Pipeline', 'Pipeline'],
    ['Call sheets', 'Call sheets'],
    ['Hours & statistics', 'Hours per week'],
    ['Calendar & email', 'Two-way sync'],
    ['+ New', 'New booking'],
    [/^Bakehouse brand film/, 'Equipment (7)'],
    ['📆 Add to calendar', 'Add to calendar'],
    [/^📋 Call sheet/, 'Call sheet'],
    [/Edit sheet$/, 'Call sheet'],
    [/Booking$/, 'Equipment (7)'],
    ['+ Hire someone', 'Hire someone for this job'],
    ['Role: none chosen', 'Choose a role'],
    [/^[●✂] Start/, 'Hours'],
    ['☕ Break', 'Take a break'],
    [/^🎬 Stripboard/, 'Not scheduled yet · 1 scene'],
    ['＋ Scene', 'Add a scene'],
    [/^Move scene 2/, 'Move scene 2, BAKERY'],
    [/^👥 Cast/, 'Cast list'],
  ],
  ['crew', 'Trusted crew'],
  ['gear', 'Equipment', [/^Service log/, /^Service log/], [/^Kits/, 'Equipment'], ['+ New kit', 'New kit']],
  ['venues', 'Venues', [/^Oakum/, 'Equipment rules'], ['Edit', 'Edit venue']],
  ['insurance', 'Insurance'],
  ['me', 'Me'],
  ['field', 'Field tools', [/Noise$/, 'Field tools'], [/WB$/, 'Field tools'], [/Range$/, 'Range finder']],
  [
    'tcnotes',
    'Timecode notes',
    ['+ New log', 'New timecode log'],
    [/^Bakehouse/, /^Bakehouse/],
    [/^Script/, /^Bakehouse/],
    [/^(Re-s|S)ync$/, 'Sync timecode'],
    ['Export', 'Export notes'],
    ['Replace', 'Replace script'],
    ['Log settings', 'Log settings'],
  ],
  [
    'settings',
    'Settings',
    ['Search everything', 'Search everything in Zarn'],
    ['Menu', 'Menu'],
    [/^Storage/, 'Storage, sync & backups'],
  ],
];

/**
 * These controls have accessible names that differ from their text on purpose. For example, the tab that shows
 * "Crew 02" is named "Crew, section 2 of 7".
 */
const NAMED = '.tab, .day, .role-btn, .minimap, .where, .sb-edit, .tc-quote, .search-row';

/**
 * The drum dims the cards beside the front one, and high contrast shows them more clearly. Whether axe notices depends on the
 * device's fonts.
 */
const DIMMED = ".tab:not([data-d='0']) *";

async function findings(page: Page): Promise<string[]> {
  const { violations } = await page.evaluate(
    async ([named, dimmed]) => {
      // Open every fold, so that axe checks its contents.
      for (const fold of document.querySelectorAll('details')) fold.open = true;
      const { axe: checker } = globalThis as unknown as { axe: typeof axe };
      checker.configure({
        rules: [
          { id: 'label-content-name-mismatch', selector: `:not(${named})` },
          { id: 'color-contrast', selector: `:not(${dimmed})` },
        ],
      });
      return checker.run({ resultTypes: ['violations'] });
    },
    [NAMED, DIMMED] as const,
  );
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ help, nodes }) => nodes.map(({ target }) => `${help}: ${target.join(' ')}`));
}

async function closeSheets(page: Page): Promise<void> {
  while (await page.getByRole('dialog').count()) await page.keyboard.press('Escape');
}

test('nothing keeps anyone out, on a phone in the light and on a desk in the dark', async () => {
  const page = await openApp(await device({ viewport: PHONE, colorScheme: 'light', data: sampleData() }));
  await page.evaluate(axe.source);
  const found = new Set<string>();
  const look = async (heading: string | RegExp): Promise<void> => {
    await page.getByRole('heading', { name: heading, exact: true }).first().waitFor();
    for (const finding of await findings(page)) found.add(finding);
  };
  for (const [section, title, ...presses] of WALK) {
    await goTo(page, section);
    await look(title);
    for (const [name, heading] of presses) {
      const control = page
        .getByRole('button', { name, exact: true })
        .or(page.getByRole('tab', { name }))
        .and(page.locator(':not([inert] *)'));
      if (!(await control.count())) await closeSheets(page);
      await control.first().click();
      await look(heading);
    }
    await closeSheets(page);
  }

  const search = page.getByRole('button', { name: 'Search everything' }).first();
  // Settings has a heading with the name of the storage sheet, so that sheet may still be loading.
  await expect
    .poll(async () => {
      await closeSheets(page);
      return search.click({ timeout: 2000 }).then(
        () => true,
        () => false,
      );
    })
    .toBe(true);
  await page.locator('#searchInput').fill('film');
  await page.locator('.search-row').first().waitFor();
  for (const finding of await findings(page)) found.add(finding);
  await closeSheets(page);

  // Each section still shows the view that was opened last.
  await page.setViewportSize(DESK);
  await page.emulateMedia({ colorScheme: 'dark' });
  for (const [section] of WALK) {
    await goTo(page, section);
    await look(/./);
  }
  expect([...found]).toEqual([]);
});
