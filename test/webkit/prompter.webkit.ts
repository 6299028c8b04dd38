/** A new user prompts the sample script, in WebKit. The screenshots in .cache/webkit/ are for a person to look at. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { expect, inject, onTestFinished, test } from 'vitest';
import '../../app/core/ui/hooks';
import { launchWebKit } from './driver';
import { startAsNewUser } from './new-user';

const SHOTS = resolve(import.meta.dirname, '../../.cache/webkit');

/**
 * Accepts the words as part of the text or as the exact `aria-label`, for buttons that show only a
 * symbol. A button that is inert itself is passed over too.
 */
const button = (words: string): string =>
  `//button[contains(., "${words}") or @aria-label="${words}"][not(ancestor-or-self::*[@inert])]`;

test('the sample script is prompted', async () => {
  mkdirSync(SHOTS, { recursive: true });
  const browser = await launchWebKit();
  onTestFinished(() => browser.close());
  // Saves three pictures of the same state, such as `prompter-pane-430.png`, then checks once that
  // the page has recorded no error.
  const shoot = async (name: string): Promise<void> => {
    // After a window has shrunk, WebKitGTK can miss the next click.
    for (const [width, height] of [
      [430, 844],
      [844, 390],
      [1280, 800],
    ] as const) {
      // The last size is the largest in both directions, so the click that follows a round comes
      // after the window has grown.
      await browser.resize({ width, height });
      // Gives the page half a second to settle at its new size.
      await new Promise(resolve => setTimeout(resolve, 500));
      writeFileSync(resolve(SHOTS, `prompter-${name}-${width}.png`), await browser.screenshot());
    }
    expect(await browser.run(() => window.__zarnErrors), name).toEqual([]);
  };

  await browser.resize({ width: 430, height: 844 });
  await startAsNewUser(browser, inject('app'));
  await browser.waitFor('//*[@id="page"]//h1');

  await browser.run(() => window.huvoGo?.('tcnotes'));
  await browser.click(button('📜 Prompter'));
  await browser.click(button('Try a sample script'));
  await browser.click(button('Use this script'));
  await browser.waitFor(button('Open the prompter'));
  await shoot('pane');
  await browser.click(button('Open the prompter'));
  await shoot('controls');
  await browser.click(button('Hide the controls'));
  await browser.click(button('Roll: start a take'));
  await shoot('countdown');
  await browser.waitFor('//*[contains(@class, "prompter")][@data-state="running"]');
  // How far the text has moved up, in pixels. In the matrix, `f` is the vertical shift and is
  // negative for upward movement, so a shift of -120 gives 120. Without a track, the body stands
  // in for it.
  const position = (): Promise<number> =>
    browser.run(
      () =>
        -new DOMMatrix(getComputedStyle(document.querySelector('.pr-track') ?? document.body).transform).f,
    );
  const before = await position();
  // The running state alone doesn't show movement, so the text must travel more than 20 pixels
  // from where it was.
  await expect.poll(position).toBeGreaterThan(before + 20);
  await shoot('running');
});
