/** The prompter on another screen, with this window as its remote. */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { blank, type TimecodeLog } from '../app/core/store/model';
import { buildScript, textToLines } from '../app/formats/scripts/script';
import { device, goTo, openApp, PHONE, PIN, stored } from './app';
import { linkDevices } from './link-devices';

const TEXT = Array.from({ length: 30 }, (_, at) => `ANA: Line ${at} tells how the barrels are made.`).join(
  '\n',
);
const SCRIPT = buildScript('The brewery film', textToLines(TEXT));
const LOG: TimecodeLog = { id: 'log', title: 'Day 1', rate: '25', notes: [], scriptAt: 1, script: SCRIPT };
const data = { ...blank(), logs: [LOG] };

async function openPane(page: Page): Promise<void> {
  await goTo(page, 'tcnotes');
  // count() answers at once instead of waiting, so the log is clicked when none is on the page at
  // that moment, and a page that already shows one goes straight on to the tab.
  if (!(await page.locator('.tc-log').count())) await page.getByRole('button', { name: 'Day 1' }).click();
  await page.getByRole('tab', { name: 'Prompter' }).click();
}
const lockScreen = (page: Page): Locator => page.getByRole('dialog', { name: 'Zarn is locked' });
async function lock(page: Page): Promise<void> {
  // The button may sit behind an open dialog, such as the prompter. includeHidden finds it there,
  // and a dispatched event skips the checks of a real click, which needs a visible, uncovered
  // target.
  await page.getByRole('button', { name: 'Lock Zarn', includeHidden: true }).dispatchEvent('click');
  await lockScreen(page).waitFor();
}
async function unlock(page: Page): Promise<void> {
  // The keys go to whatever has the focus, so typing before the lock screen is up would lose the
  // PIN.
  await lockScreen(page).waitFor();
  await page.keyboard.type(PIN);
  await lockScreen(page).waitFor({ state: 'detached' });
}
const lineNow = (page: Page): Promise<string> => page.locator('.pr-line.now').innerText();
const litLine = (page: Page): Promise<string> => page.locator('.pr-rlist [aria-current]').innerText();

test('a phone prompts on the linked tablet, and logs the take', async () => {
  const phone = await openApp(await device({ viewport: PHONE, data }));
  const tablet = await openApp(await device({ autoUnlock: false }));
  await unlock(tablet);
  await linkDevices(phone, tablet);
  await tablet.getByRole('button', { name: /^🔗/ }).click();
  await openPane(phone);
  await phone.getByRole('button', { name: /^🔗 Prompt on / }).click();
  const remote = phone.getByRole('dialog', { name: 'Prompter remote' });
  const prompter = tablet.getByRole('dialog', { name: 'Teleprompter' });
  await prompter.waitFor();
  expect(await tablet.getByRole('dialog').count()).toBe(1);
  await remote.getByText(/^paused · \d+:\d\d left$/).waitFor();

  await remote.getByRole('button', { name: /Line 7 / }).click();
  await expect.poll(() => lineNow(tablet)).toContain('Line 7 ');
  await expect.poll(() => litLine(phone)).toContain('Line 7 ');
  await remote.getByRole('button', { name: 'Roll: start a take' }).click();
  await expect.poll(() => prompter.getAttribute('data-state')).toBe('running');
  await remote.getByText(/^● REC take 1 · running/).waitFor();

  await lock(tablet);
  await remote.getByText(/^Waiting: .* is locked\. Unlock it/).waitFor();
  // Play is pressed while the tablet is locked. After the unlock the take is still number 1 and
  // paused, so the press is not kept and carried out later.
  await remote.getByRole('button', { name: '▶ Play' }).click();
  await unlock(tablet);
  await remote.getByText(/^● REC take 1 · paused/).waitFor();

  await remote.getByRole('button', { name: 'Settings of the prompter on' }).click();
  const settings = phone.getByRole('dialog', { name: /^Settings on / });
  await settings.getByRole('button', { name: 'Format' }).click();
  await settings.getByRole('button', { name: 'Tight' }).click();
  // The setting is changed on the phone but kept in the tablet's own storage, and arrives with a
  // delay, hence the poll. The pattern matches a spacing such as 1.2, but not a whole 1 or 2,
  // which JSON writes without a point.
  await expect
    .poll(() => tablet.evaluate(() => localStorage.getItem('huvo-prompter')))
    .toContain('"spacing":1.');
  await settings.getByRole('button', { name: 'Close' }).click();

  // Closing the remote ends the take and closes the prompter.
  await phone.keyboard.press('Escape');
  await prompter.waitFor({ state: 'detached' });
  const [take] = (await stored(phone)).logs?.[0]?.notes ?? [];
  expect(take).toMatchObject({ kind: 'roll', take: 1, dur: expect.stringMatching(/^\d:\d\d$/) });
  // The comparison is with the whole list: the take has to reach the tablet as the same note, and
  // the tablet may not add one of its own.
  await expect.poll(async () => (await stored(tablet)).logs?.[0]?.notes).toEqual([take]);

  // A prompter that was opened on the tablet itself is taken over where it stands.
  await openPane(tablet);
  await tablet.getByRole('button', { name: 'Open the prompter' }).click();
  // At the end nothing is left to read. The remote's "0:00 left" thus shows that it took over the
  // tablet's place; a fresh start would show more time.
  await tablet.keyboard.press('End');
  await phone.getByRole('button', { name: /^🔗 Prompt on / }).click();
  await remote.getByText(/^paused · 0:00 left$/).waitFor();
  await tablet.close();
  await remote.getByText('The link to the other device was lost. Link them again to carry on.').waitFor();
});

test('a computer prompts on its second screen, until the device is erased', async () => {
  // Without these flags, a headless browser has one screen.
  const args = ['--screen-info={0,0 1600x1200}{1600,0 1280x720}'];
  const context = await device({ data, args });
  const page = await openApp(context);
  const tools = await context.newCDPSession(page);
  const { targetInfo } = (await tools.send('Target.getTargetInfo')) as {
    targetInfo: { browserContextId?: string };
  };
  // Browsers ask the user before a page may place windows on other screens, and no one can answer
  // here. The grant is tied to the context of this page.
  await tools.send('Browser.grantPermissions', {
    permissions: ['windowManagement'],
    browserContextId: targetInfo.browserContextId,
  });
  await openPane(page);
  // The wait starts before the click, as the window could open before a later wait began
  // listening.
  const opened = context.waitForEvent('page');
  await page.getByRole('button', { name: '🖥 Second screen' }).click();
  const window = await opened;
  const remote = page.getByRole('dialog', { name: 'Prompter remote' });
  await remote.getByText(/^paused · /).waitFor();
  // The first screen covers x from 0 to 1599, so 1600 is the left edge of the second.
  await expect.poll(() => window.evaluate(() => screenX)).toBeGreaterThanOrEqual(1600);

  await page.keyboard.press('PageDown');
  await expect.poll(() => lineNow(window)).toContain('Line 1 ');
  await window.bringToFront();
  await window.keyboard.press('r');
  await remote.getByRole('button', { name: 'Cut take 1' }).waitFor();

  await window.reload();
  await expect.poll(() => lineNow(window)).toContain('Line ');
  const closed = window.waitForEvent('close');
  await page.evaluate(() => localStorage.setItem('huvo-erasing', '1'));
  await closed;
  await remote.getByText('The prompter window was closed.').waitFor();
});

test('a locked app sends its script to no window, and logs no take from there', async () => {
  const context = await device({ data, autoUnlock: false });
  const page = await openApp(context);
  await unlock(page);
  await openPane(page);
  const opened = context.waitForEvent('page');
  await page.getByRole('button', { name: '🖥 Second screen' }).click();
  const shown = await opened;
  await expect.poll(() => lineNow(shown)).toContain('Line 0 ');

  await lock(page);
  // A second prompter page, opened while the app is locked, must get no script. After the unlock
  // it receives the whole script without being opened again.
  const tab = await openApp(context, 'prompter.html');
  await shown.bringToFront();
  for (const key of ['r', 'f']) await shown.keyboard.press(key);
  await shown.getByText('Zarn is locked: unlock it to log takes and marks').waitFor();
  expect(await lineNow(shown)).toContain('Line 0 ');
  await tab.getByText('Zarn is locked. Unlock it, and the script shows here.').waitFor();

  await page.bringToFront();
  await unlock(page);
  await expect.poll(() => tab.locator('.pr-line').count()).toBe(SCRIPT.paras.length);
  // The r pressed during the lock must not turn into a take after the unlock.
  expect((await stored(page)).logs?.[0]?.notes).toEqual([]);
});
