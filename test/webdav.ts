/** What the browser tests and the journeys know of the WebDAV server in `webdav-server.ts`. */
import type { Call, Reply, Service } from './stand-ins/network.ts';

/** The page's security policy allows only https, so the app is given this address and its requests are forwarded. */
export const WEBDAV_ORIGIN = 'https://dav.example';

export const WEBDAV_LOGIN = { user: 'dana', pass: 'pässword 1' };

export const webdavService = (forward: (call: Call) => Promise<Reply>): Service => ({
  origins: [WEBDAV_ORIGIN],
  answer: forward,
  failure: status => ({ status }),
});

declare module 'vitest/browser' {
  interface BrowserCommands {
    hasWebdavServer(): Promise<boolean>;
    startWebdav(): Promise<void>;
    forwardToWebdav(call: Call): Promise<Reply>;
    stopWebdav(): Promise<void>;
  }
}
