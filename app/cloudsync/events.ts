import { signal } from '../core/base/signal';

/** Fires at start-up when a Microsoft sign-in has come back and linked the Outlook calendar, which is then due a sync. */
export const outlookConnected = signal();
