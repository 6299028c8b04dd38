/*
 * Checks the first minutes with the app, and what a visitor sees when its files don't arrive as
 * they should. Most tests serve the built site themselves and set `site.fault`, which is asked
 * about each request: false lets the file be served as usual, true leaves the answer to the test.
 * Returning true without answering therefore makes a request hang. Where loading has to fail, the
 * tests then clear the fault and use the page's own button, so the message must also offer a way
 * out that works.
 */
import { readFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { choosePin, DESK, device, newWindow, openApp, PHONE, skipSetUp, tabTo } from './app';
import { FIRST_BUILD, serveSite } from './site';
import { toasted } from './toasts';

test.each([
  ['a phone', PHONE],
  ['a desk', DESK],
])(
  'someone new reads the terms on %s, agrees, and turns through the sections by key',
  async (_, viewport) => {
    const context = await device({ viewport, agreed: false });
    // The preference is stored before the first page loads. The terms open in a page of their own
    // and must follow it as well: 16px × 1.38 = 22.08px.
    await context.addInitScript(() => localStorage.setItem('huvo-prefs', '{"text":"xlarge"}'));
    const page = await openApp(context);
    // Starts to wait for the new page before the click, so that it can't be missed.
    const [terms] = await Promise.all([
      context.waitForEvent('page'),
      page.getByRole('link', { name: 'sections 13 to 16' }).click(),
    ]);
    await terms.getByRole('heading', { name: '13. No promises' }).waitFor();
    // The text can be there before its stylesheet.
    await terms.waitForLoadState();
    expect(await terms.evaluate(() => getComputedStyle(document.documentElement).fontSize)).toBe('22.08px');
    await terms.close();

    await tabTo(page, page.getByRole('checkbox'));
    await page.keyboard.press('Space');
    await page.keyboard.press('Enter');
    await choosePin(page);
    await skipSetUp(page);
    const drum = page.getByRole('tablist', { name: 'Sections' });
    await tabTo(page, drum.getByRole('tab', { selected: true }));
    // The first name goes to the end, because the drum starts on it and must wrap around. With
    // sections A, B and C, the key leads to B, C and then A.
    const [first = '', ...others] = await drum.locator('.tab-name').allTextContents();
    for (const name of [...others, first]) {
      await page.keyboard.press('ArrowDown');
      await page.getByRole('region', { name, exact: true }).getByRole('heading', { level: 1 }).waitFor();
    }
  },
);

test('on a slow connection, the files are fetched together, and the page says that the app is opening', async () => {
  const site = await serveSite();
  const context = await device({ app: site.app, viewport: PHONE, agreed: false });
  const page = await newWindow(context);
  // The stylesheets hang. If scripts were fetched after them, no script would ever be requested.
  site.fault = path => path.endsWith('.css');
  // A hanging file keeps the load event from coming, so don't wait for more than the start of the
  // page.
  await page.goto(site.app, { waitUntil: 'commit' });
  await expect.poll(() => site.requests.some(path => /^assets\/.*\.js$/.test(path))).toBe(true);

  // Replaces the first fault, so the stylesheets arrive now. What hangs is the code for the step
  // after the terms, and the page must say so instead of standing still.
  site.fault = path => path.includes('pin-setup');
  await page.reload();
  await page.getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Agree and continue' }).click();
  await page.getByText('Opening Zarn…').waitFor();
});

const FAILURES: [name: string, answer: (response: ServerResponse) => unknown][] = [
  ['is missing', response => response.writeHead(404).end()],
  ['is never answered', () => {}],
  [
    'is answered with a network’s log-in page',
    response => response.writeHead(200, { 'Content-Type': 'text/html' }).end('<p>Log in</p>'),
  ],
  [
    'breaks off in the middle',
    response => {
      // Announces 999 bytes, sends two and then cuts the connection, so the browser knows that the
      // file is incomplete.
      response.writeHead(200, { 'Content-Length': 999 }).write('/*');
      setTimeout(() => response.destroy(), 50);
    },
  ],
];

/** Lets time pass until a text appears. The page waits anew whenever a file arrives, which can take a while on a busy machine. */
const waitLongFor = (page: Page, text: string): Promise<void> =>
  expect
    .poll(async () => {
      // Needs `page.clock.install()` before the page is opened, or its timers would run in real
      // time.
      await page.clock.runFor(30_000);
      return page.getByRole('alert').getByText(text).isVisible();
    })
    .toBe(true);

test.each(FAILURES)('an app whose file %s says so, and can be tried again', async (_, answer) => {
  const site = await serveSite();
  const page = await newWindow(await device({ app: site.app }));
  await page.clock.install();
  // The page has reloaded itself before, and leaves the next try to the user.
  await page.addInitScript(() => sessionStorage.setItem('zarn-reloaded', '1'));
  const html = readFileSync(`${FIRST_BUILD}/index.html`, 'utf8');
  // Finds the scripts and stylesheets that the page names itself, without the leading “./”, as
  // `site.fault` gets its paths. It finds one tag per line of the HTML.
  const files = [...html.matchAll(/<(?:script|link rel="stylesheet").* (?:src|href)="\.\/(.+?)"/g)];
  // If the pattern stopped matching, the loop below would have nothing to do and the test would
  // pass without checking anything.
  expect(files.length).toBeGreaterThan(2);
  for (const [, file] of files) {
    site.fault = (path, response) => {
      // One file fails at a time and the others arrive, so the page has to notice the loss of any
      // single one.
      if (path !== file) return false;
      answer(response);
      return true;
    };
    await page.goto(site.app, { waitUntil: 'commit' });
    await waitLongFor(page, 'Check the connection and try again.');
    // Must come before the click, or the next try would fail in the same way.
    site.fault = null;
    await page.getByRole('alert').getByRole('button', { name: 'Try again' }).click();
    await page.getByRole('heading', { name: 'Next up' }).waitFor();
  }
});

test('a first visit says so if the connection is lost right after the page', async () => {
  const site = await serveSite();
  const page = await newWindow(await device({ app: site.app, agreed: false }));
  // Used for its timing: once the page is requested, the site goes down for what follows.
  // Returning false still lets the page itself through.
  site.fault = path => {
    if (path === 'index.html') site.down = true;
    return false;
  };
  await page.goto(site.app, { waitUntil: 'commit' });
  await page.getByText('Zarn could not be loaded.').waitFor();
  site.fault = null;
  site.down = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByRole('button', { name: 'Agree and continue' }).waitFor();
});

test('an app whose file takes long says so, and still opens when it arrives', async () => {
  const site = await serveSite();
  const page = await newWindow(await device({ app: site.app, agreed: false }));
  await page.clock.install();
  let deliver = (): void => {};
  site.fault = (path, response) => {
    if (!/^assets\/index-.*\.js$/.test(path)) return false;
    // Keeps the open response for later. The same request is answered after the warning, so the
    // app must still start from it without a reload.
    deliver = () =>
      response
        .writeHead(200, { 'Content-Type': 'text/javascript' })
        .end(readFileSync(`${FIRST_BUILD}/${path}`));
    return true;
  };
  await page.goto(site.app, { waitUntil: 'commit' });
  await page.getByText('Opening Zarn…').waitFor();
  await waitLongFor(page, 'Zarn is taking long to load.');
  deliver();
  await page.getByRole('button', { name: 'Agree and continue' }).waitFor();
});

test.each(['</head>', 'Opening Zarn', '<noscript>'])(
  'a page that is cut off before “%s” says so, and can be tried again',
  async end => {
    const site = await serveSite();
    const page = await newWindow(await device({ app: site.app, agreed: false }));
    const html = readFileSync(`${FIRST_BUILD}/index.html`, 'utf8');
    site.fault = (path, response) => {
      if (path !== 'index.html') return false;
      // The marker itself is cut off too. The three cuts end in the head, before the opening
      // message, and after it, so the page can't rely on a script near its end to notice the
      // damage.
      response.writeHead(200, { 'Content-Type': 'text/html' }).end(html.slice(0, html.indexOf(end)));
      return true;
    };
    await page.goto(site.app, { waitUntil: 'commit' });
    // The page reloads itself once.
    await expect.poll(() => site.requests.filter(path => path === 'index.html').length).toBe(3);
    await page.getByText('Zarn could not be loaded.').waitFor();
    site.fault = null;
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByRole('button', { name: 'Agree and continue' }).waitFor();
  },
);

test('a shared page needs no stylesheet of its own', async () => {
  const site = await serveSite();
  const page = await newWindow(await device({ app: site.app }));
  site.fault = path => path.endsWith('.css');
  for (const path of ['invoice.html', 'crew.html', 'shared.html']) {
    // `goto` waits for the load event, which a hanging stylesheet would hold back, so a page that
    // asked for one would already fail here.
    await page.goto(site.app + path);
    await page.getByText('This link does not open').waitFor();
  }
});

test('a browser that is too old for the app shows what it needs', async () => {
  const site = await serveSite();
  const context = await device({ app: site.app });
  // Safari before 16.4 lacks DecompressionStream, and rejects scripts with a look-behind in a regular expression. Here,
  // every script has an invalid expression instead.
  await context.addInitScript(() => Reflect.deleteProperty(window, 'DecompressionStream'));
  site.fault = (path, response) => {
    if (!path.endsWith('.js') || !path.startsWith('assets/')) return false;
    // The group name is never closed, which is a syntax error. The browser rejects the whole file
    // before any of it runs, so the app can't report the problem itself.
    response.writeHead(200, { 'Content-Type': 'text/javascript' }).end('/(?<unknown/');
    return true;
  };
  const page = await newWindow(context);
  await page.goto(site.app);
  await page.getByRole('alert').getByText('This browser is too old for Zarn.').waitFor();
  // Old browsers must be able to parse the script that shows this message.
  const script = readFileSync(new URL('../app/inline/explain-failed-start.js', import.meta.url), 'utf8');
  // Looks for newer syntax such as arrow functions, template strings, `const` and `?.`. It reads
  // each line up to its first slash, so comments may contain these characters.
  expect(script).not.toMatch(/^[^/]*(=>|`|\b(const|let|class|async)\b|\?\?|\?\.|catch \{)/m);
  await Promise.all(
    ['invoice.html', 'crew.html', 'shared.html'].map(async path => {
      const shared = await newWindow(context);
      await shared.goto(site.app + path);
      await shared.getByText('An old browser can’t show it').waitFor();
    }),
  );
});

test('a browser that runs the app but ignores some of its styles is told that it is too old', async () => {
  const context = await device();
  // The scripts all work here. The one sign of an old browser is that it denies support for
  // `:has`, so the app opens and warns in a toast.
  await context.addInitScript(() => void (CSS.supports = (condition: string) => !condition.includes(':has')));
  await toasted(await openApp(context), /^This browser is too old for Zarn/);
});

test('a shared page that runs into a function the browser lacks says that the browser is too old', async () => {
  const context = await device();
  await context.addInitScript(() => {
    Reflect.deleteProperty(window, 'DecompressionStream');
    Reflect.deleteProperty(Array.prototype, 'at');
  });
  const page = await newWindow(context);
  for (const path of ['invoice.html', 'crew.html', 'shared.html']) {
    // The part after # gives the page something to open, so it gets as far as the missing
    // functions. Without it, the page would just say that the link does not open.
    await page.goto(`${inject('app')}${path}#1.abc`);
    await page.getByRole('alert').getByText('This browser is too old to open').waitFor();
  }
});
