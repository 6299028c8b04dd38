/** What the panel offers when a linked server has changed, against a real server. */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { commands, page } from 'vitest/browser';
import { press, toasts } from '../../../test/dom';
import { cloud } from '../../core/store/cloud';
import { sync } from '../engine';
import { addCrew, crewIn, resetDevice } from '../fixtures/devices';
import { TEST_STORAGES } from '../fixtures/storages';
import { linkOrUndo } from '../linking';
import { storagePanel } from '../panel/panel';
import { settings } from '../registrations';
import { webdavAdapter } from './adapter';

/**
 * Links a real server, spoils the link from outside the panel, and repairs it with the panel's own
 * controls. The server is started once for both tests, which are skipped if there is none. Whether
 * it exists has to be known before the tests are declared, because `runIf` takes its answer at
 * that moment.
 */
const hasServer = await commands.hasWebdavServer();
if (hasServer) await commands.startWebdav();
afterAll(() => commands.stopWebdav());

beforeEach(async () => {
  document.body.replaceChildren();
  await resetDevice();
});

async function linkServer(): Promise<void> {
  await TEST_STORAGES.webdav().signIn();
  await linkOrUndo(webdavAdapter());
  document.body.append(storagePanel().el);
}

test.runIf(hasServer)('a changed password is typed into one box', async () => {
  await linkServer();
  const { pass = '' } = settings.webdav();
  settings.setWebdav({ ...settings.webdav(), pass: 'the old one' });
  // An adapter keeps the credentials it was created with, so the old one would still get in with
  // the right password.
  cloud.adapter = webdavAdapter();
  addCrew('mine');
  await sync();
  expect([cloud.status, cloud.error]).toEqual(['error', 'WebDAV: wrong username or password']);

  await page.getByLabelText('New app password').fill('still wrong');
  await press('Save and sync');
  await expect.poll(toasts).toEqual([expect.stringContaining('wrong username or password')]);
  // The box has to be filled again, because each attempt clears the typed password before it
  // connects.
  await page.getByLabelText('New app password').fill(pass);
  await press('Save and sync');
  await expect.poll(toasts).toContain('Password saved. Up to date.');
  expect([cloud.status, crewIn(await webdavAdapter().read())]).toEqual(['synced', ['mine']]);
});

test.runIf(hasServer)('a folder that was deleted on the server is created again', async () => {
  await linkServer();
  const { url = '', user, pass } = settings.webdav();
  // `btoa` takes only characters up to U+00FF. The inner calls turn the text into its UTF-8 bytes,
  // one character each.
  const Authorization = `Basic ${btoa(unescape(encodeURIComponent(`${user}:${pass}`)))}`;
  await fetch(`${url}/`, { method: 'DELETE', headers: { Authorization } });
  addCrew('mine');
  await sync();
  // This text comes from a failed upload; a read would take a 404 for a missing copy.
  expect(cloud.error).toMatch(/^WebDAV 40[49]\. The folder for your copy is no longer on the server$/);
  await press('Create the folder again');
  await expect.poll(toasts).toEqual(['Created. Up to date.']);
  expect(crewIn(await webdavAdapter().read())).toEqual(['mine']);
});
