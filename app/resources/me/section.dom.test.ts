/*
 * Renders the Me section in a real browser and reads the QR codes back out of the drawn SVG, so
 * the tests compare what a phone would scan. The sharing slot is filled and loaded once, before
 * the first test, because the section reads its entries synchronously while it renders. From there
 * `open` sets the link, replaces the stored data, renders and picks a tab, and `code` waits for
 * the drawing, which arrives later.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { button, find, texts } from '../../../test/dom';
import { h } from '../../core/base/element';
import { replace } from '../../core/store/database';
import { lsGet } from '../../core/store/device';
import { blank, type Profile } from '../../core/store/model';
import { readCode } from '../../qr/fixtures/read-code';
import { contactSharing, type ContactSharing } from '../slots';
import { me } from './section';

/**
 * `contactLink` reads this variable when it is called, so a test can hand in a promise that is
 * still pending.
 */
let link: Promise<string>;
const sharing: Partial<ContactSharing> = { contactLink: () => link, vcard: ({ name }) => `FN:${name}` };
contactSharing.add(10, async () => sharing as ContactSharing);
await contactSharing.load();

const tab = (name: string) => page.getByRole('tab', { name });

async function open(
  profile: Partial<Profile>,
  mode: string,
  cardLink = Promise.resolve('https://a.example/'),
) {
  link = cardLink;
  replace({ ...blank(), profile: { ...blank().profile, ...profile } });
  const card = h('section');
  document.body.replaceChildren(card);
  me.render(card);
  await tab(mode).click();
}

async function code() {
  await expect.poll(() => document.querySelector('.qr svg')).not.toBeNull();
  return readCode(find('.qr').innerHTML);
}

// From 1601 characters the caption gains a caution. At 2800 the link no longer fits level M, so
// `paintQR` falls back to level L.
test.each([
  [1600, 'M', false],
  [1601, 'M', true],
  [2800, 'L', true],
])('a card link of %i characters gets a code at level %s', async (length, ecLevel, caution) => {
  const text = 'https://a.example/#'.padEnd(length, 'xY7');
  await open({ name: 'Ana' }, 'Contact card', Promise.resolve(text));
  expect(await code()).toMatchObject({ text, ecLevel });
  expect(find('.qr').ariaLabel).toBe('QR code that opens the contact card of Ana');
  expect(find('figcaption').textContent.includes('This is a long code')).toBe(caution);
});

test('a longer link gets no code', async () => {
  // One character more than the longest link accepted above. Level L could still hold it, so the
  // refusal comes from the length check in `paintQR`.
  await open({ name: 'Ana' }, 'Contact card', Promise.resolve('x'.repeat(2801)));
  await expect.poll(() => texts('.qr')).toEqual(['Too much data for a QR code — shorten your details.']);
});

test('the chosen mode is stored and focused, and a late link doesn’t replace its code', async () => {
  let finish!: (link: string) => void;
  const late = new Promise<string>(resolve => (finish = resolve));
  await open({ name: '🎬zoë van Dam', website: 'zoë.example' }, 'Contact card', late);
  await tab('Website').click();
  // The card's link resolves after the switch, so its code is painted into a box that has already
  // left the page.
  finish('https://late.example/');
  expect((await code())?.text).toBe('https://zoë.example');
  await expect.element(tab('Website')).toHaveFocus();
  expect([lsGet('huvo-me-code'), ...texts('.me-badge')]).toEqual(['site', '🎬V']);
});

test('an empty profile asks for details, and an unsafe website counts as none', async () => {
  await open({ website: 'javascript:alert(1)' }, 'Website');
  // `safeUrl` turns the `javascript:` address into an empty value, so the caption is the one for a
  // missing website.
  expect(texts('h2, .qr, figcaption')).toEqual([
    'Add your name',
    'Add your details to generate a QR code.',
    'Add your website first',
  ]);
  expect(document.querySelector('a')).toBeNull();
  for (const name of [/Share contact/, /card’s link/]) await expect.element(button(name)).toBeDisabled();
});
