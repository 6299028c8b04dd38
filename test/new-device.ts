/** Runs before each browser test file. The files share one page, so its storage is reset. */
import { vi } from 'vitest';
import { cdp } from 'vitest/browser';

localStorage.clear();
sessionStorage.clear();
// Imported only now, because the store reads localStorage when it loads.
(await import('../app/core/ui/store-failures')).showStoreFailures();
// Playwright waits for animations to end before it clicks, so reduced motion makes tests faster.
const features = [{ name: 'prefers-reduced-motion', value: 'reduce' }];
await cdp().send('Emulation.setEmulatedMedia', { features });

// A toast removes itself after 2.7 s, which on a busy machine can be before the test looks at it. Leave a hidden copy
// in its place, unless the test controls the time.
new MutationObserver(changes => {
  for (const { target } of changes)
    if (target instanceof HTMLElement && target.matches('.toast.out') && !vi.isFakeTimers())
      target.replaceWith(Object.assign(target.cloneNode(true), { inert: true }));
}).observe(document, { subtree: true, attributeFilter: ['class'] });
