/**
 * The buttons of a break's notice. A press can open the app, and then comes before the lock screen is passed: it is held
 * from the first moment on, until the clock can act on it.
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

/** The listener gets what was pressed before it came, oldest first. @returns the way to stop listening */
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
/** The offline worker shows the notices of the web app, and tells of their buttons. */
else
  navigator.serviceWorker?.addEventListener(
    'message',
    ({ data }: MessageEvent<{ type?: unknown } | null>) => {
      const type = data?.type;
      if (type === 'break-end' || type === 'break-extend') pressed(type);
    },
  );
