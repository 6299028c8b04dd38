/** Steps that the journeys about syncing share. */
import type { Locator, Page } from 'playwright';
import type { Database } from '../app/core/store/model';
import { goTo, stored } from './app';
import { WEBDAV_LOGIN, WEBDAV_ORIGIN } from './webdav';

export const button = (page: Page, name: string): Locator => page.getByRole('button', { name, exact: true });

export const crewOf = (...names: string[]): object => ({
  crew: names.map(name => ({ id: name, name, updatedAt: 1 })),
});

export const namesIn = ({ crew = [] }: Partial<Database>): unknown[] =>
  crew.map(({ name = '' }) => name).sort();

export const storedNames = async (page: Page): Promise<unknown[]> => namesIn(await stored(page));

export const statusIs = (page: Page, status: string): Promise<void> =>
  page.locator(`#menuBtn[data-state="${status}"]`).waitFor();

export async function openSheet(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^Menu/ }).click();
  await page.locator('#cloudBtn').click();
  await page.getByRole('dialog', { name: 'Storage, sync & backups' }).waitFor();
}

export const openMoreWays = (page: Page): Promise<void> =>
  page.getByText('More ways to keep a copy', { exact: true }).click();

export async function connectWebdav(page: Page, pass: string): Promise<void> {
  await page.getByLabel('Folder address').fill(`${WEBDAV_ORIGIN}/Zarn/`);
  await page.getByLabel('Username').fill(WEBDAV_LOGIN.user);
  await page.getByLabel('App password').fill(pass);
  await button(page, 'Connect').click();
}

export async function addCrew(page: Page, name: string): Promise<void> {
  await goTo(page, 'crew');
  await page.getByRole('button', { name: /^(\+ )?Add$/ }).click();
  await page.getByRole('dialog').getByLabel('Name').fill(name);
  await page.keyboard.press('Enter');
  await button(page, `Edit ${name}`).waitFor();
}

/** Returns the sync status shown in the menu: its short label, its title and its description. */
export const statusRow = (page: Page): Promise<(string | null)[]> =>
  Promise.all(['#cloudLabel', '#menuStatusTitle', '#menuStatusText'].map(id => page.textContent(id)));
