import type { ServerResponse } from 'node:http';
import type { BrowserContext, CDPSession, Page } from 'playwright';
import { beforeAll, expect, test } from 'vitest';
import { device, goTo, openApp, pastLock, PHONE, tabTo } from './app';
import { buildRevision, serveSite, visit, type Site } from './site';

const NEWER = 'newer99';
let newer = '';
beforeAll(async () => {
  newer = await buildRevision(NEWER);
});

const data = {
  logs: ['Harbour film', 'Wedding'].map(title => ({ id: title, title, rate: '25', notes: [] })),
};

/** Asks for an update, and resolves to what became of it. */
const update = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const registration = await navigator.serviceWorker.ready;
    try {
      await registration.update();
    } catch {
      return 'refused';
    }
    const worker = registration.installing ?? registration.waiting;
    if (!worker) return 'none';
    return new Promise<string>(resolve => {
      const look = (): void => {
        if (worker.state === 'redundant' || worker.state === 'activated') resolve(worker.state);
      };
      worker.addEventListener('statechange', look);
      look();
    });
  });

/** The build stamp that Settings shows. */
async function buildOf(page: Page): Promise<string | undefined> {
  await goTo(page, 'settings');
  const line = await page.getByText(/ · build /).textContent();
  return /build (\w{7})/.exec(line ?? '')?.[1];
}

async function openLog(page: Page, title: string): Promise<void> {
  await goTo(page, 'tcnotes');
  await page.getByRole('button', { name: title }).click();
}

test('a half-typed note survives an update until its author agrees to reload', async () => {
  const site = await serveSite();
  const context = await visit(site, { data, viewport: PHONE });
  const page = await openApp(context, site.app);
  const old = await buildOf(page);
  await openLog(page, 'Harbour film');
  await page.getByLabel('New note').fill('Best one');

  site.folder = newer;
  expect(await update(page)).toBe('activated');
  await page.getByText('Zarn has been updated.', { exact: true }).waitFor();
  expect(await buildOf(page)).toBe(old);
  // This page has not loaded that part of its build, and can't any more.
  await goTo(page, 'insurance');
  await page.getByText('Zarn has been updated: reload to open that section.').waitFor();

  const questions: string[] = [];
  let answer = false;
  page.on('dialog', dialog => {
    questions.push(dialog.message());
    void (answer ? dialog.accept() : dialog.dismiss());
  });
  const reload = page.getByRole('button', { name: 'Reload for the new version' });
  await reload.click();
  await expect.poll(() => questions).toEqual(['Reload now? Anything typed and not saved will be lost.']);
  await goTo(page, 'tcnotes');
  expect(await page.getByLabel('New note').inputValue()).toBe('Best one');

  answer = true;
  site.down = true;
  const reloaded = page.waitForEvent('load');
  await tabTo(page, reload);
  await page.keyboard.press('Enter');
  await reloaded;
  await pastLock(page);
  expect(await buildOf(page)).toBe(NEWER);
  await goTo(page, 'insurance');
  await page.getByRole('heading', { name: 'Insurance', level: 1 }).waitFor();
  expect(await page.locator('.update-bar').count()).toBe(0);
});

const cutOff = (response: ServerResponse): void =>
  void response.writeHead(200, { 'Content-Length': 1000 }).write('half', () => response.destroy());
const errorPage = (response: ServerResponse): void =>
  void response.writeHead(200, { 'Content-Type': 'text/html' }).end('<h1>Sign in to the Wi-Fi</h1>');
const missing = (response: ServerResponse): void => void response.writeHead(404).end();

async function expectOldBuildOffline(context: BrowserContext, site: Site, build?: string): Promise<void> {
  site.down = true;
  const page = await openApp(context, site.app);
  expect(await buildOf(page)).toBe(build);
  for (const id of ['crew', 'insurance', 'tcnotes'] as const) await goTo(page, id);
  await page.getByRole('heading', { name: 'Timecode notes', level: 1 }).waitFor();
  await page.close();
  site.down = false;
}

test('a first visit on a poor connection gets its offline copy in pieces, without a reload', async () => {
  const site = await serveSite();
  const context = await device({ app: site.app, data, serviceWorker: true });
  // The page fetches its own files first. Only then does the worker fetch its copy.
  const failing = new Set<string>();
  let answer = errorPage;
  site.fault = (path, response) => {
    if (!failing.has(path)) return false;
    answer(response);
    return true;
  };
  failing.add('sw.js');
  const page = await openApp(context, site.app);
  await goTo(page, 'settings');
  const says = (words: string): Promise<void> => page.getByText(words).first().waitFor({ state: 'attached' });
  /** Checks for updates, and returns the paths of the build's files that were fetched. */
  const fetched = async (result: string): Promise<string[]> => {
    site.requests.length = 0;
    await page.evaluate(() =>
      [...document.querySelectorAll('button')]
        .find(({ textContent }) => textContent === 'Check for updates')
        ?.click(),
    );
    await says('Checking…');
    await says('Check for updates');
    await says(result);
    return [...new Set(site.requests)].filter(path => path !== 'sw.js').sort();
  };
  const NOT_YET = 'some of its files could not be fetched or stored';
  await says('Zarn doesn’t work offline yet');

  failing.clear();
  for (const path of ['terms.html', 'icons/icon-64.png', 'privacy.html']) failing.add(path);
  expect((await fetched(NOT_YET)).length).toBeGreaterThan(100);
  answer = cutOff;
  expect(await fetched(NOT_YET)).toEqual([...failing].sort());
  failing.delete('icons/icon-64.png');
  answer = missing;
  expect(await fetched(NOT_YET)).toEqual(['icons/icon-64.png', 'privacy.html', 'terms.html']);
  failing.clear();
  const devtools = await context.newCDPSession(page);
  const { origin } = new URL(site.app);
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 });
  expect(await fetched(NOT_YET)).toEqual(['privacy.html', 'terms.html']);
  await devtools.send('Storage.overrideQuotaForOrigin', { origin });
  expect(await fetched('Zarn works offline on this device.')).toEqual(['privacy.html', 'terms.html']);
  const build = await buildOf(page);
  await page.close();
  await expectOldBuildOffline(context, site, build);
});

test('an update that breaks off anywhere leaves the working build in place', async () => {
  const site = await serveSite();
  const oldFolder = site.folder;
  const context = await visit(site);
  const page = await openApp(context, site.app);
  const old = await buildOf(page);
  const caches = (): Promise<string[]> => page.evaluate(() => window.caches.keys());
  const before = await caches();
  const forgetNewer = (): Promise<unknown> =>
    page.evaluate(
      async kept =>
        Promise.all(
          (await window.caches.keys())
            .filter(name => !kept.includes(name))
            .map(name => window.caches.delete(name)),
        ),
      before,
    );

  site.folder = newer;
  // The number of the request that fails. 0 is the one for the worker's script.
  for (const [failing, answer] of [
    [0, errorPage],
    [0, cutOff],
    [1, errorPage],
    [40, missing],
    [120, cutOff],
    [200, errorPage],
  ] as const) {
    let requests = 0;
    let broken = '';
    site.fault = (path, response) => {
      if ((path === 'sw.js' ? 0 : ++requests) === failing) broken = path;
      // The browser tries a request again when its connection breaks.
      if (path !== broken) return false;
      answer(response);
      return true;
    };
    await forgetNewer();
    expect(await update(page), `${failing}`).toMatch(/redundant|refused/);
    expect(await caches()).toEqual(expect.arrayContaining(before));
  }
  site.fault = null;
  await expectOldBuildOffline(context, site, old);

  const { origin } = new URL(site.app);
  const devtools: CDPSession = await context.newCDPSession(page);
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 });
  site.requests.length = 0;
  expect(await update(page)).toBe('redundant');
  // The files that had arrived outlived the visits in between.
  expect(site.requests).toEqual(['sw.js', expect.any(String)]);
  expect(await caches()).toEqual(expect.arrayContaining(before));
  // A part that is stored on first use still works while there is a connection.
  site.folder = oldFolder;
  const part = page.evaluate(async () => (await fetch('text-recognition/worker.min.js')).status);
  expect(await part).toBe(200);
  site.folder = newer;
  await devtools.send('Storage.overrideQuotaForOrigin', { origin });

  await forgetNewer();
  await devtools.send('ServiceWorker.enable');
  site.fault = (path, response) => {
    if (!path.endsWith('.css')) return false;
    // The browser stops the worker in the middle of its installation.
    void devtools.send('ServiceWorker.stopAllWorkers').then(() => response.writeHead(200).end());
    return true;
  };
  expect(await update(page)).toBe('redundant');
  site.fault = null;
  await expectOldBuildOffline(context, site, old);

  expect(await update(page)).toBe('activated');
  await expect.poll(caches).not.toContain(before[0]);
});

test('a page whose files disappear while it loads comes up in the new build', async () => {
  const site = await serveSite();
  site.fault = (path, response) => {
    if (!/^assets\/index-.*js$/.test(path) || site.folder === newer) return false;
    site.folder = newer;
    missing(response);
    return true;
  };
  const context = await visit(site);
  const page = await openApp(context, site.app);
  expect(await buildOf(page)).toBe(NEWER);
});

test('what was used with an older build, such as the PDF reader, works offline after the update', async () => {
  const site = await serveSite();
  const context = await visit(site, { data });
  const addScript = async (page: Page, title: string): Promise<void> => {
    await openLog(page, title);
    await page.getByRole('tab', { name: 'Script' }).click();
    await page.getByRole('button', { name: '📄 Add script' }).click();
    await page.getByLabel('Script file').setInputFiles('app/formats/scripts/fixtures/reportlab-japanese.pdf');
    await page.getByRole('button', { name: 'Use this script' }).click();
    await page.locator('.sc-para').first().waitFor();
  };
  const first = await openApp(context, site.app);
  await addScript(first, 'Harbour film');
  // Another build's files have other hashes, in their names or only in their content.
  const used = await first.evaluate(async () => {
    const cache = await caches.open('huvo-first-use');
    const keys = await cache.keys();
    for (const { url } of keys) {
      const [file = '', hash = ''] = url.split('?');
      await cache.delete(url);
      await cache.put(`${file.replace(/-.{8}(\.\w+)$/, '-OLDBUILD$1')}?${hash}`, new Response('old'));
    }
    // An older build's text recognition.
    await cache.put('text-recognition/eng.traineddata?old', new Response('old'));
    return keys.length;
  });
  // The reader, its worker and two character maps.
  expect(used).toBe(4);
  site.folder = newer;
  expect(await update(first)).toBe('activated');
  await first.close();

  site.down = true;
  const page = await openApp(context, site.app);
  expect(await page.evaluate(async () => (await fetch('text-recognition/eng.traineddata')).ok)).toBe(true);
  await goTo(page, 'tcnotes');
  await page.getByRole('button', { name: 'Logs' }).click();
  await addScript(page, 'Wedding');
});
