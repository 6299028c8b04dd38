/**
 * Receives the action buttons of a break notification. An action can launch the app and arrive before the lock screen
 * is passed, so actions are queued until the clock registers its listener.
 */
import { notifications } from '../../core/native';

export type Press = 'break-end' | 'break-extend';
type Listener = (press: Press) => void;

const held: Press[] = [];
const listeners = new Set<Listener>();

export function pressed(press: Press): void {
  if (!listeners.size) held.push(press);
  for (const listener of listeners)
    try {
      listener(press);
    } catch (failure) {
      reportError(failure);
    }
}

/** Adds a listener and replays the queued actions to it, oldest first. Returns a function that removes it. */
export function onAction(listener: Listener): () => void {
  listeners.add(listener);
  for (const press of held.splice(0)) pressed(press);
  return () => listeners.delete(listener);
}

if (notifications.available())
  notifications.onAction((action, { tag = 'huvo-break' }) => {
    if (tag !== 'huvo-break') return;
    if (action === 'back') pressed('break-end');
    else if (action === 'later') pressed('break-extend');
  });
/** On the web, the service worker shows the notifications and posts a message when a button is clicked. */
else
  navigator.serviceWorker?.addEventListener(
    'message',
    ({ data }: MessageEvent<{ type?: unknown } | null>) => {
      const type = data?.type;
      if (type === 'break-end' || type === 'break-extend') pressed(type);
    },
  );
