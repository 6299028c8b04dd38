/** The notices of a break: two minutes before its end, at its end, and when the approved break of the day is used up. */
import { notifications, type Notice as PhoneNotice } from '../../core/native';
import { inDesktopShell } from '../../core/platform';
import { lsJson, lsSet } from '../../core/store/device';
import type { Break } from '../../core/store/model';
import { isObject } from '../../core/base/value';
import { breakEnds, MINUTE } from '../hours/shifts';

export interface NotifyPrefs {
  /** Break notices. */
  enabled: boolean;
  /** The one two minutes before the end, too. */
  early: boolean;
  /** Keep the screen lit during breaks. */
  wake: boolean;
}

interface Notice {
  /** Of one kind there is one notice at a time: a new one takes the place of the old. */
  tag: string;
  /** The same, for the phone. */
  id: number;
  title: string;
  body: string;
  /** Stays until it is acted on, and has the two buttons of a break's end. */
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
/** The phone keeps the times itself: its notices also come with the app closed. */
const phone = notifications.available() ? notifications : null;

// ---- Settings ----

export const notifyPrefs = (): NotifyPrefs => ({ ...prefs });

export function setNotifyPrefs(patch: Partial<NotifyPrefs>): void {
  Object.assign(prefs, patch);
  // Another window may have kept a choice of its own since this one read them.
  lsSet(KEY, JSON.stringify({ ...loadPrefs(), ...patch }));
}

export const supported = (): boolean => !!phone || 'Notification' in globalThis;

/** Whether notices also come while the app is closed. */
export const closedToo = (): boolean => !!phone;

export function permission(): Permission {
  if (!supported()) return 'unsupported';
  const answer = phone ? phone.permission() : Notification.permission;
  return answer === 'granted' || answer === 'denied' ? answer : 'default';
}

/** Whether the person wants notices, and the system lets them through. */
export const noticesOn = (): boolean => prefs.enabled && permission() === 'granted';

/** Asks the person, and switches the notices on when they say yes. */
export async function requestPermission(): Promise<Permission> {
  try {
    if (supported()) await (phone ? phone.request() : Notification.requestPermission());
  } catch {
    // Nobody was asked: the answer is what it was.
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

/** What browsers know beyond the standard's list. */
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
    // Only a worker's notice can have buttons.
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

/** @returns whether it was shown */
async function show(notice: Notice): Promise<boolean> {
  if (permission() !== 'granted') return false;
  try {
    if (phone) return await phone.schedule([onPhone(notice)]);
    await showOnWeb(notice);
    return true;
  } catch {
    // The clock says it on the page.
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

/** The break whose notices were asked for, by when it began and ends. Until the first is, an earlier start's may wait. */
let asked: string | null | undefined;
let timers: number[] = [];

/** Notices on the screen stay. */
export function cancelBreak(): void {
  if (asked === null) return;
  asked = null;
  for (const timer of timers) clearTimeout(timer);
  timers = [];
  void phone?.cancel([1, 2]);
}

const inBackground = (): boolean => document.hidden || !document.hasFocus();

/**
 * Asks for the notices of the break that is on, once however often it is called.
 * @param onEnd told true when the page's notice of the end goes out, and false when it then could not be shown
 */
export function scheduleBreak(pause: Break | null, label: string, onEnd: (told: boolean) => void): void {
  if (!pause) return cancelBreak();
  const end = breakEnds(pause);
  const key = `${pause.start}-${end}`;
  if (key === asked) return;
  cancelBreak();
  asked = key;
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
      // When the app starts during a break, the phone has not answered yet whether notices are allowed.
      await phone.refresh();
      if (asked !== key || !noticesOn()) return;
      const now = Date.now();
      const early = wantsEarly && end - EARLY > now;
      await phone.schedule([
        onPhone(over, Math.max(end, now + 1000)),
        ...(early ? [onPhone(soon, end - EARLY)] : []),
      ]);
    };
    // Without them, the clock's own countdown speaks.
    schedule().catch(() => {});
    return;
  }
  if (!noticesOn()) return;
  const now = Date.now();
  const at = (moment: number, run: () => void): void =>
    void timers.push(window.setTimeout(run, moment - now));
  if (wantsEarly && end - EARLY > now) at(end - EARLY, () => void (inBackground() && show(soon)));
  at(end, () => {
    onEnd(true);
    void show(over).then(shown => !shown && onEnd(false));
  });
}
