/**
 * Types of a service worker's global scope. TypeScript's own ("webworker") can't be used in a program that also has the
 * DOM's types.
 */

interface LifetimeEvent extends Event {
  /** Keeps the worker running until the promise settles. */
  waitUntil(work: Promise<unknown>): void;
}

export interface RequestEvent extends LifetimeEvent {
  readonly request: Request;
  /** The page that made the request. Empty for a navigation. */
  readonly clientId: string;
  /** The page that a navigation creates. */
  readonly resultingClientId: string;
  respondWith(response: Promise<Response>): void;
}

interface NotificationClickEvent extends LifetimeEvent {
  readonly action: string;
  readonly notification: Notification;
}

interface PageMessageEvent extends LifetimeEvent {
  readonly data: unknown;
  readonly source: PageClient | null;
}

export interface PageClient {
  readonly url: string;
  focus?(): Promise<PageClient>;
  postMessage(message: object): void;
}

interface WorkerScope {
  readonly registration: ServiceWorkerRegistration;
  /** This worker. Older browsers lack it. */
  readonly serviceWorker?: ServiceWorker;
  readonly clients: {
    claim(): Promise<void>;
    matchAll(options: { type: 'window'; includeUncontrolled: boolean }): Promise<PageClient[]>;
    openWindow(url: string): Promise<PageClient | null>;
  };
  skipWaiting(): Promise<void>;
  addEventListener(type: 'install' | 'activate', listener: (event: LifetimeEvent) => void): void;
  addEventListener(type: 'fetch', listener: (event: RequestEvent) => void): void;
  addEventListener(type: 'message', listener: (event: PageMessageEvent) => void): void;
  addEventListener(type: 'notificationclick', listener: (event: NotificationClickEvent) => void): void;
}

export const scope = globalThis as unknown as WorkerScope;

/** Resolves a path relative to the app's folder. */
export const address = (path: string): string => new URL(path, scope.registration.scope).href;
