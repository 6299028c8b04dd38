/*
 * Checks that text drawn by `qrSvg` can be read back, and that `scanner` lets go of the camera on
 * every way out tried here: a read code, a stop, a lock or a failed load. Most scanner tests feed
 * it a fake camera that answers when `allow()` is called, so an answer can be placed before or
 * after the event under test. The tests share the page and its loaded libraries, so their order
 * matters.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { until } from '../../test/dom';
import { locking } from '../core/ui/cover';
import { fakeCamera } from './fixtures/camera';
import { drawCode, readCode } from './fixtures/read-code';
import { loadQrReader } from './libraries';
import { scanner } from './scanner';
import { qrSvg } from './svg';

/**
 * The link is 1,233 ASCII characters: a 33-character prefix and 1,200 generated ones. That is
 * above the 1,171 bytes of version 24 and within the 1,273 of version 25 at level L, so changing
 * the length can change the version expected below.
 */
const LONG_LINK = `https://zarn.example/crew.html#1.${Array.from({ length: 400 }, (_, i) =>
  (i * 7919).toString(36),
)
  .join('')
  .slice(0, 1200)}`;

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/** Makes the next script's address a missing file. */
function breakNextScript(): void {
  // Only one `append` is replaced, so a retry goes through the real method. The script is added
  // with `appendChild`, which the spy doesn't cover.
  vi.spyOn(document.head, 'append').mockImplementationOnce(script => {
    (script as HTMLScriptElement).src = '/missing.js';
    document.head.appendChild(script as Node);
  });
}

/**
 * An SVG without shapes gives the scanner nothing to read, so it keeps asking for frames until
 * something stops it.
 */
const emptyScene = (width = 640, height = 480) =>
  drawCode('<svg xmlns="http://www.w3.org/2000/svg"/>', 1, width, height);

// The first two tests need the libraries not to be loaded yet.
test('a failed load of the writer is reported and tried again', async () => {
  breakNextScript();
  await expect(qrSvg('a')).rejects.toThrow(/^Could not load http/);
  expect(await qrSvg('a')).toContain('<svg');
});

// The failed load rejects the scanner's `Promise.all` while the camera is still pending. `fail`
// aborts the signal, and that must also cover a stream that arrives afterwards.
test('when the reader fails to load, a camera that answers later is released', async () => {
  const camera = fakeCamera(await emptyScene());
  breakNextScript();
  const { el } = scanner(() => {});
  await expect
    .poll(() => el.textContent)
    .toMatch(/^Camera unavailable: Could not load .*\. Paste the code instead\.$/);
  camera.allow();
  await expect.poll(camera.isOn).toBe(false);
  expect(await loadQrReader()).toBeTypeOf('function');
});

// The first text takes 36 bytes in UTF-8, over the 32 of version 2. Seventeen bytes just fill
// version 1 at level L, but level M holds 14 there and needs version 2.
test.each([
  ['Zoë’s “結婚式” 🎬\nline 2', undefined, '3'],
  ['x'.repeat(17), undefined, '1'],
  ['x'.repeat(17), 'M', '2'],
  [LONG_LINK, undefined, '25'],
] as const)('another decoder reads code %#, drawn at the smallest version', async (text, level, version) => {
  expect(await readCode(await qrSvg(text, { level }))).toMatchObject({
    text,
    version,
    ecLevel: level ?? 'L',
  });
});

test('text that fits no code fails with a sentence', async () => {
  // Version 40 at level L holds 2,953 bytes, so this is one byte too many.
  await expect(qrSvg('x'.repeat(2954))).rejects.toThrow('This is too long for a QR code.');
});

test.each(['Zoë’s card', LONG_LINK])(
  'the scanner reads code %# once and releases the camera first',
  async text => {
    const camera = fakeCamera(await drawCode(await qrSvg(text), 700, 1920, 1080));
    const calls: unknown[] = [];
    // The camera's state is noted inside the callback, which proves that it was off before the
    // text was handed over.
    const { el } = scanner(read => calls.push([read, camera.isOn()]));
    document.body.append(el);
    camera.allow();
    await expect.poll(() => el.textContent).toBe('Code read');
    expect(calls).toEqual([[text, false]]);
  },
);

// The scanned square is 90% of the shorter side, capped at 480 and 960 in turn. For 1280 × 720
// that is 648, so frames alternate between 480 and 648; for 480 × 360 it is 324, below both caps.
test.each([
  [1920, 1080, [480, 960, 480]],
  [1280, 720, [480, 648, 480]],
  [480, 360, [324, 324, 324]],
])('a %d × %d picture is scanned at %j pixels, until stopped', async (width, height, sizes) => {
  const camera = fakeCamera(await emptyScene(width, height));
  const reads = vi.spyOn(CanvasRenderingContext2D.prototype, 'getImageData');
  const { el, stop } = scanner(() => {});
  document.body.append(el);
  camera.allow();
  await expect.poll(() => reads.mock.calls.slice(0, 3).map(call => call[2])).toEqual(sizes);
  stop();
  expect(camera.isOn()).toBe(false);
});

test('locking the app stops the camera, also one that answers later', async () => {
  for (const early of [true, false]) {
    const camera = fakeCamera(await emptyScene());
    const { el } = scanner(() => {});
    if (early) camera.allow();
    // Waiting for the stream makes the first round lock a running scanner. The second round locks
    // while the camera is still unanswered.
    if (early) await until(() => el.querySelector('video')?.srcObject);
    locking.emit();
    camera.allow();
    await expect
      .poll(() => el.textContent)
      .toMatch(/^Camera unavailable: (it|Zarn) was (switched off|locked)\./);
    expect(camera.isOn()).toBe(false);
  }
});

test('a camera that answers after stop is released without a message', async () => {
  const camera = fakeCamera(await emptyScene());
  const { el, stop } = scanner(() => {}, { hint: 'Aim' });
  stop();
  camera.allow();
  await expect.poll(camera.isOn).toBe(false);
  // `fail` returns early once the signal is aborted, so the hint stays as it was.
  expect(el.textContent).toBe('Aim');
});

test('a refused camera is explained', async () => {
  // The exception has an empty message, so the scanner falls back to its name.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', 'NotAllowedError'));
  const { el } = scanner(() => {}, { instead: 'Paste the link instead.' });
  await expect
    .poll(() => el.textContent)
    .toBe('Camera unavailable: NotAllowedError. Paste the link instead.');
});
