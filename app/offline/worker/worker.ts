/**
 * The service worker. It serves the app without a connection, receives shared files, and passes on the buttons of break
 * notifications. The build writes it to `sw.js`.
 */
import { passPressToApp } from './break-buttons';
import { BUILD } from './build';
import { install, takeOverPages, tidy } from './offline-copy';
import { receiveShare } from './receive-share';
import { respondToRequest } from './respond';
import { address, scope } from './scope';

/** Whether a tidy has begun since the browser last started this worker. */
let tidied = false;

scope.addEventListener('install', event =>
  event.waitUntil(
    // Take over without waiting for the old build's pages to close.
    install().then(() => scope.skipWaiting()),
  ),
);

scope.addEventListener('activate', event =>
  event.waitUntil(takeOverPages().then(() => scope.clients.claim())),
);

scope.addEventListener('fetch', event => {
  const { request } = event;
  const url = new URL(request.url);
  // The desktop shell's sign-in pages are at `/__zarn/`.
  if (url.origin !== location.origin || url.pathname.includes('/__zarn/')) return;
  if (request.method === 'POST' && url.href === address('share'))
    return event.respondWith(receiveShare(request));
  if (request.method !== 'GET') return;
  const response = respondToRequest(event);
  if (!response) return;
  event.respondWith(response);
  if (tidied && request.mode !== 'navigate') return;
  const work = tidy();
  tidied = !!work;
  if (work) event.waitUntil(work);
});

scope.addEventListener('notificationclick', event => {
  event.notification.close();
  event.waitUntil(passPressToApp(event.action));
});

scope.addEventListener('message', event => {
  if (event.data === 'skip-waiting') event.waitUntil(scope.skipWaiting());
  else if (event.data === 'cleanup') event.waitUntil(tidy() ?? Promise.resolve());
  else if (event.data === 'build') event.source?.postMessage({ type: 'build', build: BUILD });
});
