/** Runs before each browser test file. A worker runs its files in one page, so that page's storage is reset. */
import { cdp } from 'vitest/browser';
import { deleteObjects } from '../app/core/store/device';
import { drainStorageEvents, keepToasts } from './dom';

localStorage.clear();
sessionStorage.clear();
await Promise.all([deleteObjects(), drainStorageEvents()]);
// Imported only now, because the store reads localStorage when it loads.
(await import('../app/core/ui/store-failures')).showStoreFailures();
// Playwright waits for animations to end before it clicks, so reduced motion makes tests faster.
const features = [{ name: 'prefers-reduced-motion', value: 'reduce' }];
await cdp().send('Emulation.setEmulatedMedia', { features });
keepToasts(window);
