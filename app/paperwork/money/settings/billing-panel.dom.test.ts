/*
 * Drives the billing panel in a real browser, typing and pressing as a user would, and checks what
 * reaches the store. `show` stores the settings, draws the panel and redraws it after every store
 * change, so inputs and open forms have to survive a redraw. `stop` holds the subscription of the
 * current test, which is why each test calls `show` first.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { find, press, texts, toasts } from '../../../../test/dom';
import { h } from '../../../core/base/element';
import { db, subscribe } from '../../../core/store/database';
import type { Billing } from '../../../core/store/model';
import '../../../styles.css';
import { payMethods, setBilling } from '../billing';
import { storeJob } from '../fixtures/job';
import { billingPanel, panels } from './billing-panel';

let stop: () => void;
// Without `stop`, the panel of a finished test would go on redrawing during the next one.
afterEach(() => {
  stop();
  vi.restoreAllMocks();
});

function show(settings: Partial<Billing>): void {
  storeJob({}, { billing: { ...settings, updatedAt: 0 } });
  const holder = h('div', null, billingPanel());
  document.body.replaceChildren(holder);
  stop = subscribe(() => holder.replaceChildren(billingPanel()));
}

// Zero is below the minimum of 1, so 12 stays stored. An emptied rate must become '' and not 0,
// which would be a rate of its own.
test('an emptied rate is stored as empty, and a number out of range is refused', async () => {
  show({ dayRate: 600, nextInvoice: 12 });
  await page.getByLabelText('Next invoice number').fill('0');
  await userEvent.keyboard('{Enter}');
  expect(toasts()).toEqual([expect.stringMatching(/^Next invoice number: /)]);
  await page.getByLabelText('Day rate').fill('');
  await userEvent.keyboard('{Enter}');
  expect(db.billing).toMatchObject({ dayRate: '', nextInvoice: 12 });
});

// A day rate wins over an hour rate when both are set.
test.each([
  [{}, 'No rates yet'],
  [{ dayRate: 600, hourRate: 85 }, '$600 a day'],
  [{ hourRate: 62.5, payMethods: [{ type: 'zelle', value: 'z' }] }, '$62.50/hour · 1 way to pay'],
])('the heading in Settings sums up %j', (settings, summary) => {
  show(settings);
  expect(panels[0]?.state?.()).toBe(summary);
});

test('older single fields become the list, an edit survives a change elsewhere, and an emptied list stays empty', async () => {
  show({ paypalMe: 'old' });
  await press(/^Edit/);
  await page.getByLabelText('PayPal.Me username').fill('new');
  // Puts Zelle ahead of PayPal while the PayPal form is open. Saving must find its entry by
  // identity, since the position has moved from 0 to 1.
  setBilling({ payMethods: [{ type: 'zelle', value: 'z' }, ...payMethods()] });
  await press('Save');
  expect(texts('.pay-methods li p')).toEqual(['z', 'new']);

  vi.spyOn(window, 'confirm').mockReturnValue(true);
  for (const name of ['Zelle', 'PayPal']) await press(`Remove ${name}`);
  await expect.poll(payMethods).toEqual([]);
  // The old `paypalMe` field must not bring the removed entry back.
  expect(find('.pay-methods').textContent).toContain('No ways to pay yet');
});

test('a payment page that would give no Pay button is not accepted', async () => {
  show({});
  await press('+ Add a way to pay');
  await press(/^Stripe/);
  const link = page.getByRole('textbox', { name: 'Payment link' });
  await link.fill('buy.stripe.com/abc');
  await press('Add');
  expect(payMethods()).toEqual([]);
  await link.fill('https://buy.stripe.com/abc');
  await press('Add');
  const stripe = { id: expect.any(String) as string, type: 'stripe', value: 'https://buy.stripe.com/abc' };
  expect(payMethods()).toMatchObject([stripe]);

  await press('+ Add a way to pay');
  await press(/^PayPal/);
  const username = page.getByRole('textbox', { name: 'PayPal.Me username' });
  for (const wrong of ['ana@example.com', 'https://www.paypal.com/checkoutnow?token=5O1']) {
    await username.fill(wrong);
    await press('Add');
    expect((username.element() as HTMLInputElement).validationMessage).toContain('not an email');
  }
  expect(payMethods()).toHaveLength(1);
});
