/*
 * Drives the add-from-link sheet in a browser through its text box, the clipboard and the camera.
 * Each test starts with a newly opened sheet, and the clean-up restores spies, presses Escape and
 * removes toasts, so that nothing leaks into the next test. The camera is a fake that films a
 * drawn QR code; a test calls `allow` to grant access, and so decides whether that happens before
 * or after other steps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { find, press, pressNow, texts, toasts } from '../../../test/dom';
import { markCloudKnown } from '../../core/store/cloud';
import { pack } from '../../formats/packed-link';
import { fakeCamera } from '../../qr/fixtures/camera';
import { drawCode } from '../../qr/fixtures/read-code';
import { qrSvg } from '../../qr/svg';
import '../../styles.css';
import { openAddFromLink } from './add-from-link';

const LINK = `https://zarn.example/shared.html#${await pack({ kind: 'contact', name: 'Ben Cole' })}`;
const box = page.getByLabelText('The shared Zarn link');
const message = (): string => find('[role=alert]').textContent;
const titles = (): string[] => texts('.sheet h2');
const cameraOn = async (text: string) => fakeCamera(await drawCode(await qrSvg(text), 400, 640, 480));

beforeEach(() => {
  markCloudKnown();
  openAddFromLink();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await userEvent.keyboard('{Escape}');
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
});

test('a refused text stays in the box, and a link that a mail app wrapped is read', async () => {
  await press('Show what it holds');
  expect(message()).toBe('Paste the link first, or scan its QR code.');
  await box.fill('hello');
  await press('Show what it holds');
  await expect.poll(message).toMatch(/^That does not look like a Zarn link/);
  await expect.element(box).toHaveFocus();
  // A click on the backdrop must leave the sheet open, or the box filled in next would be gone.
  await userEvent.click(find('.sheet-back'), { position: { x: 2, y: 2 } });
  // Puts a line break after every 20 characters, as in a wrapped mail; `$&` stands for the matched
  // text.
  await box.fill(LINK.replace(/.{20}/g, '$&\n'));
  await press('Show what it holds');
  await expect.poll(titles).toEqual(['Add this contact?']);
});

test('Paste explains an empty or forbidden clipboard, and previews a link', async () => {
  vi.spyOn(navigator.clipboard, 'readText')
    .mockResolvedValueOnce(' ')
    .mockRejectedValueOnce(new DOMException('', 'NotAllowedError'))
    .mockResolvedValueOnce(LINK);
  // The three presses meet the three clipboard results in turn: blank, refused, then a link. Only
  // the first two leave a toast.
  for (let taps = 0; taps < 3; taps++) await press('📋 Paste');
  await expect.poll(titles).toEqual(['Add this contact?']);
  expect(toasts()).toEqual([
    'The clipboard is empty',
    expect.stringMatching(/^Zarn may not read the clipboard/),
  ]);
});

test('two taps on Scan open one camera, and a code that is no link is called a code', async () => {
  const camera = await cameraOn('https://example.com');
  camera.allow();
  // Neither tap is awaited, so the second can arrive while the first is still opening the camera.
  pressNow('📷 Scan a QR code');
  pressNow('📷 Scan a QR code');
  await expect.poll(message).toMatch(/^That QR code is not a Zarn link/);
  expect(navigator.mediaDevices.getUserMedia).toHaveBeenCalledOnce();
  expect([camera.isOn(), find('.link-camera').childElementCount]).toEqual([false, 0]);
});

test('closing the sheet releases a camera that is allowed only afterwards', async () => {
  const camera = await cameraOn(LINK);
  await press('📷 Scan a QR code');
  await expect.element(page.getByText('Stop the camera')).toBeVisible();
  await press('Close');
  // Access is granted after the sheet has closed, so the camera must switch off by itself: no
  // button is left to stop it.
  camera.allow();
  await expect.poll(camera.isOn).toBe(false);
  expect(titles()).toEqual([]);
});
