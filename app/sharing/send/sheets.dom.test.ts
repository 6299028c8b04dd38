/*
 * Drives the crew and equipment sheets in a browser, from records put in the store to the link in
 * the text box, and reads links back with `readShared` to check what a recipient would get. The
 * tests share one store, one page and the saved choice of parts, so each fills the store first and
 * the cleanup resets the rest. Links are made asynchronously: `madeLink` waits for one, while
 * `toggle` and `pressNow` act at once, to catch the sheet before a link is ready.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, checkbox, find, press, pressNow, texts, toasts } from '../../../test/dom';
import { changeRecord, replace } from '../../core/store/database';
import { lsSet } from '../../core/store/device';
import { blank } from '../../core/store/model';
import { ONE_DAY, shoots } from '../../paperwork/callsheet/fixtures/shoots';
import '../../styles.css';
import { readShared } from '../documents/read';
import { savedLinkParts } from './crew-parts';
import { openCrewShare } from './crew-share';
import { openGearShare } from './gear-share';

// Closes the sheet and clears the saved parts, or the next test would find two sheets or start
// with other boxes ticked.
afterEach(async () => {
  await userEvent.keyboard('{Escape}');
  lsSet('huvo-crew-share', null);
  vi.restoreAllMocks();
});

/**
 * Gives '' both when there is no box and when the box is empty, so either counts as no link on
 * offer.
 */
const shownLink = (): string => document.querySelector<HTMLTextAreaElement>('.link-box')?.value ?? '';
async function madeLink(): Promise<string> {
  await expect.poll(shownLink).not.toBe('');
  return shownLink();
}
/**
 * Clicks the element directly instead of awaiting a simulated click, so the next line sees the
 * sheet before the new link is done.
 */
const toggle = (name: string | RegExp): void => (checkbox(name).element() as HTMLElement).click();
const mail = (): URL => new URL(find<HTMLAnchorElement>('a[href^="mailto:"]').href);

test('the crew sheet offers the old link nowhere while it makes a new one', async () => {
  replace(shoots(ONE_DAY));
  openCrewShare(ONE_DAY);
  const link = await madeLink();
  await expect.element(page.getByRole('img', { name: 'QR code' })).toBeInTheDocument();
  expect(mail().pathname).toBe('ana@example.com,cleo@example.com');
  expect(mail().searchParams.get('body')).toMatch(
    /^Hi all,\n\nHere is everything for Spring campaign on .+: times, the location, who is on, the scenes for each day and what we are shooting\.\n\n/,
  );
  expect(mail().searchParams.get('body')).toContain(
    `${link}\n\nIf plans change I'll send a new link.\n\nThanks,\nMara Lind · Lind Films`,
  );

  toggle('Client name');
  expect(shownLink()).toBe('');
  // Checks that nothing left in the result could still pass the old link on: no address, no QR
  // code and no enabled button.
  expect(document.querySelectorAll('.link-result :is([href], svg, button:enabled)')).toHaveLength(0);
  // The document leaves the client out altogether, and reading it back fills in ''.
  expect(await readShared(await madeLink())).toMatchObject({ client: '' });
  expect(savedLinkParts()).toMatchObject({ client: false, crew: true });
});

test('a link that finishes after a newer one is dropped', async () => {
  replace(shoots(ONE_DAY));
  let release!: () => void;
  const gate = new Promise<void>(resolve => (release = resolve));
  // Holds up only the first read, which belongs to the link started on opening. The link made
  // after the tick uses the real method and overtakes it.
  const reading = vi.spyOn(Response.prototype, 'arrayBuffer').mockImplementationOnce(async function (
    this: Response,
  ) {
    // Reads through `blob()`, because calling `arrayBuffer` here would go through the spy again.
    const bytes = await (await this.blob()).arrayBuffer();
    await gate;
    return bytes;
  });
  openCrewShare(ONE_DAY);
  toggle('Client name');
  const link = await madeLink();
  release();
  await reading.mock.results[0]?.value;
  // Lets the steps that follow the held read run, so that the old link has had its chance to
  // appear before the check.
  await new Promise(resolve => setTimeout(resolve));
  expect(shownLink()).toBe(link);
});

test('a long crew link names only the parts that make it long', async () => {
  // Random text hardly compresses, so 150 ids of 36 characters, 5,400 in all, make the link too
  // long for a QR code.
  const shots = Array.from({ length: 150 }, (_, i) => ({ id: `s${i}`, text: crypto.randomUUID() }));
  // An empty board schedules nothing, so the sheet has no row for scenes and must not advise
  // unticking them.
  const booking = { ...ONE_DAY, shots, board: {} };
  replace(shoots(booking));
  // "no" is not a boolean, so the client part falls back to its default, on. `false` for the crew
  // is valid and is kept.
  lsSet('huvo-crew-share', '{"client":"no","crew":false}');
  openCrewShare(booking);
  await madeLink();
  expect(texts('.check:not(:has(:checked))').join()).toMatch(/^Crew:.*,Client contacts and who is on set$/);
  expect(checkbox(/Scenes/).query()).toBeNull();
  expect(find('.link-code').textContent).toContain('Untick the shot list or the equipment list to get one');
});

test('the equipment sheet counts units, and takes its link away when the choice changes', async () => {
  replace({
    ...blank(),
    gear: [
      { id: 'panel', name: 'Panel', qty: 3, value: 100, serial: 'P-1' },
      { id: 'bag', name: 'Bag' },
    ],
    kits: [{ id: 'lights', name: 'Lights', gear: ['panel'] }],
  });
  const summary = (): string => find('.share-make p').textContent;
  openGearShare();
  // The panel counts three times and the bag once. Only the panel has a value, 3 × 100.
  expect(summary()).toBe('4 items, worth $300, and your 1 kit.');

  await press('A kit');
  await expect.element(button('A kit')).toHaveFocus();
  // Changes the item while the sheet is open, to prove that the link is made from the data at the
  // time of the press.
  changeRecord('gear', 'panel', item => void (item.firmware = '2.0'));
  await press(/Make the link/);
  expect(await readShared(await madeLink())).toMatchObject({ title: 'Lights', items: [{ firmware: '2.0' }] });
  expect(document.activeElement).toBe(find('.link-box'));
  expect(mail().searchParams.get('body')).toContain('Here is the “Lights” kit from Zarn (1 item)');

  await press('Pick items');
  expect([shownLink(), summary()]).toEqual(['', 'Tick the items to share.']);
  await expect.element(button(/Make the link/)).toBeDisabled();
  toggle('Panel ×3 S/N P-1');
  expect(summary()).toBe('3 items ticked.');
  // Starts a link that the tick on the next line outdates. That tick must also enable the button
  // again, or the second press would do nothing.
  pressNow(/Make the link/);
  toggle('Bag');
  pressNow(/Make the link/);
  // The bag comes first although it was ticked last, because the items follow the sorted list.
  expect(await readShared(await madeLink())).toMatchObject({ items: [{ name: 'Bag' }, { name: 'Panel' }] });
  toggle('Bag');
  expect(shownLink()).toBe('');
});

test('more items than a link carries are refused with advice', async () => {
  // One item more than the limit.
  replace({ ...blank(), gear: Array.from({ length: 2001 }, (_, i) => ({ id: `g${i}`, name: 'Cable' })) });
  openGearShare();
  await press(/Make the link/);
  // The dots in the numbers match whichever thousands separator the browser's locale uses.
  expect(find('[role="alert"]').textContent).toMatch(
    /2.000 items at most, and this is 2.001\. Share it in parts/,
  );
  // The refusal appears in the sheet alone, with neither a link nor a toast.
  expect([shownLink(), toasts()]).toEqual(['', []]);
});
