/** Searching in the built app: every kind of result lands on the thing itself. */
import type { BrowserContext, Page } from 'playwright';
import { expect, test } from 'vitest';
import { everything } from '../app/help/search/fixtures/everything';
import { DESK, device, goTo, openApp, PHONE } from './app';
import { toasted } from './toasts';

/** Searches for a text and opens the first result. */
async function openFirst(page: Page, query: string): Promise<void> {
  // Forget the last search, whose results would be there until this one has run.
  await page.evaluate(() => {
    window.huvoSearch?.close(true);
    return window.huvoSearch?.open();
  });
  await page.locator('#searchInput').fill(query);
  await page.locator('.search-row mark').first().waitFor();
  await page.locator('.search-row').first().click();
  await page.locator('#searchBack').waitFor({ state: 'hidden' });
}

/** Remembers the element that was outlined last, as the outline is gone after a moment. */
const watchOutlines = (context: BrowserContext): Promise<unknown> =>
  context.addInitScript(() => {
    new MutationObserver(changes => {
      for (const { target } of changes)
        if ((target as Element).matches('.found, .flash')) Object.assign(window, { outlined: target });
    }).observe(document, { subtree: true, attributeFilter: ['class'] });
  });

/** A query, and the element that its first result should outline and focus. */
const INSIDE: [query: string, selector: string][] = [
  ['petra', '#bk-stakeholders'],
  ['anton', '#bk-hires'],
  ['jib arm', '#bk-rentals'],
  ['gulls', '#bk-shots'],
  ['card-a07', '#bk-media'],
  ['trailer', '#bk-deliverables'],
  ['saltwater', '#bk-licences'],
  ['tide table', '#bk-work[open]'],
  ['ferry', '#bk-work[open] #bk-budget'],
  ['lighthouse straßer', '#bk-crew'],
  ['lighthouse quartz', '#bk-kit'],
  ['fog', '.sb-page .sb-strip[data-id*="strip"]'],
  ['company move', '.sb-page [data-id=banner]'],
  ['strasser', '.crew-card[data-id=crew230]'],
  ['quartz', '.gear-card[data-id=item231]'],
  ['boat kit', '.kit-card[data-id=kit]'],
  ['harbourside', '.card[data-id=policy]'],
  ['buoy', '.tc-note[data-id=note200]'],
  ['mooring', '[data-s="Project templates"][open] [data-id=template]'],
  ['sea state', 'details[open] .field:has([aria-label="Brand / commercial: Confirmed checklist"])'],
  ['life vests', 'details[open] .field:has([aria-label="⚓ Harbour day (yours): Confirmed checklist"])'],
  ['safety boat', '.sheet .price-list details[open] [data-id=price222]'],
];

/** A query, and an element at the top of the page that its first result should open. */
const PAGES: [query: string, selector: string][] = [
  ['lighthouse', '.bk-detail h1, .bk-detail h2'],
  ['q-0012', '.money-page :text("Q-0012")'],
  ['inv-0034', '.money-page :text("INV-0034")'],
  ['breakfast', '.cs-page:not(.money-page)'],
  ['skerry', 'h1:text("Skerry Point")'],
  ['b cam', 'h1:text("Day one, B cam")'],
  ['aerial', 'h1:text("Me")'],
];

test.each([
  ['phone', PHONE],
  ['desk', DESK],
])('every kind of result lands on the thing itself on a %s', async (_, viewport) => {
  const context = await device({ viewport, data: everything() });
  await watchOutlines(context);
  const page = await openApp(context);
  // Load the views first: a strip or block is only pointed at if it is there within two seconds.
  for (const query of ['lighthouse', 'fog']) await openFirst(page, query);
  await page.locator('.sb-strip').first().waitFor();

  for (const [query, selector] of INSIDE) {
    await page.evaluate(() => Object.assign(window, { outlined: null }));
    await openFirst(page, query);
    const landed = (): Promise<string> =>
      page.evaluate(selector => {
        const target = document.querySelector<HTMLElement>(selector);
        if (!target) return 'missing';
        const { top, bottom } = target.getBoundingClientRect();
        const bar = document.querySelector('#rolodex')!.getBoundingClientRect().bottom;
        const covered = target.closest('.sheet') ? 0 : bar;
        if ((window as { outlined?: unknown }).outlined !== target) return 'not outlined';
        if (document.activeElement !== target) return 'not focused';
        return top >= covered - 1 && Math.min(bottom, top + 40) <= innerHeight ? 'there' : `at ${top}`;
      }, selector);
    await expect.poll(landed, { message: query }).toBe('there');
    await page.keyboard.press('Escape');
  }

  for (const [query, selector] of PAGES) {
    await openFirst(page, query);
    await page.locator(selector).first().waitFor();
    await page.locator('#page:focus').waitFor();
    expect(await page.evaluate(() => scrollY), query).toBe(0);
  }

  await openFirst(page, 'fungus');
  await page.getByRole('dialog', { name: 'Service log: Quartz lens 85' }).waitFor();
  await page.keyboard.press('Escape');
  await openFirst(page, 'gutters');
  await expect
    .poll(() => page.evaluate(() => (window as { outlined?: Element }).outlined?.id))
    .toBe('sc-para180');
  await openFirst(page, 'ten days of landing');
  await page.locator('[data-s="Quotes & invoices"][open] > summary:focus').waitFor();
});

test('from deep in a list, the section bar opens it, and a section that can’t be loaded says so', async () => {
  const context = await device({ viewport: PHONE, data: everything() });
  const page = await openApp(context);
  const [top, bar] = [page.locator('#searchBtn'), page.locator('#navSearch')];
  expect(await bar.isHidden()).toBe(true);
  // The search loads while these letters are typed.
  await page.keyboard.type('/petra');
  await page.locator('.search-row', { hasText: 'Petra' }).waitFor();
  expect(await page.locator('#searchInput').inputValue()).toBe('petra');
  await page.keyboard.press('Escape');

  await goTo(page, 'crew');
  await page.evaluate(() => scrollTo(0, 3000));
  await page.evaluate(() => window.huvoShowNav?.(true));
  await bar.click();
  await page.locator('#searchInput:focus').waitFor();

  await context.route('**/assets/**', route => route.abort());
  await page.keyboard.type('harbourside');
  await page.locator('.search-row', { hasText: /harbourside/i }).click();
  await toasted(page, 'That section could not be loaded. Check the connection and try again.');
  await context.unroute('**/assets/**');
  await openFirst(page, 'harbourside');
  await page.locator('[data-id=policy]:focus').waitFor();
  await page.evaluate(() => scrollTo(0, 0));
  await top.click();
  await page.locator('#searchInput:focus').waitFor();
});
