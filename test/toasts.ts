/** A short toast is gone after 2.7 s, which on a busy machine can be before a journey looks. So each one is recorded. */
import type { BrowserContext, Page } from 'playwright';
import { expect } from 'vitest';

declare global {
  interface Window {
    recordToast: (text: string) => Promise<void>;
  }
}

/** The toasts that each page has shown since the last one that a test waited for, oldest first. */
const unread = new WeakMap<Page, string[]>();

const unreadToasts = (page: Page): readonly string[] => unread.get(page) ?? [];

export async function recordToasts(context: BrowserContext): Promise<void> {
  await context.exposeBinding('recordToast', ({ page }, text: string) => {
    unread.set(page, [...unreadToasts(page), text]);
  });
  await context.addInitScript(() => {
    new MutationObserver(changes => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes)
          if (node instanceof HTMLElement && node.matches('.toast') && node.checkVisibility())
            void window.recordToast(node.textContent);
    }).observe(document, { childList: true, subtree: true });
  });
}

/** Waits for a toast with exactly this text, or a matching one. It and the toasts before it can't match again. */
export async function toasted(page: Page, text: string | RegExp): Promise<void> {
  const matches = (shown: string): boolean => (typeof text === 'string' ? shown === text : text.test(shown));
  await expect
    .poll(() => unreadToasts(page))
    .toContainEqual(typeof text === 'string' ? text : expect.stringMatching(text));
  const shown = unreadToasts(page);
  unread.set(page, shown.slice(shown.findIndex(matches) + 1));
}
