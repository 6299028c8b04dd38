/** A phone on location and a laptop at the office work offline on the same job, then sync. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import type { Database } from '../app/core/store/model';
import { DESK, device, goTo, openApp, pastLock, PHONE, stored } from './app';
import { Network } from './stand-ins/network';
import { routeThrough } from './stand-ins/playwright';
import { button, connectWebdav, openMoreWays, openSheet, statusIs } from './sync-steps';
import { toasted } from './toasts';
import { WEBDAV_LOGIN, webdavService } from './webdav';
import { hasWebdavServer, startWebdavServer } from './webdav-server';

const MINUTE = 60_000;
const date = todayISO();

const DATA = {
  profile: { name: 'Zoe', currency: '£' },
  crew: ['Ann', 'Bo', 'Cy', 'Di'].map(name => ({ id: name, name, updatedAt: 1 })),
  gear: ['Camera', 'Lamp'].map(name => ({ id: name, name, updatedAt: 1 })),
  bookings: [
    {
      id: 'b',
      title: 'Harbour film',
      date,
      start: '09:00',
      end: '17:00',
      crew: ['Ann', 'Bo'],
      shots: ['Wide', 'Close'].map(text => ({ id: text, text })),
      invoice: {
        number: 'INV-1',
        status: 'Sent',
        date,
        lines: [{ id: 'l', desc: 'Day', qty: 1, price: 1000 }],
        updatedAt: 1,
      },
      updatedAt: 1,
    },
  ],
};

async function openBooking(page: Page): Promise<void> {
  await page.reload();
  await pastLock(page);
  await goTo(page, 'bookings');
  await page
    .getByRole('button', { name: /Harbour film/ })
    .last()
    .click();
  await page.locator('#bk-shots').waitFor();
}

async function edit(page: Page, change: (form: Locator) => Promise<void>): Promise<void> {
  await openBooking(page);
  await page.getByRole('button', { name: 'Edit', exact: true }).first().click();
  const form = page.getByRole('dialog');
  await change(form);
  await form.getByRole('button', { name: 'Save' }).click();
  await form.waitFor({ state: 'detached' });
}

const fill = (page: Page, label: string, value: string): Promise<void> =>
  edit(page, form => form.getByLabel(label, { exact: true }).fill(value));

const tick = (page: Page, ...names: string[]): Promise<void> =>
  edit(page, async form => {
    for (const name of names) await form.getByRole('checkbox', { name }).check();
  });

async function openInvoice(page: Page): Promise<void> {
  await openBooking(page);
  await page.getByText('Workflow, budget, quote & invoice').click();
  await page.locator('#bk-money').getByRole('button').first().click();
  await page.getByRole('tab', { name: 'Invoice' }).click();
}

async function addTravel(page: Page): Promise<void> {
  await openInvoice(page);
  await button(page, '✏️ Edit').click();
  const form = page.getByRole('dialog');
  await button(page, '+ Add').click();
  await form.getByLabel('Description').last().fill('Travel');
  await form.getByLabel('Price (£)').last().fill('50');
  await form.getByRole('button', { name: 'Save' }).click();
  await toasted(page, 'Invoice saved');
}

async function recordPayment(page: Page, method: string): Promise<void> {
  await openInvoice(page);
  await button(page, '💳 Record a payment').click();
  await page.getByLabel('Amount (£)').fill('500');
  await page.getByLabel('How it arrived').selectOption(method);
  await button(page, 'Record').click();
  await toasted(page, 'Payment recorded · balance £500.00');
}

async function typeOnCallSheet(page: Page, placeholder: string, text: string): Promise<void> {
  await openBooking(page);
  await page
    .getByRole('button', { name: /Call sheet/ })
    .first()
    .click();
  await page.getByRole('button', { name: 'Edit sheet' }).click();
  await page.getByPlaceholder(placeholder).fill(text);
  await button(page, '✓ Done').click();
}

test.runIf(hasWebdavServer())(
  'nothing that either did is lost, whatever the phone’s clock shows',
  async () => {
    const server = await startWebdavServer();
    onTestFinished(server.stop);

    async function linkedDevice(viewport: typeof DESK, data: object, clockAhead = 0) {
      const context = await device({ viewport, data });
      await context.addInitScript(ahead => {
        const now = Date.now.bind(Date);
        Date.now = () => now() + ahead;
      }, clockAhead);
      const network = new Network(webdavService(server.forward));
      await routeThrough(context, network);
      const page = await openApp(context);
      page.on('dialog', question => void question.accept());
      await openSheet(page);
      await openMoreWays(page);
      await connectWebdav(page, WEBDAV_LOGIN.pass);
      await toasted(page, /^Connected/);
      network.fault = () => 'request lost';
      return { page, network };
    }
    const laptop = await linkedDevice(DESK, DATA);
    const phone = await linkedDevice(PHONE, {}, 2 * MINUTE);

    await openBooking(phone.page);
    await phone.page.getByRole('checkbox', { name: 'Wide' }).check();
    await fill(phone.page, 'Notes', 'Park at the back');
    await recordPayment(phone.page, 'Cash');
    await typeOnCallSheet(phone.page, 'e.g. 14°C', 'Fog');
    await goTo(phone.page, 'crew');
    await button(phone.page, 'Edit Bo').click();
    await phone.page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();

    await tick(phone.page, 'Di', 'Lamp');

    await fill(laptop.page, 'Start', '07:00');
    await tick(laptop.page, 'Cy', 'Camera');
    await recordPayment(laptop.page, 'Bank transfer');
    await addTravel(laptop.page);
    await typeOnCallSheet(laptop.page, 'e.g. All black', 'Boots');
    await openBooking(laptop.page);
    await laptop.page.getByRole('textbox', { name: 'New shot' }).fill('Drone');
    await laptop.page.keyboard.press('Enter');
    await laptop.page.getByRole('checkbox', { name: 'Drone' }).waitFor();

    for (const { page, network } of [phone, laptop, phone]) {
      network.fault = () => {};
      await page.reload();
      await pastLock(page);
      await statusIs(page, 'synced');
    }
    const copy = readFileSync(join(server.root, 'Zarn/zarn-production-db.json'), 'utf8');
    for (const data of [await stored(phone.page), await stored(laptop.page), JSON.parse(copy) as Database]) {
      const [booking] = data.bookings ?? [];
      expect(booking).toMatchObject({
        notes: 'Park at the back',
        start: '07:00',
        callSheet: { weather: 'Fog', dress: 'Boots' },
        // The payments from both devices cover the line "Day", but not "Travel", which was added to it.
        invoice: { status: 'Sent', lines: [{ desc: 'Day' }, { desc: 'Travel', price: '50' }] },
      });
      expect(booking?.crew?.toSorted()).toEqual(['Ann', 'Cy', 'Di']);
      expect(booking?.gear?.toSorted()).toEqual(['Camera', 'Lamp']);
      const shots = booking?.shots?.map(({ text, done }) => `${text}${done ? ' ✓' : ''}`).sort();
      expect(shots).toEqual(['Close', 'Drone', 'Wide ✓']);
      const methods = booking?.invoice?.payments?.map(({ method }) => method).sort();
      expect(methods).toEqual(['Bank transfer', 'Cash']);
    }
  },
);
