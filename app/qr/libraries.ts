/**
 * Loads the QR writer and reader on first use. Their licences are in `public/qr-notices.txt`.
 *
 * They load as classic scripts, because Chromium remembers a failed `import()` until the page is reloaded, and on
 * location the connection often comes back a moment later.
 */
import type jsQR from 'jsqr';
import readerUrl from 'jsqr/dist/jsQR.js?url';
import type qrcode from 'qrcode-generator';
// The package's "exports" offer no path to its classic script.
import writerUrl from '../../node_modules/qrcode-generator/dist/qrcode.js?url';

type QrWriter = typeof qrcode;
export type QrReader = typeof jsQR;

const loading = new Map<string, Promise<void>>();

export async function loadQR(): Promise<QrWriter> {
  const writer = await loadGlobal<QrWriter>('qrcode', writerUrl);
  // By default the library keeps only the low byte of each character.
  writer.stringToBytes = text => [...new TextEncoder().encode(text)];
  return writer;
}

export const loadQrReader = (): Promise<QrReader> => loadGlobal('jsQR', readerUrl);

async function loadGlobal<T>(name: string, url: string): Promise<T> {
  if (!loading.has(url)) loading.set(url, addScript(url, name));
  try {
    await loading.get(url);
  } catch (error) {
    loading.delete(url);
    throw error;
  }
  return Reflect.get(globalThis, name) as T;
}

function addScript(url: string, globalName: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = url;
    // A captive portal can answer with its own page, which "loads" without defining anything.
    script.onload = script.onerror = () => {
      script.remove();
      if (typeof Reflect.get(globalThis, globalName) === 'function') resolve();
      else reject(new Error(`Could not load ${script.src}`));
    };
    document.head.append(script);
  });
}
