/** Helpers shared by the browser tests. A string matches a whole accessible name; use a RegExp to match part of one. */
import { page, type Locator } from 'vitest/browser';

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
