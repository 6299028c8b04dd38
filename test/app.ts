/** Helpers that drive the built app in Chromium, at phone or desktop size. */
import { chromium, type Browser, type BrowserContext, type Locator, type Page } from 'playwright';
import { afterAll, inject, onTestFinished } from 'vitest';
import { LAUNCH_OPTIONS } from '../scripts/chromium.mjs';
import type { Database } from '../app/core/store/model';
import '../app/core/ui/hooks';
import type { SectionId } from '../app/core/ui/section';
import type { LockConfig } from '../app/lock/config';
import { TERMS_VERSION } from '../app/shell/terms';
import { recordToasts } from './toasts';
import { makeLock, openVault } from './vault';

export const PHONE = { width: 390, height: 844 };
export const DESK = { width: 1280, height: 800 };

export const PIN = '2468';

/** How long one step may take. Playwright's 30 s are too few for a page load on a very busy machine. */
const PATIENCE_MS = 90_000;

/** The running browsers, by launch arguments. */
const browsers = new Map<string, Promise<Browser>>();
afterAll(async () => {
  for (const browser of browsers.values()) await (await browser).close();
});

function browserWith(args: string[]): Promise<Browser> {
  const key = args.join(' ');
  const browser =
    browsers.get(key) ?? chromium.launch({ ...LAUNCH_OPTIONS, args: [...LAUNCH_OPTIONS.args, ...args] });
  browsers.set(key, browser);
  return browser;
}

interface DeviceOptions {
  /** The app's address, ending in "/", for a test that serves it by itself. */
  app?: string;
  viewport?: { width: number; height: number };
  /** The database the device starts with. A text is stored as it is. */
  data?: object | string;
  /** Whether the terms were agreed to already. */
  agreed?: boolean;
  /** Whether the set-up walkthrough was seen. By default, it was if the terms were agreed to. */
  toured?: boolean;
  /** The stored lock settings, or null for no PIN. By default a device that has agreed to the terms has `PIN`. */
  lock?: LockConfig | null;
  /** Whether `PIN` is typed whenever the lock screen appears. Only the lock's own tests turn this off. */
  autoUnlock?: boolean;
  colorScheme?: 'dark' | 'light';
  /** Permissions to grant without a prompt, such as "camera". */
  permissions?: string[];
  javaScriptEnabled?: boolean;
  locale?: string;
  timezoneId?: string;
  /** Chromium command-line flags, such as those for a fake camera. */
  args?: string[];
  /** Whether the app may install its service worker, which would answer requests that a test intercepts. */
  serviceWorker?: boolean;
}

/** Creates a browser context, which acts as one device: its pages share localStorage. */
export async function device({
  app = inject('app'),
  viewport = DESK,
  data,
  agreed = true,
  toured = agreed,
  lock = agreed ? makeLock(PIN) : null,
  autoUnlock = true,
  colorScheme = 'dark',
  permissions,
  javaScriptEnabled,
  locale = 'en-GB',
  timezoneId,
  args = [],
  serviceWorker = false,
}: DeviceOptions = {}): Promise<BrowserContext> {
  const browser = await browserWith(args);
  const context = await browser.newContext({
    permissions,
    javaScriptEnabled,
    viewport,
    colorScheme,
    locale,
    timezoneId,
    // Playwright waits for animations to end before it clicks, so reduced motion makes tests faster.
    reducedMotion: 'reduce',
    hasTouch: viewport.width < 700,
  });
  // A page that stayed open would keep its timers and its camera running through the later tests.
  onTestFinished(async () => {
    // A route handler that is still fetching would throw when its context closes.
    for (const routed of [context, ...context.pages()]) await routed.unrouteAll({ behavior: 'ignoreErrors' });
    await context.close();
  });
  context.setDefaultTimeout(PATIENCE_MS);
  const page = await context.newPage();
  // Open a same-origin file that runs no script, to fill localStorage before the app starts.
  await page.goto(`${app}icons/icon.svg`);
  await page.evaluate(
    ([terms, tour, db, lock]) => {
      if (tour) localStorage.setItem('huvo-tour', tour);
      if (terms) localStorage.setItem('huvo-terms', terms);
      if (db) localStorage.setItem('huvo-db-v1', db);
      if (lock) localStorage.setItem('huvo-lock', lock);
    },
    [
      agreed ? JSON.stringify({ v: TERMS_VERSION, at: new Date().toISOString() }) : '',
      toured ? 'done' : '',
      // With a PIN, a device without any data would have lost it.
      typeof data === 'string' ? data : data || lock ? JSON.stringify(data ?? {}) : '',
      lock ? JSON.stringify(lock) : '',
    ],
  );
  await page.goto('about:blank');
  unused.set(context, page);
  await recordToasts(context);
  if (!serviceWorker) await context.addInitScript(refuseWorkers);
  if (autoUnlock) {
    await context.addInitScript(typePinWhenAsked, PIN);
    unlocksItself.add(context);
  }
  return context;
}

/** The windows in which `device` filled localStorage. */
const unused = new WeakMap<BrowserContext, Page>();

/** Opens an empty window. The first is the one that `device` left, because a window costs a second of CPU time. */
export async function newWindow(context: BrowserContext): Promise<Page> {
  const page = unused.get(context) ?? (await context.newPage());
  unused.delete(context);
  return page;
}

function refuseWorkers(): void {
  // Undefined at a plain http address.
  if (navigator.serviceWorker)
    navigator.serviceWorker.register = () => Promise.reject(new Error('The test allows no service worker'));
}

const unlocksItself = new WeakSet<BrowserContext>();

/** Runs in every page, so that reloads and sign-in redirects get past the lock screen too. */
export function typePinWhenAsked(pin: string): void {
  const answered = new WeakSet<Element>();
  new MutationObserver(() => {
    const keypad = document.body?.querySelector(':scope > .lock .lock-pad');
    if (!keypad || answered.has(keypad)) return;
    answered.add(keypad);
    for (const digit of pin) keypad.querySelector<HTMLElement>(`[data-entry="${digit}"]`)?.click();
  }).observe(document, { childList: true, subtree: true });
}

/** Fills in the PIN set-up, which comes on a new device and after an erase. */
export async function choosePin(page: Page, pin = PIN): Promise<void> {
  await page.getByLabel('New PIN', { exact: true }).fill(pin);
  await page.getByLabel('Repeat the PIN').fill(pin);
  await page.getByRole('button', { name: 'Save the PIN and continue' }).click();
}

/** Ends the set-up walkthrough, which starts by itself on a new device. */
export async function skipSetUp(page: Page): Promise<void> {
  await page.getByRole('dialog', { name: 'Welcome to Zarn' }).waitFor();
  await page.keyboard.press('Escape');
}

/**
 * Opens the app in a new window. Page errors and security policy violations fail the test. Chromium throttles the
 * device's other windows, so call `bringToFront` before using one of them again.
 * @param path relative to the shared build, or a whole address
 */
export async function openApp(context: BrowserContext, path = ''): Promise<Page> {
  const page = await newWindow(context);
  page.on('pageerror', error => {
    throw error;
  });
  page.on('console', message => {
    if (message.text().includes('Content Security Policy')) throw new Error(message.text());
  });
  await page.goto(new URL(path, inject('app')).href);
  if (unlocksItself.has(context)) await pastLock(page);
  return page;
}

/** Waits until the app has started or asks for something else than the PIN. Other pages have no lock. */
export async function pastLock(page: Page): Promise<void> {
  await page.waitForFunction(
    () =>
      window.huvoGo ?? (!document.getElementById('app') || document.querySelector('.terms-gate, .lock form')),
    undefined,
    { polling: 10 },
  );
}

/** Opens a section, and resolves once it is rendered. */
export async function goTo(page: Page, section: SectionId): Promise<void> {
  await page.waitForFunction(() => window.huvoGo);
  await page.evaluate(id => window.huvoGo?.(id), section);
}

/** Playwright keeps every tab visible, so this tells the page that it was hidden or shown. */
export const setHidden = (page: Page, hidden: boolean): Promise<void> =>
  page.evaluate(value => {
    Object.defineProperties(document, {
      hidden: { value, configurable: true },
      visibilityState: { value: value ? 'hidden' : 'visible', configurable: true },
    });
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
  }, hidden);

/** Presses Tab until the control has the focus, and throws if it never does. */
export async function tabTo(page: Page, control: Locator): Promise<void> {
  // A sheet that is still loading would take the presses that were meant to reach it.
  await control.first().waitFor({ state: 'attached' });
  const reached = control.and(page.locator(':focus'));
  for (let presses = 0; presses < 100; presses++) {
    await page.keyboard.press('Tab');
    if (await reached.count()) return;
  }
  throw new Error(`Tab does not reach ${control.toString()}`);
}

/** The database stored on the device now, read from the vault while sealed. At first it is what the test put there. */
export async function stored(page: Page): Promise<Partial<Database>> {
  const { plain, lock, vault } = await page.evaluate(() => {
    const plain = localStorage.getItem('huvo-db-v1');
    return {
      plain,
      lock: localStorage.getItem('huvo-lock'),
      vault: !plain && localStorage.getItem('huvo-vault'),
    };
  });
  const text = lock && vault ? openVault(PIN, JSON.parse(lock) as LockConfig, vault).db : plain;
  return JSON.parse(text ?? '{}') as Partial<Database>;
}
