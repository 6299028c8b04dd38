/** Files and notification buttons that reach the app through its service worker. */
import type { BrowserContext, Page } from 'playwright';
import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { newWindow, openApp, pastLock, stored, tabTo } from './app';
import { serveSite, visit, type Site } from './site';
import { toasted } from './toasts';

interface Shared {
  title?: string;
  text?: string;
  files?: string[];
}

/** Sends what the browser sends when another app shares something with the installed app. */
async function share(
  context: BrowserContext,
  { app }: Site,
  { files = [], ...fields }: Shared,
): Promise<Page> {
  const page = await newWindow(context);
  await page.goto(`${app}terms.html`);
  const loaded = page.waitForEvent('load');
  await page.evaluate(
    ([action, fields, files]) => {
      const form = document.createElement('form');
      Object.assign(form, { action, method: 'post', enctype: 'multipart/form-data' });
      for (const [name, value] of Object.entries(fields)) {
        const box = Object.assign(document.createElement('input'), { name, value });
        form.append(box);
      }
      if (files.length) {
        const chosen = new DataTransfer();
        for (const name of files) chosen.items.add(new File([`INT. ${name} - DAY\nWide shot`], name));
        const box = Object.assign(document.createElement('input'), {
          name: 'file',
          type: 'file',
          multiple: true,
        });
        box.files = chosen.files;
        form.append(box);
      }
      document.body.append(form);
      form.submit();
    },
    [`${app}share`, fields, files] as const,
  );
  await loaded;
  await pastLock(page);
  return page;
}

const sheets = (page: Page) => page.getByRole('dialog', { name: 'A file for Zarn', includeHidden: true });
const names = (page: Page): Promise<string[]> => sheets(page).locator('.handed-in > b').allTextContents();

test('shared files arrive once the app is unlocked, and a shot list reaches its booking', async () => {
  const site = await serveSite();
  const data = { bookings: [{ id: 'b', title: 'Harbour film', date: todayISO() }] };
  const context = await visit(site, { data });
  site.down = true;

  const files = Array.from({ length: 12 }, (_, at) => `${at + 1}.txt`);
  const page = await share(context, site, { files });
  // The newest sheet is the first file's. Only ten files are taken.
  await expect.poll(() => names(page)).toEqual(files.slice(0, 10).reverse());
  expect(new URL(page.url()).search).toBe('');
  expect(await page.evaluate(async () => (await (await caches.open('huvo-share')).keys()).length)).toBe(0);

  const top = sheets(page).last();
  await tabTo(page, top.getByRole('button', { name: /^Harbour film ·/ }));
  await page.keyboard.press('Enter');
  await expect
    .poll(async () => (await stored(page)).bookings?.[0]?.shots)
    .toMatchObject([{ text: 'Wide shot' }]);
  await expect.poll(() => names(page)).toEqual(files.slice(1, 10).reverse());
  await page.close();

  const text = await share(context, site, { title: 'Two shots', text: 'Close-up' });
  await expect.poll(() => names(text)).toEqual(['Shared text.txt']);
  const blank = await share(context, site, { text: '  ' });
  await toasted(
    blank,
    'Nothing arrived from the other app: it was empty, or this device has no room for it.',
  );
  expect(await sheets(blank).count()).toBe(0);
});

test('a break notification’s buttons reach the app’s window, and no other page of the site', async () => {
  const site = await serveSite();
  const context = await visit(site, { permissions: ['notifications'] });
  const [worker] = context.serviceWorkers();
  const terms = await openApp(context, `${site.app}terms.html`);
  const app = await openApp(context, site.app);
  for (const page of [terms, app])
    await page.evaluate(() => {
      Object.assign(window, { received: [] });
      navigator.serviceWorker.addEventListener('message', ({ data }) =>
        Reflect.get(window, 'received').push(data.type),
      );
      navigator.serviceWorker.startMessages();
    });
  // Headless Chromium shows no notifications, so the worker gets the event that a press on a button causes.
  const press = (action: string) =>
    worker!.evaluate(async action => {
      const scope = globalThis as unknown as ServiceWorkerGlobal;
      await scope.registration.showNotification('Break’s up', { tag: 'huvo-break' });
      const [notification] = await scope.registration.getNotifications();
      dispatchEvent(new scope.NotificationEvent('notificationclick', { action, notification }));
    }, action);
  const received = (page: Page) => page.evaluate(() => Reflect.get(window, 'received'));
  for (const action of ['back', '', 'later']) await press(action);
  await expect.poll(() => received(app)).toEqual(['break-end', 'break-extend']);
  expect(await received(terms)).toEqual([]);

  await app.close();
  // Only a real press lets a worker open a window.
  await worker!.evaluate(() => {
    const { clients } = globalThis as unknown as ServiceWorkerGlobal;
    clients.openWindow = async url => {
      Object.assign(globalThis, { opened: url });
      return { postMessage: (message: object) => Object.assign(globalThis, { message }) };
    };
  });
  await press('later');
  await expect
    .poll(() =>
      worker!.evaluate(() => [Reflect.get(globalThis, 'opened'), Reflect.get(globalThis, 'message')]),
    )
    .toEqual([`${site.app}index.html`, { type: 'break-extend' }]);
});

interface ServiceWorkerGlobal {
  registration: ServiceWorkerRegistration;
  NotificationEvent: new (type: string, init: { action: string; notification?: Notification }) => Event;
  clients: { openWindow: (url: string) => Promise<{ postMessage: (message: object) => void }> };
}
