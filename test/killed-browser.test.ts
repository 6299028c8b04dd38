/**
 * Kills the whole browser 2 s after an edit or an erase, when Chromium has written none of it from localStorage to the disk. With
 * `KILLS=20`, every size is tried 20 times, which takes about half an hour.
 */
import type { BrowserContext, Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { TERMS_VERSION } from '../app/shell/terms';
import { choosePin, goTo, PIN } from './app';
import { newProfile, startBrowser } from './ordinary-browser';
import { button, openSheet } from './sync-steps';
import { makeLock } from './vault';

/**
 * Without `KILLS`, each case runs once and only with 300,000 characters.
 */
const RUNS = Number(process.env.KILLS ?? 1);
const SIZES = process.env.KILLS ? [20_000, 300_000, 1_500_000] : [300_000];

const pause = (): Promise<void> => new Promise(resolve => setTimeout(resolve, 2000));

/**
 * Each policy comes to about 1000 characters, 900 of them notes, so 300,000 characters make 300
 * policies.
 */
const dataOf = (size: number): object => ({
  insurance: Array.from({ length: size / 1000 }, (_, at) => ({
    id: `old-${at}`,
    type: 'Equipment',
    provider: `Harbour Mutual ${at}`,
    notes: 'n'.repeat(900),
    updatedAt: 1,
  })),
});

/**
 * Fills the storage without starting the app: an icon has the same origin, so its page can reach
 * localStorage while none of the app's code runs. A second page then looks whether the data
 * arrived, and if not, everything is stored again. Nothing but the test's timeout limits the
 * attempts.
 */
async function storeData(context: BrowserContext, size: number): Promise<void> {
  const page = await context.newPage();
  await page.goto(`${inject('app')}icons/icon.svg`);
  // The terms and the tour are marked as done so that they don't cover the lock screen. The
  // database is stored in plain form beside a lock, so the app has to put it away when it starts.
  const entries = {
    'huvo-terms': { v: TERMS_VERSION, at: '2026-01-01T00:00:00Z' },
    'huvo-tour': 'done',
    'huvo-lock': makeLock(PIN),
    'huvo-db-v1': dataOf(size),
  };
  await page.evaluate(stored => {
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value));
  }, entries);
  // The page hands its storage to the browser's process only after a while, and on a busy machine too late.
  await page.close();
  await pause();
  const check = await context.newPage();
  await check.goto(`${inject('app')}icons/icon.svg`);
  const arrived = await check.evaluate(() => localStorage.getItem('huvo-db-v1') !== null);
  await check.close();
  if (!arrived) await storeData(context, size);
}

async function openLocked(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.goto(inject('app'));
  await page.getByRole('dialog', { name: 'Zarn is locked' }).waitFor();
  return page;
}

/**
 * Types without choosing a field, so the lock screen must already be there, as it is after
 * `openLocked`.
 */
async function unlock(page: Page): Promise<void> {
  await page.keyboard.type(PIN);
  await goTo(page, 'insurance');
}

async function addPolicy(page: Page, provider: string): Promise<void> {
  await page.getByRole('button', { name: '+ Add' }).click();
  await page.getByLabel('Type of cover').fill('Liability');
  await page.getByLabel('Provider / broker').fill(provider);
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByText(provider).waitFor();
}

/**
 * Pairs each size with a visible and a hidden page, which makes two cases by default and six with
 * `KILLS`.
 */
const cases = SIZES.flatMap(size => [false, true].map(hidden => ({ size, hidden })));

test.for(cases)('$size characters, hidden: $hidden', { timeout: 3_600_000 }, async ({ size, hidden }) => {
  let lost = 0;
  for (let run = 0; run < RUNS; run++) {
    const profile = await newProfile();
    const before = await startBrowser(profile);
    await storeData(before.context, size);
    // This browser is quit in an orderly way, so that the old data is on the disk before the run
    // that is killed.
    await before.quit();

    const killed = await startBrowser(profile);
    const page = await openLocked(killed.context);
    await unlock(page);
    await addPolicy(page, 'Lloyd Street');
    // Another tab in front hides the app's page, so the kill meets an app that has been left as
    // well as one in use.
    if (hidden) await (await killed.context.newPage()).bringToFront();
    await pause();
    await killed.kill();

    const after = await startBrowser(profile);
    const again = await openLocked(after.context);
    // The plain database is on the disk again, and must not wait there for the PIN.
    await expect.poll(() => again.evaluate(() => localStorage.getItem('huvo-db-v1'))).toBeNull();
    await unlock(again);
    // A loss is counted instead of thrown, so the remaining runs still take place and the rate can
    // be printed.
    if (!(await again.getByText('Lloyd Street').count())) lost++;
    await after.kill();
  }
  if (process.env.KILLS) console.log(`${size} characters, hidden: ${hidden}: lost ${lost} of ${RUNS}`);
  expect(lost).toBe(0);
});

test('erased data stays erased, and the work since the erase is kept', async () => {
  const profile = await newProfile();
  const before = await startBrowser(profile);
  await storeData(before.context, 20_000);
  await before.quit();

  const killed = await startBrowser(profile);
  const page = await openLocked(killed.context);
  const storedLock = (of: Page): Promise<string | null> =>
    of.evaluate(() => localStorage.getItem('huvo-lock'));
  // The same PIN opens the lock before and after the erase, so only the stored text can tell the
  // two apart.
  const erased = await storedLock(page);
  await unlock(page);
  await openSheet(page);
  await button(page, 'Erase all data on this device…').click();
  await button(page, 'Yes, erase everything').click();
  await choosePin(page);
  await goTo(page, 'insurance');
  await addPolicy(page, 'Lloyd Street');
  const chosen = await storedLock(page);
  await pause();
  await killed.kill();

  const after = await startBrowser(profile);
  const again = await openLocked(after.context);
  // After the kill, localStorage can be back at its state from before the erase, with the old
  // lock. The app has to bring back the chosen one.
  await expect.poll(() => storedLock(again)).toBe(chosen);
  expect(chosen).not.toBe(erased);
  // The app restarts with the chosen PIN by itself, but this can still be the page before.
  await again.reload();
  await again.getByRole('dialog', { name: 'Zarn is locked' }).waitFor();
  await unlock(again);
  await again.getByText('Lloyd Street').waitFor();
  // The new policy alone isn't enough: an old one beside it would mean that erased data had come
  // back.
  expect(await again.getByText('Harbour Mutual').count()).toBe(0);
});
