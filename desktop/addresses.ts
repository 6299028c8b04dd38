/** Tells the app's own addresses from foreign ones, and opens those outside the shell. */
import type { ElectronParts } from './runtime';

export interface Addresses {
  /** The app's origin. Empty until the server is up. */
  origin: string;
  /** Whether a page at this address belongs to the app. */
  isOurs: (address: string | undefined) => boolean;
  /** Opens an address with the system's program for its scheme. Ignores any scheme but those of web, mail and phone. */
  external: (address: string) => void;
}

const SCHEMES = ['http:', 'https:', 'mailto:', 'tel:', 'sms:'];

export function addresses({ shell }: Pick<ElectronParts, 'shell'>): Addresses {
  const known: Addresses = {
    origin: '',
    isOurs: address => !!known.origin && `${address}/`.startsWith(`${known.origin}/`),
    external(address) {
      const url = URL.canParse(address) ? new URL(address) : null;
      if (!url || !SCHEMES.includes(url.protocol)) return;
      // The system may have no program for it, and reports that by itself.
      shell.openExternal(url.href).catch(() => {});
    },
  };
  return known;
}
