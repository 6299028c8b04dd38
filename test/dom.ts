/** Helpers shared by the browser tests. A string matches a whole accessible name; use a RegExp to match part of one. */
import { vi } from 'vitest';
import { cdp, page, type Locator } from 'vitest/browser';

type Name = string | RegExp;
type Scope = Pick<Locator, 'getByRole' | 'getByLabelText'>;

/** The topmost open sheet, to pass as `within` when the page below has controls with the same name. */
export const topSheet = (): Locator => page.getByRole('dialog').last();

export const button = (name: Name, within: Scope = page): Locator =>
  within.getByRole('button', { name, exact: true });

export const checkbox = (name: Name, within: Scope = page): Locator =>
  within.getByRole('checkbox', { name, exact: true });

/** Clicks a button with real input events, once it is visible and enabled. */
export const press = (name: Name, within: Scope = page): Promise<void> => button(name, within).click();

/** Clicks a button synchronously: for tests with fake timers, or about what happens within one task. */
export const pressNow = (name: Name, within: Scope = page): void =>
  (button(name, within).element() as HTMLElement).click();

/** Returns the first element that matches, and throws if there is none. */
export function find<T extends Element = HTMLElement>(selector: string, root: ParentNode = document): T {
  const found = root.querySelector<T>(selector);
  if (!found) throw new Error(`Nothing matches ${selector}`);
  return found;
}

export const texts = (selector: string, root: ParentNode = document): string[] =>
  [...root.querySelectorAll(selector)].map(({ textContent }) => textContent);

export const toasts = (): string[] => texts('.toast');

/**
 * A short toast removes itself after 2.7 s, which on a busy machine can be before the test looks at it. This leaves a hidden
 * copy in its place, unless the test has faked `setTimeout` and so decides itself when toasts expire.
 */
export function keepToasts({ document, setTimeout: realTimeout }: Window): void {
  new MutationObserver(changes => {
    if (document.defaultView?.setTimeout !== realTimeout) return;
    for (const toast of changes.map(({ target }) => target as Element))
      if (toast.matches('.toast.out'))
        toast.replaceWith(Object.assign(toast.cloneNode(true), { inert: true }));
  }).observe(document, { subtree: true, attributeFilter: ['class'] });
}

/** Waits for a truthy value. `vi.waitUntil` alone gives up after one second. */
export const until = <T>(condition: () => T): Promise<T> =>
  vi.waitUntil(condition, { timeout: 100_000, interval: 5 }) as Promise<T>;

/** Double-clicks with timers stopped, so that both clicks count as close together however busy the machine is. */
export async function doubleClick(target: Locator): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    await target.dblClick();
    vi.runOnlyPendingTimers();
  } finally {
    vi.useRealTimers();
  }
}

/** Measures the page's CPU time for some work, in ms. Unlike wall-clock time, it hardly grows on a busy machine. */
export async function effort(work: () => Promise<unknown>): Promise<number> {
  const used = async (): Promise<number> => {
    const { metrics } = await cdp().send('Performance.getMetrics');
    const seconds = metrics.find(({ name }) => name === 'ThreadTime')?.value;
    if (seconds === undefined) throw new Error('The browser does not report its CPU time');
    return seconds * 1000;
  };
  await cdp().send('Performance.enable');
  try {
    const start = await used();
    await work();
    return (await used()) - start;
  } finally {
    await cdp().send('Performance.disable');
  }
}

/**
 * Waits until all pending `storage` events have been delivered. On a busy machine, events from an earlier test could
 * otherwise reach the frames that the next test opens, and bring the old data with them.
 */
export async function drainStorageEvents(): Promise<void> {
  const frame = document.body.appendChild(document.createElement('iframe'));
  const mark = crypto.randomUUID();
  await new Promise(resolve => {
    frame.contentWindow?.addEventListener('storage', ({ oldValue }) => oldValue === mark && resolve(null));
    localStorage.setItem('drain', mark);
    localStorage.removeItem('drain');
  });
  frame.remove();
}
