/** Runs before each file of dom tests. They take turns in one page, and each must find it as on a new device. */
import { cdp } from 'vitest/browser';

localStorage.clear();
sessionStorage.clear();
// Imported only now, because the store reads localStorage when it loads.
(await import('../app/core/ui/store-failures')).showStoreFailures();
// A control that moves can't be pressed yet: without motion, nothing waits for it.
const features = [{ name: 'prefers-reduced-motion', value: 'reduce' }];
await cdp().send('Emulation.setEmulatedMedia', { features });
