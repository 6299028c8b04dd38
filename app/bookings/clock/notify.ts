/** Break notifications: two minutes before the end, at the end, and when the day's approved break is used up. */
import { notifications, type Notice as PhoneNotice } from '../../core/native';
import { inDesktopShell } from '../../core/platform';
import { lsJson, lsSet } from '../../core/store/device';
import type { Break } from '../../core/store/model';
import { isObject } from '../../core/base/value';
import { atMoment } from '../../core/ui/wall-clock';
import { breakEnds, MINUTE } from '../hours/shifts';

export interface NotifyPrefs {
  /** Whether break notifications are on. */
  enabled: boolean;
  /** Whether to also notify two minutes before the end. */
  early: boolean;
  /** Whether to keep the screen on during breaks. */
  wake: boolean;
}

interface Notice {
  /** A new notification replaces an earlier one with the same tag. */
  tag: string;
  /** The phone shell identifies notifications by this number instead of by `tag`. */
  id: number;
  title: string;
  body: string;
  /** An urgent notification stays until dismissed and has the "Back to work" and "5 more min" buttons. */
  urgent?: boolean;
}

type Permission = 'granted' | 'denied' | 'default' | 'unsupported';

const KEY = 'huvo-notify';
const BREAK = 'huvo-break';
const EARLY = 2 * MINUTE;

function loadPrefs(): NotifyPrefs {
  const stored = lsJson(KEY);
  return { enabled: false, early: true, wake: false, ...(isObject(stored) ? stored : {}) };
}
const prefs = loadPrefs();
/** The phone shell schedules notifications with the system, so they also arrive while the app is closed. */
const phone = notifications.available() ? notifications : null;

// ---- Settings ----

export const notifyPrefs = (): NotifyPrefs => ({ ...prefs });

export function setNotifyPrefs(patch: Partial<NotifyPrefs>): void {
  Object.assign(prefs, patch);
  // Re-read the stored preferences, because another window may have changed them.
  lsSet(KEY, JSON.stringify({ ...loadPrefs(), ...patch }));
}

export const supported = (): boolean => !!phone || 'Notification' in globalThis;

/** Returns true if notifications also arrive while the app is closed. */
export const closedToo = (): boolean => !!phone;

export function permission(): Permission {
  if (!supported()) return 'unsupported';
  const answer = phone ? phone.permission() : Notification.permission;
  return answer === 'granted' || answer === 'denied' ? answer : 'default';
}

/** Returns true if the user has enabled notifications and the system permits them. */
export const noticesOn = (): boolean => prefs.enabled && permission() === 'granted';

/** Asks for permission, and enables notifications if it is granted. */
export async function requestPermission(): Promise<Permission> {
  try {
    if (supported()) await (phone ? phone.request() : Notification.requestPermission());
  } catch {
    // The prompt could not be shown, so the permission is unchanged.
  }
  const answer = permission();
  if (answer === 'granted') setNotifyPrefs({ enabled: true });
  return answer;
}

// ---- Showing ----

const onPhone = ({ tag, id, title, body, urgent }: Notice, at?: number): PhoneNotice => ({
  id,
  title,
  body,
  at,
  actions: !!urgent,
  extra: { tag },
});

/** Adds the options that browsers support but TypeScript's DOM types lack. */
interface WebNotice extends NotificationOptions {
  renotify: boolean;
  vibrate: number[];
  actions?: { action: string; title: string }[];
}

async function showOnWeb({ tag, title, body, urgent = false }: Notice): Promise<void> {
  const icon = 'icons/icon-192.png';
  const options: WebNotice = {
    body,
    tag,
    renotify: true,
    icon,
    badge: icon,
    vibrate: urgent ? [250, 100, 250, 100, 400] : [200, 100, 200],
    requireInteraction: urgent,
    data: tag,
  };
  const worker = inDesktopShell() ? undefined : await navigator.serviceWorker?.getRegistration();
  if (worker?.active) {
    // Only a service worker's notification can have action buttons.
    if (urgent)
      options.actions = [
        { action: 'back', title: '▶ Back to work' },
        { action: 'later', title: '5 more min' },
      ];
    return worker.showNotification(title, options);
  }
  const notice = new Notification(title, options);
  notice.onclick = () => {
    window.focus();
    notice.close();
  };
}

/** Returns whether the notification was shown. */
async function show(notice: Notice): Promise<boolean> {
  if (permission() !== 'granted') return false;
  try {
    if (phone) return await phone.schedule([onPhone(notice)]);
    await showOnWeb(notice);
    return true;
  } catch {
    // The caller falls back to an alert on the page.
    return false;
  }
}

export const notifyAllowanceUsed = (): Promise<boolean> =>
  show({
    tag: 'huvo-allowance',
    id: 3,
    title: 'Approved break used up',
    body: 'Today’s approved break time for this production is gone.',
  });

// ---- A break's notices ----

/**
 * Identifies the scheduled break as "start-end", or null for none. It starts undefined so that the first `cancelBreak`
 * also cancels notifications left by an earlier run of the app.
 */
let scheduledKey: string | null | undefined;
let cancels: (() => void)[] = [];
/** Notifies of the scheduled break's end, once it has come. */
let notifyIfOver = (): void => {};

/** Cancels the pending break notifications. Those already shown stay. */
export function cancelBreak(): void {
  if (scheduledKey === null) return;
  scheduledKey = null;
  for (const cancel of cancels) cancel();
  cancels = [];
  notifyIfOver = () => {};
  void phone?.cancel([1, 2]);
}

const inBackground = (): boolean => document.hidden || !document.hasFocus();

/**
 * Schedules the notifications for the current break. Repeated calls for the same break don't schedule it again.
 * @param onEnd on the web, called with true when the break ends, and then with false if the notification fails
 */
export function scheduleBreak(pause: Break | null, label: string, onEnd: (notified: boolean) => void): void {
  if (!pause) return cancelBreak();
  const end = breakEnds(pause);
  const key = `${pause.start}-${end}`;
  // The clock's repaint calls this every second. After a sleep, that comes before the timers, which stood still.
  if (key === scheduledKey) return notifyIfOver();
  cancelBreak();
  scheduledKey = key;
  if (end === null || !prefs.enabled) return;

  const over: Notice = {
    tag: BREAK,
    id: 1,
    title: 'Break’s up',
    body: `Your ${label} break is over — tap Back to work when you’re on set.`,
    urgent: true,
  };
  const soon: Notice = {
    tag: 'huvo-break-early',
    id: 2,
    title: '2 minutes left',
    body: `Your ${label} break ends soon.`,
  };
  const wantsEarly = prefs.early && (pause.planned ?? 0) >= 10;
  if (phone) {
    const schedule = async (): Promise<void> => {
      // If the app starts during a break, the phone has not reported the permission yet.
      await phone.refresh();
      if (scheduledKey !== key || !noticesOn()) return;
      const now = Date.now();
      const early = wantsEarly && end - EARLY > now;
      await phone.schedule([
        onPhone(over, Math.max(end, now + 1000)),
        ...(early ? [onPhone(soon, end - EARLY)] : []),
      ]);
    };
    // If scheduling fails, the clock still alerts on the page.
    schedule().catch(() => {});
    return;
  }
  if (!noticesOn()) return;
  if (wantsEarly && end - EARLY > Date.now())
    cancels.push(
      atMoment(end - EARLY, () => {
        // A device that slept may wake when the two minutes are long past.
        if (end - Date.now() > MINUTE && inBackground()) void show(soon);
      }),
    );
  let notified = false;
  notifyIfOver = () => {
    if (notified || Date.now() < end) return;
    notified = true;
    onEnd(true);
    void show(over).then(shown => !shown && onEnd(false));
  };
  cancels.push(atMoment(end, notifyIfOver));
  notifyIfOver();
}
