import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { palettes } from './app/core/ui/styles/colours.ts';
import { LAUNCH_OPTIONS } from './scripts/chromium.mjs';
import { recognitionFiles } from './scripts/recognition-files.mjs';
import { webdavCommands } from './test/webdav-server.ts';

/**
 * `unit` tests run in Node. `dom` tests run in Chromium, for code that needs a page, storage, cryptography or
 * streams. `journeys` drive the built app.
 */
const browser = () => ({
  enabled: true,
  headless: true,
  screenshotFailures: false,
  commands: webdavCommands,
  provider: playwright({ launchOptions: LAUNCH_OPTIONS }),
  instances: [{ browser: 'chromium' as const }],
});

const css = { postcss: { plugins: [palettes] } };

/**
 * Every test file, and every frame that stands in for a window, loads its modules again. Outside watch mode they can't
 * change, so the browser may take them from its cache.
 */
const server = process.argv.includes('run') ? { headers: { 'Cache-Control': 'max-age=3600' } } : {};

/** Timeouts are generous: on a busy machine, a `storage` event alone has taken over 20 s to arrive. */
const patient = { testTimeout: 180_000, hookTimeout: 120_000, expect: { poll: { timeout: 100_000 } } };
/**
 * A browser that is starved of processor time can drop a connection or an event. `npm test` names every test that
 * needed its second try, with the reason, so that a real race doesn't go unnoticed.
 */
const secondTry = { retry: 1 };
/** A journey takes minutes there. One that hangs fails by the limit of its steps (see `test/app.ts`). */
const journey = { ...patient, ...secondTry, testTimeout: 300_000 };

export default defineConfig({
  test: {
    // Vitest ignores this option in a project.
    browser: { connectTimeout: 600_000 },
    projects: [
      {
        test: {
          ...patient,
          name: 'unit',
          include: ['app/**/*.test.ts', 'desktop/**/*.test.ts'],
          exclude: ['**/*.dom.test.ts', '**/node_modules/**'],
        },
      },
      {
        css,
        server,
        plugins: [recognitionFiles()],
        // Vite finds it only when the first test needs it, and would then reload that test.
        optimizeDeps: { include: ['tesseract.js'] },
        test: {
          ...patient,
          ...secondTry,
          name: 'dom',
          include: ['app/**/*.dom.test.ts'],
          setupFiles: ['test/new-device.ts'],
          browser: browser(),
        },
      },
      {
        test: {
          name: 'bench',
          include: ['app/**/*.bench.ts', 'test/**/*.bench.ts'],
          browser: browser(),
          testTimeout: 120_000,
        },
      },
      {
        test: {
          ...journey,
          name: 'journeys',
          // Run after the browser tests: together they would start more browsers than there are cores.
          sequence: { groupOrder: 1 },
          include: ['test/**/*.test.ts'],
          globalSetup: ['test/serve.ts'],
        },
      },
      {
        test: {
          ...journey,
          name: 'webkit',
          include: ['test/webkit/*.webkit.ts'],
          globalSetup: ['test/serve.ts'],
        },
      },
      {
        // Not a test: `npm run screenshots` borrows the journeys' set-up.
        test: {
          ...patient,
          name: 'screenshots',
          include: ['test/screenshots.ts'],
          globalSetup: ['test/serve.ts'],
        },
      },
    ],
  },
});
