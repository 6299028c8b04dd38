/** Runs before each browser test file. The files share one page, so its storage is reset. */
import { cdp } from 'vitest/browser';

localStorage.clear();
sessionStorage.clear();
// Imported only now, because the store reads localStorage when it loads.
(await import('../app/core/ui/store-failures')).showStoreFailures();
// Playwright waits for animations to end before it clicks, so reduced motion makes tests faster.
const features = [{ name: 'prefers-reduced-motion', value: 'reduce' }];
await cdp().send('Emulation.setEmulatedMedia', { features });
