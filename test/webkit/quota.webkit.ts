/** Only WebKit counts a string twice against the localStorage quota if it is held in a 16-bit buffer. */
import { expect, inject, onTestFinished, test } from 'vitest';
import '../../app/core/ui/hooks';
import { makeLock, openVault } from '../vault';
import { launchWebKit } from './driver';

const PIN = '2468';
/** The database size in characters. If WebKit counted it twice, the vault would not fit in the 5 MB quota. */
const SIZE = 1_900_000;

// Fills the storage with a large plain database, edits one record in the app, and locks. Node then
// opens the vault independently, and the app must open it as well.
test('a large database with a wide character in it is sealed and opened again', async () => {
  // The curly apostrophe lies outside Latin-1, so a string that contains it needs 16-bit
  // characters.
  const name = 'Mara’s';
  const browser = await launchWebKit();
  onTestFinished(() => browser.close());
  // The same settings go into the page's storage and stay here, so both sides can open the vault
  // with this PIN.
  const lock = makeLock(PIN, 1);
  const stored = (key: string) => browser.run(key => localStorage.getItem(key), key);
  const plainLength = () => browser.run(() => localStorage.getItem('huvo-db-v1')?.length ?? 0);
  const unlock = async (): Promise<void> => {
    for (const digit of PIN) await browser.click(`//*[@data-entry="${digit}"]`);
  };

  // This page shares the app's origin, so the storage can be filled before the app itself starts.
  await browser.open(`${inject('app')}terms.html`);
  await browser.run(
    (lock, size) => {
      // 1,900,000 / 2000 makes 950 records, each with 1900 characters of notes.
      const crew = Array.from({ length: size / 2000 }, (_, at) => ({
        id: `c${at}`,
        name: `Crew ${at}`,
        notes: 'n'.repeat(1900),
      }));
      localStorage.setItem('huvo-lock', lock);
      localStorage.setItem('huvo-tab', 'insurance');
      localStorage.setItem('huvo-tour', 'done');
      localStorage.setItem(
        'huvo-db-v1',
        JSON.stringify({ crew, insurance: [{ id: 'a', type: 'Kit', provider: 'Lloyd’s' }] }),
      );
    },
    JSON.stringify(lock),
    SIZE,
  );
  await browser.open(inject('app'));
  await unlock();
  await browser.click('//input[@type="checkbox"]');
  await browser.click('//*[contains(@class, "terms-gate")]//button[contains(@class, "primary")]');
  await browser.waitFor('//*[@id="page"]//h1');
  await browser.run(() => window.huvoGo?.('insurance'));
  await browser.click('//*[@id="page"]//button[contains(., "Lloyd") or contains(@aria-label, "Edit")]');
  await browser.waitFor('//input[@data-key="provider"]');
  // Replaces the old text, where typing would add to it. Setting a value fires no event, so the
  // form has to be told.
  await browser.run(name => {
    const input = document.querySelector<HTMLInputElement>('input[data-key="provider"]')!;
    input.value = name;
    input.dispatchEvent(new Event('input', { bubbles: true }));
  }, name);
  await browser.click('//*[@role="dialog"]//button[. = "Save"]');
  await browser.waitFor(`//*[@id="page"]//*[contains(., "${name}")]`);

  await browser.run(() => document.getElementById('lockBtn')?.click());
  // The plain copy must be gone before the vault is read.
  await expect.poll(plainLength).toBe(0);
  const { db } = openVault(PIN, lock, (await stored('huvo-vault')) ?? '');
  // The notes alone come to 950 × 1900 = 1,805,000 characters, exactly this bound. The ids and
  // names lift a complete database above it.
  expect(db.length).toBeGreaterThan(SIZE * 0.95);
  expect(db).toContain(`"provider":"${name}"`);

  await browser.open(inject('app'));
  await unlock();
  await browser.waitFor(`//*[@id="page"]//*[contains(., "${name}")]`);
  // Once unlocked, the plain copy is back in storage at full length, beside what the vault holds.
  expect(await plainLength()).toBeGreaterThanOrEqual(db.length);
  await browser.run(() => document.getElementById('lockBtn')?.click());
  await expect.poll(plainLength).toBe(0);
});
