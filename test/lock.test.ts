/*
 * Checks the lock from both sides: what stays readable in the browser's storage, and which ways of
 * unlocking are accepted. The tests type PINs into the app, then read localStorage and decrypt the
 * vault in Node, so they don't depend on what the screen claims. The fingerprint tests use the
 * browser's virtual authenticator, whose faults can be switched on and off between attempts. They
 * run at localhost, the others at the address of the test server or at a made-up host.
 */
import axe from 'axe-core';
import { type Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { blank, type TimecodeLog } from '../app/core/store/model';
import { buildScript, textToLines } from '../app/formats/scripts/script';
import type { LockConfig } from '../app/lock/config';
import { choosePin, device, goTo, newWindow, openApp, PHONE, PIN, skipSetUp, tabTo } from './app';
import { ordinaryBrowser } from './ordinary-browser';
import { pdfPages } from './pdf';
import { toasted } from './toasts';
import { makeLock, makeVault, openVault, type VaultContent } from './vault';

const POLICY = { id: 'a', type: 'Equipment', provider: 'Harbour Mutual ’s', updatedAt: 1 };
const PLACE = '{"lat":51.4545,"lon":-2.5879}';

const press = (page: Page, name: string): Promise<void> => page.getByRole('button', { name }).click();
const lockScreen = (page: Page) => page.getByRole('dialog', { name: 'Zarn is locked' });
const storage = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(() => Object.fromEntries(Object.entries<string>(localStorage)));

/**
 * Waits for the lock screen first, because keys typed earlier would go to the page behind it. No
 * Enter follows, so the lock screen has to notice by itself that the PIN is complete.
 */
async function enterPin(page: Page, pin = PIN): Promise<void> {
  await lockScreen(page).waitFor();
  await page.keyboard.type(pin);
}

/**
 * Decrypts the stored vault with the settings from the stored lock. The PIN must be the one in
 * force, so a test that changed it passes the new one.
 */
async function vaultOf(page: Page, pin = PIN): Promise<VaultContent> {
  const { 'huvo-lock': lock = '', 'huvo-vault': vault = '' } = await storage(page);
  return openVault(pin, JSON.parse(lock) as LockConfig, vault);
}

async function agreeToTerms(page: Page): Promise<void> {
  await page.getByRole('checkbox').check();
  await press(page, 'Agree and continue');
}

async function openSecurity(page: Page): Promise<void> {
  await goTo(page, 'settings');
  await page.getByText('Security', { exact: true }).click();
}

/**
 * Checks only what is inside `.lock`, and lists the help texts so that a failure names the rules
 * that were broken.
 */
async function expectAccessible(page: Page): Promise<void> {
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    (globalThis as unknown as { axe: typeof axe }).axe.run('.lock'),
  );
  expect(violations.map(({ help }) => help)).toEqual([]);
}

test('behind another site’s tab nothing is readable, and a return needs no PIN until the page is left', async () => {
  const context = await ordinaryBrowser();
  const page = await openApp(context);
  await agreeToTerms(page);
  await expectAccessible(page);
  await choosePin(page);
  await skipSetUp(page);
  await goTo(page, 'insurance');
  // The vault must take in this entry too, since a position can give away as much as the database.
  await page.evaluate(place => localStorage.setItem('huvo-loc', place), PLACE);
  await press(page, '+ Add');
  await page.getByLabel('Type of cover').fill('Liability');
  await page.getByLabel('Provider / broker').fill('Lloyd Street');
  await press(page, 'Save');

  const other = await context.newPage();
  await other.goto('data:text/html,Another site');
  await other.bringToFront();
  // Polls because the app needs a moment to encrypt after the page is hidden. Neither the policy
  // nor the position may be left in any entry.
  await expect.poll(async () => JSON.stringify(await storage(page))).not.toMatch(/Lloyd Street|51\.4545/);
  const { db, extras } = await vaultOf(page);
  expect([JSON.parse(db), extras]).toMatchObject([
    { insurance: [{ provider: 'Lloyd Street' }] },
    { 'huvo-loc': PLACE },
  ]);

  await page.bringToFront();
  // The same text that was in the vault must be back in plain form, and without a PIN, since the
  // page itself was still open.
  await expect.poll(() => storage(page)).toMatchObject({ 'huvo-db-v1': db, 'huvo-loc': PLACE });
  expect(await lockScreen(page).count()).toBe(0);

  await page.goto(`${inject('app')}terms.html`);
  // Read once and not polled: the plain data must already be gone when the next page of the same
  // origin has loaded.
  expect(JSON.stringify(await storage(page))).not.toMatch(/Lloyd Street|51\.4545/);
  // Returns as soon as the navigation has begun, and `enterPin` then waits for the lock screen.
  await page.goBack({ waitUntil: 'commit' });
  await enterPin(page);
  await page.getByText('Lloyd Street').waitFor();
});

test('a vault made by Node opens, and its PIN is changed by keyboard alone', async () => {
  const lock = makeLock(PIN, 300_000);
  const content = { db: JSON.stringify({ insurance: [POLICY] }), extras: { 'huvo-loc': PLACE } };
  const context = await device({ lock, autoUnlock: false });
  const page = await openApp(context);
  // The vault is put in place after the app has started, so it must be read from the storage when
  // the PIN is entered.
  await page.evaluate(vault => localStorage.setItem('huvo-vault', vault), makeVault(PIN, lock, content));
  await expectAccessible(page);
  await enterPin(page);
  await goTo(page, 'insurance');
  await page.getByText(POLICY.provider).waitFor();

  await openSecurity(page);
  // Waits until the labelled field has the focus by itself, then types the entries with a Tab
  // between them. The first needs no Tab, which also proves that the form puts the focus in the
  // right field.
  const submit = async (label: string, ...entries: string[]): Promise<void> => {
    await page.getByLabel(label, { exact: true }).and(page.locator('input:focus')).waitFor();
    for (const [at, entry] of entries.entries()) {
      if (at) await page.keyboard.press('Tab');
      await page.keyboard.type(entry);
    }
    await page.keyboard.press('Enter');
  };
  await tabTo(page, page.getByRole('button', { name: 'Change PIN…' }));
  await page.keyboard.press('Enter');
  await submit('PIN', '0000');
  await toasted(page, 'Wrong PIN');
  // After the wrong PIN the focus must be back on the button, so that Enter opens the form again.
  await page.keyboard.press('Enter');
  await submit('PIN', PIN);
  await submit('New PIN', '13579024680', '13579024680');
  await toasted(page, 'PIN changed');

  const lockWhen = page.getByLabel('Lock when you leave the app');
  await tabTo(page, lockWhen);
  // End goes to the last choice, which the status text then confirms, and the next Tab must reach
  // the checkbox for erasing.
  await page.keyboard.press('End');
  await page.getByText('🔒 PIN set · locks only when Zarn is closed').waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  await page
    .getByRole('checkbox', { checked: true, name: /^Erase this device/ })
    .and(page.locator(':focus'))
    .waitFor();

  await press(page, 'Lock Zarn');
  expect(await page.getByRole('heading', { name: 'Settings' }).isVisible()).toBe(false);
  // The vault is read only once the plain database has gone, because before that the app may still
  // be writing it.
  await expect.poll(() => storage(page)).not.toHaveProperty('huvo-db-v1');
  // Opening with the new PIN shows that the vault was encrypted anew, and the position must have
  // survived the change.
  expect((await vaultOf(page, '13579024680')).extras).toEqual(content.extras);
  await enterPin(page, '13579024680');
  await page.getByRole('heading', { name: 'Settings' }).waitFor();
});

test('the lock screen prints alone, whatever was open', async () => {
  // The word Quay is in the policy, the log and the script, so one pattern finds whichever of them
  // is printed.
  const script = buildScript('The Quay film', textToLines('ANA: Welcome to the Quay.'));
  const log: TimecodeLog = { id: 'l', title: 'Quay day', notes: [], scriptAt: 1, script };
  const data = { ...blank(), insurance: [{ ...POLICY, provider: 'Quay Mutual' }], logs: [log] };
  const page = await openApp(await device({ data, autoUnlock: false }));
  await enterPin(page);
  // A form, the search and the prompter each cover the page in their own way, and the lock screen
  // has to hide them all from the printer.
  const layers = [
    () => press(page, 'Edit policy'),
    () => page.evaluate(() => window.huvoSearch?.open()),
    async () => {
      await goTo(page, 'tcnotes');
      await press(page, 'Quay day');
      await page.getByRole('tab', { name: 'Prompter' }).click();
      await press(page, 'Open the prompter');
      await page.getByRole('heading', { name: 'Controls' }).waitFor();
    },
  ];
  for (const open of layers) {
    await goTo(page, 'insurance');
    await open();
    // Sends the event straight to the button, since an ordinary click would fail where an open
    // layer covers it.
    await page.getByRole('button', { name: 'Lock Zarn', includeHidden: true }).dispatchEvent('click');
    await lockScreen(page).waitFor();
    const printed = pdfPages(await page.pdf());
    // A second sheet, even a blank one, would show that the page behind still takes up room in
    // print.
    expect([printed.length, printed.join()]).toEqual([1, expect.stringContaining('Enter your PIN')]);
    expect(printed.join()).not.toMatch(/quay|controls|settings/i);
    await enterPin(page);
    // The lock screen ignores Escape.
    await lockScreen(page).waitFor({ state: 'detached' });
    // The layer can still be open after unlocking, so it is closed before the next one is tried.
    await page.keyboard.press('Escape');
  }
});

test('someone who forgot the PIN erases the device, and the other window follows', async () => {
  const context = await device({ data: { insurance: [POLICY] }, viewport: PHONE, autoUnlock: false });
  // This window is unlocked and shows the policy, so it has something to lose when the device is
  // erased in the other.
  const other = await openApp(context);
  await enterPin(other);
  await goTo(other, 'insurance');
  const page = await openApp(context);
  await press(page, 'Forgot PIN?');
  page.once('dialog', dialog => void dialog.accept());
  await press(page, 'Erase this device');
  await page.getByText('This device was erased. Link your storage or import a backup').waitFor();
  await other.getByText('Everything on this device was erased.').waitFor();
  await other.getByRole('heading', { name: 'Before you start' }).waitFor();
  // Not even the lock or the agreement to the terms may remain, and the other window must not have
  // written anything back.
  expect(await storage(page)).toEqual({});
});

/** WebAuthn refuses an IP address as the relying party. */
async function openWithAuthenticator(hasPrf: boolean) {
  const page = await newWindow(await device({ agreed: false, autoUnlock: false, viewport: PHONE }));
  // The virtual authenticator belongs to this session and has to be in place before the set-up
  // offers a fingerprint.
  const session = await page.context().newCDPSession(page);
  await session.send('WebAuthn.enable');
  const { authenticatorId } = await session.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      hasPrf,
    },
  });
  // Its origin isn't the one on which `device` stored that the set-up walkthrough was seen.
  await page.addInitScript(() => localStorage.setItem('huvo-tour', 'done'));
  await page.goto(inject('app').replace('127.0.0.1', 'localhost'));
  await agreeToTerms(page);
  await choosePin(page);
  // Bits that are left out go back to false, so `setFault({})` ends the fault.
  const setFault = (fault: { isBogusSignature?: boolean; isBadUV?: boolean }): Promise<unknown> =>
    session.send('WebAuthn.setResponseOverrideBits', { authenticatorId, ...fault });
  // With false, the authenticator itself fails to verify the user, as a reader does with a strange
  // finger.
  const recognise = (isUserVerified: boolean): Promise<unknown> =>
    session.send('WebAuthn.setUserVerified', { authenticatorId, isUserVerified });
  return { page, setFault, recognise };
}

test('with PRF, a fingerprint from the set-up opens the vault, and a refused one leaves the PIN', async () => {
  const { page, recognise, setFault } = await openWithAuthenticator(true);
  await press(page, 'Turn it on');
  await toasted(page, 'Biometric unlock on');
  await page.reload();
  // No PIN is typed after the reload, so the settings can be reached only if the fingerprint has
  // opened the vault.
  await openSecurity(page);
  await page.getByText('the key is bound to your biometric').waitFor();

  // The answer arrives, but without the mark that the user was verified, so the app has to look at
  // that mark itself.
  await setFault({ isBadUV: true });
  await press(page, 'Lock now');
  await page.getByText('The device did not verify you').waitFor();
  await setFault({});
  await recognise(false);
  await press(page, 'Use fingerprint or face');
  await page.getByText('Biometric check cancelled. Use the PIN.').waitFor();
  await enterPin(page);
  // Turning it off must also take the fingerprint button from the lock screen, which is checked
  // after locking again.
  await page.getByLabel('Unlock with fingerprint, face or Windows Hello').uncheck();
  await press(page, 'Lock now');
  await lockScreen(page).waitFor();
  expect(await page.getByRole('button', { name: /fingerprint/ }).count()).toBe(0);
});

test('without PRF, a fingerprint opens the vault only with a valid signature and the device’s key', async () => {
  const { page, setFault } = await openWithAuthenticator(false);
  await press(page, 'Not now');
  await openSecurity(page);
  await page.getByLabel('Unlock with fingerprint, face or Windows Hello').check();
  await toasted(page, 'Biometric unlock on (key kept on this device)');

  // Set before the reload, because the lock screen asks for the fingerprint by itself as soon as
  // it loads.
  await setFault({ isBogusSignature: true });
  await page.reload();
  await page.getByText('Biometric check failed').waitFor();
  await setFault({});
  await press(page, 'Unlock with fingerprint or face');
  await page.getByRole('heading', { name: 'Settings' }).waitFor();

  // Removes the database that holds the device's key. The signature is valid again by now, so this
  // shows that a signature alone doesn't open the vault.
  await page.evaluate(() => new Promise(resolve => (indexedDB.deleteDatabase('huvo').onsuccess = resolve)));
  await page.reload();
  await page.getByText('The biometric key is missing on this device; use the PIN').waitFor();
  // The PIN doesn't depend on the deleted key, so it still opens the vault.
  await enterPin(page);
  await page.getByRole('heading', { name: 'Settings' }).waitFor();
});

test('at a plain http address, Zarn says what it needs', async () => {
  const page = await newWindow(await device());
  await page.route('**', async route =>
    route.fulfill({
      response: await route.fetch({ url: route.request().url().replace('zarn.test', '127.0.0.1') }),
    }),
  );
  await page.goto(inject('app').replace('127.0.0.1', 'zarn.test'));
  await page.getByText('Zarn needs https or localhost').waitFor();
});
