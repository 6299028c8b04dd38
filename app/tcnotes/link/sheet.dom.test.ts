import { afterEach, expect, test, vi } from 'vitest';
import { button, find, press, pressNow, texts, toasts, topSheet, until } from '../../../test/dom';
import { fakeCamera } from '../../qr/fixtures/camera';
import { drawCode } from '../../qr/fixtures/read-code';
import { qrSvg } from '../../qr/svg';
import '../../styles.css';
import { encode } from './code';
import { link, unlink } from './connection';
import { openLink } from './sheet';

async function showToCamera(text: string): Promise<ReturnType<typeof fakeCamera>> {
  const camera = fakeCamera(await drawCode(await qrSvg(text), 400, 640, 480));
  camera.allow();
  return camera;
}

afterEach(async () => {
  await press('Close', topSheet());
  unlink();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
});

test('after a wrong code, the camera is off, and either device can go on', async () => {
  openLink();
  const first = await showToCamera('https://a.example');
  await press('Scan a code');
  const refused = (): number => toasts().filter(words => words === 'That is not a Zarn link code').length;
  await until(refused);
  expect(first.isOn()).toBe(false);
  expect(texts('.link-state')).toEqual(['Scan the code shown on the first device.']);

  await press('Show a code');
  await until(() => link.status === 'offering' && texts('.link-text').length);
  expect(button('Show a code').query()).toBeNull();
  const second = await showToCamera(find('.link-text').textContent);
  await press('Next: scan the reply');
  await until(() => toasts().some(words => words.startsWith('That is a first-device code.')));
  expect(second.isOn()).toBe(false);
  expect(texts('.link-state')).toEqual(['Step 2 of 2: scan the reply code the other device is showing.']);
  await showToCamera('x');
  await press('Next: scan the reply');
  await until(() => refused() === 2);
});

test('a link that was not finished can be started again', async () => {
  openLink();
  await press('Show a code');
  await until(() => link.status === 'offering');
  await press('Close', topSheet());
  openLink();
  expect(texts('.link-again')).toEqual(['The link started earlier was not finished. Start again:']);
  await press('Scan a code');
  expect([link.status, texts('.link-again')]).toEqual(['idle', []]);
});

test('a double tap on a pasted code counts once', async () => {
  const other = new RTCPeerConnection();
  other.createDataChannel('huvo');
  await other.setLocalDescription();
  openLink();
  await press('Scan a code');
  find<HTMLTextAreaElement>('textarea').value = await encode(other.localDescription?.sdp ?? '', 'O');
  let attempts = 0;
  const Connection = RTCPeerConnection;
  vi.stubGlobal(
    'RTCPeerConnection',
    class extends Connection {
      constructor() {
        super();
        attempts++;
      }
    },
  );
  pressNow('Use pasted code');
  pressNow('Use pasted code');
  await until(() => texts('.link-text').length);
  expect(attempts).toBe(1);
  other.close();
});
