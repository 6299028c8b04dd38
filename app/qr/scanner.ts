/** A camera view that reads one QR code. */
import { h } from '../core/base/element';
import { openMedia, rearCamera } from '../core/ui/media';
import { loadQrReader, type QrReader } from './libraries';
import './scanner.css';

interface ScannerOptions {
  /** Shown under the picture while scanning. */
  hint?: string;
  /** Tells the user what to do without a camera. */
  instead?: string;
}

export interface Scanner {
  el: HTMLElement;
  /** Stops scanning and releases the camera, even if permission is granted later. */
  stop: () => void;
}

const SCAN = {
  /** Frames alternate between two sizes, in pixels: a small one is fast, a large one resolves a long link. */
  SMALL: 480,
  LARGE: 960,
  /** The share of the picture's shorter side that is scanned. */
  PART: 0.9,
  /** The pause between frames in ms, which keeps a slow phone responsive. */
  EVERY: 160,
};

/** Starts the camera at once. Calls `onCode` at most once, after releasing the camera. */
export function scanner(
  onCode: (text: string) => void,
  { hint = 'Point the camera at the code', instead = 'Paste the code instead.' }: ScannerOptions = {},
): Scanner {
  const video = h('video', { autoplay: true, playsInline: true, muted: true });
  const status = h('p', { class: 'qr-status muted', role: 'status' }, hint);
  const frame = h(
    'div',
    { class: 'qr-frame', 'aria-hidden': 'true' },
    video,
    h('div', { class: 'qr-marker' }),
  );
  const context = h('canvas').getContext('2d', { willReadFrequently: true });
  const running = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let frames = 0;

  function stop(): void {
    running.abort();
    clearTimeout(timer);
  }

  function fail(error: unknown): void {
    if (running.signal.aborted) return;
    stop();
    const { message, name } = error as Error;
    frame.remove();
    status.className = 'warn';
    status.textContent = `Camera unavailable: ${(message || name).replace(/\.$/, '')}. ${instead}`;
  }

  function readFrame(read: QrReader): string | undefined {
    const { videoWidth, videoHeight } = video;
    if (!context) throw new Error('the picture can’t be read');
    if (!videoWidth || !videoHeight) return undefined;
    const side = Math.min(videoWidth, videoHeight) * SCAN.PART;
    const size = Math.round(Math.min(side, frames++ % 2 ? SCAN.LARGE : SCAN.SMALL));
    context.canvas.width = context.canvas.height = size;
    context.drawImage(video, (videoWidth - side) / 2, (videoHeight - side) / 2, side, side, 0, 0, size, size);
    const { data } = context.getImageData(0, 0, size, size);
    return read(data, size, size, { inversionAttempts: 'dontInvert' })?.data;
  }

  function scan(read: QrReader): void {
    if (running.signal.aborted) return;
    let text: string | undefined;
    try {
      text = readFrame(read);
    } catch (error) {
      return fail(error);
    }
    if (!text) {
      timer = setTimeout(scan, SCAN.EVERY, read);
      return;
    }
    stop();
    status.textContent = 'Code read';
    onCode(text);
  }

  const camera = rearCamera({ width: { ideal: 1920 }, height: { ideal: 1080 } });
  Promise.all([loadQrReader(), openMedia(camera, running.signal)]).then(([read, stream]) => {
    video.srcObject = stream;
    for (const track of stream.getTracks()) track.onended = () => fail(new Error('it was switched off'));
    // iOS ignores `autoplay` in Low Power Mode. A refusal here only means that the view was closed meanwhile.
    video.play().catch(() => {});
    scan(read);
  }, fail);

  return { el: h('div', { class: 'qr-scanner' }, frame, status), stop };
}
