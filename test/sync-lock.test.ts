/** Syncing while the lock seals the data: a hidden page, the lock screen, a second window and an erase. */
import type { BrowserContext, Page } from 'playwright';
import { expect, test } from 'vitest';
import type { LockConfig } from '../app/lock/config';
import { device, openApp, pastLock, PHONE, PIN, setHidden } from './app';
import { Dropbox, DROPBOX_KEY } from './stand-ins/dropbox';
import { Google, GOOGLE_CLIENT } from './stand-ins/google';
import { Network, type Fault, type Service } from './stand-ins/network';
import { routeThrough } from './stand-ins/playwright';
import {
  addCrew,
  button,
  crewOf,
  namesIn,
  openMoreWays,
  openSheet,
  statusIs,
  statusRow,
  storedNames,
} from './sync-steps';
import { toasted } from './toasts';
import { openVault } from './vault';

const DROPBOX_COPY = '/zarn-production-db.json';
/** Matches what must not be readable while sealed: tokens, the account's address and a crew member's name. */
const SECRETS = /access-|refresh-|dana@|"Ada"/;

const plainStorage = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(() => Object.fromEntries(Object.entries<string>(localStorage)));

async function secretsInVault(page: Page): Promise<Record<string, string>> {
  const { 'huvo-lock': lock = '', 'huvo-vault': vault = '' } = await plainStorage(page);
  return openVault(PIN, JSON.parse(lock) as LockConfig, vault).extras;
}

const expectSealed = (page: Page): Promise<void> =>
  expect.poll(async () => Object.values(await plainStorage(page)).join()).not.toMatch(SECRETS);

async function enterPin(page: Page): Promise<void> {
  await page.getByRole('dialog', { name: 'Zarn is locked' }).waitFor();
  await page.keyboard.type(PIN);
  await pastLock(page);
}

/** Holds up the next request whose URL has this part. Resolves with the function that lets it go on, or fail. */
const holdAt = (network: Network, part: string): Promise<(fault?: Fault) => void> =>
  new Promise(held => {
    network.fault = ({ url }) => {
      if (!url.includes(part)) return undefined;
      network.fault = () => {};
      return new Promise<Fault | void>(release => held(release));
    };
  });

/** A phone on which the tests type the PIN themselves, with the storage sheet open. */
async function newPhone(
  service: Service,
): Promise<{ page: Page; context: BrowserContext; network: Network }> {
  const context = await device({ viewport: PHONE, data: crewOf('Ada'), autoUnlock: false });
  await context.addInitScript(keys => Object.assign(localStorage, keys), {
    'huvo-own-dropbox': DROPBOX_KEY,
    'huvo-own-google': GOOGLE_CLIENT,
  });
  const network = new Network(service);
  await routeThrough(context, network);
  const page = await openApp(context);
  await enterPin(page);
  await openSheet(page);
  return { page, context, network };
}

test('Google’s answer arrives while its window hides the app, and a second window follows', async () => {
  const google = new Google();
  const inDrive = (): unknown[] => namesIn(JSON.parse(google.files[0]?.text ?? '{}'));
  const { page, context, network } = await newPhone(google);

  async function signInWhileHidden(buttonName: string): Promise<void> {
    const asked = holdAt(network, '/gsi/token');
    await button(page, buttonName).click();
    const answer = await asked;
    await setHidden(page, true);
    await expectSealed(page);
    network.calls.length = 0;
    answer();
    await expect.poll(() => secretsInVault(page)).toHaveProperty('huvo-google-tokens');
    await expect.poll(() => secretsInVault(page)).toHaveProperty('huvo-cloud-who');
    await expectSealed(page);
    expect(network.calls.filter(({ url }) => url.includes('/files'))).toEqual([]);
    await setHidden(page, false);
  }

  await signInWhileHidden('Connect Google Drive');
  await toasted(page, 'Connected to Google Drive. Up to date.');
  expect(inDrive()).toEqual(['Ada']);

  const second = await openApp(context);
  await enterPin(second);
  await statusIs(second, 'synced');
  google.revoke();
  await addCrew(second, 'Bo');
  await statusIs(second, 'needs-permission');
  await setHidden(second, true);

  await page.bringToFront();
  // The first tap may still send the old token, if this window hasn't read the other's vault yet.
  await expect.poll(() => button(page, 'Sync now').click().then(inDrive)).toEqual(['Ada', 'Bo']);
  await setHidden(second, false);
  await statusIs(second, 'synced');
  await second.close();
  await statusIs(page, 'synced');

  google.revoke();
  await button(page, 'Sync now').click();
  await statusIs(page, 'needs-permission');
  await signInWhileHidden('Sign in again');
  await toasted(page, 'Signed in again. Up to date.');
});

test('Dropbox returns through the lock screen, and syncs survive hiding, locking and an erase', async () => {
  const dropbox = new Dropbox();
  const inDropbox = (): unknown[] => namesIn(JSON.parse(dropbox.files.get(DROPBOX_COPY) ?? '{}'));
  const addElsewhere = (name: string): void => {
    const copy = JSON.parse(dropbox.files.get(DROPBOX_COPY) ?? '') as { crew: object[] };
    copy.crew.push({ id: name, name, updatedAt: 1 });
    dropbox.files.set(DROPBOX_COPY, JSON.stringify(copy));
  };
  const { page, network } = await newPhone(dropbox);

  await openMoreWays(page);
  await button(page, 'Connect Dropbox').click();
  await page.getByRole('link', { name: 'Allow' }).click();
  await enterPin(page);
  await statusIs(page, 'synced');
  expect([new URL(page.url()).search, inDropbox()]).toEqual(['', ['Ada']]);

  // A phone breaks the connection of a hidden page, and reports that only when the page is back.
  let held = holdAt(network, '/files/upload');
  await addCrew(page, 'Bo');
  let release = await held;
  expect(await statusRow(page)).toEqual(['Saving…', 'Saving to Dropbox…', 'Your changes are being copied.']);
  await setHidden(page, true);
  await expectSealed(page);
  await setHidden(page, false);
  release('request lost');
  await expect.poll(inDropbox).toEqual(['Ada', 'Bo']);
  await statusIs(page, 'synced');

  // The token is renewed, and another device's record arrives, behind the lock screen. Both outlast a restart.
  const tokenInVault = async (): Promise<unknown> => (await secretsInVault(page))['huvo-dbx-token'];
  addElsewhere('Cy');
  await page.clock.setSystemTime(Date.now() + 5 * 3_600_000);
  held = holdAt(network, '/oauth2/token');
  await addCrew(page, 'Di');
  release = await held;
  await page.locator('#lockBtn').dispatchEvent('click');
  await expectSealed(page);
  const oldToken = await tokenInVault();
  release();
  await expect.poll(tokenInVault).not.toBe(oldToken);
  await expect.poll(() => storedNames(page)).toEqual(['Ada', 'Bo', 'Cy', 'Di']);
  await expectSealed(page);
  await page.reload();
  expect(inDropbox()).toEqual(['Ada', 'Bo', 'Cy']);
  network.calls.length = 0;
  await enterPin(page);
  await statusIs(page, 'synced');
  expect(inDropbox()).toEqual(['Ada', 'Bo', 'Cy', 'Di']);
  expect(network.calls.filter(({ url }) => url.includes('/oauth2/'))).toEqual([]);

  // A download finishes after the erase. It must not refill the device, and the blank database must not be uploaded.
  await openSheet(page);
  addElsewhere('Ed');
  held = holdAt(network, '/files/download');
  await button(page, 'Sync now').click();
  release = await held;
  await button(page, 'Erase all data on this device…').click();
  await button(page, 'Yes, erase everything').click();
  release();
  await page.getByLabel('New PIN', { exact: true }).waitFor();
  expect(JSON.stringify(await plainStorage(page))).not.toMatch(/Ada|huvo-(dbx|provider|vault|sync-at)/);
  expect([inDropbox(), network.unknown]).toEqual([['Ada', 'Bo', 'Cy', 'Di', 'Ed'], []]);
});
