/**
 * Wraps the iPhone shell's services. Outside the shell every call returns false, null, an empty list or "denied" at
 * once, and the caller falls back to the web API.
 */
import { fromB64, toB64 } from './base/base64';
import { reason } from './base/text';
import type {
  NotificationTap,
  PhoneCalendar,
  PhoneEvent,
  PhoneFile,
  PhonePermission,
  PhoneServices,
  PhoneShell,
} from './phone-shell';
import { pageLocation } from './store/device';

const shell = (globalThis as { zarnPhone?: PhoneShell }).zarnPhone;

/** Whether the app runs inside the phone's shell. */
export const isApp = shell?.isNative() === true && shell.platform() === 'ios';

const service = <Name extends keyof PhoneServices>(name: Name): PhoneServices[Name] | undefined =>
  isApp ? shell?.services[name] : undefined;

export const has = (name: keyof PhoneServices): boolean => !!service(name);

/** Awaits work whose failure doesn't matter, and returns undefined if it fails. */
async function quietly<T>(work: Promise<T> | undefined): Promise<T | undefined> {
  try {
    return await work;
  } catch {
    return undefined;
  }
}

// ---- Files ----

export type FileData = Blob | string | Uint8Array<ArrayBuffer>;

const UNKNOWN = 'application/octet-stream';

const encoded = async (data: FileData): Promise<string> =>
  toB64(new Uint8Array(await new Blob([data]).arrayBuffer()));

const received = ({ name, data = '', type }: Partial<PhoneFile>): File | null =>
  name ? new File([fromB64(data)], name, { type: type || UNKNOWN }) : null;

export const files = {
  /** Saves a file where the user chooses. Returns false if the user cancelled. */
  async save(name: string, data: FileData, type = UNKNOWN): Promise<boolean> {
    const picker = service('DocumentPicker');
    return !!picker && (await picker.save({ name, data: await encoded(data), type })).saved;
  },

  /** @param types extensions without the dot */
  async open(types: string[] = []): Promise<File | null> {
    return received((await service('DocumentPicker')?.open({ types })) ?? {});
  },

  canShareFiles: (): boolean => has('Files') && has('Share'),

  /** Opens the share sheet with one file. Returns false if the user closed it. */
  async share(
    name: string,
    data: FileData,
    type = UNKNOWN,
    { title = name, text = '' } = {},
  ): Promise<boolean> {
    const [cache, sharing] = [service('Files'), service('Share')];
    if (!cache || !sharing) return false;
    const path = `share/${name}`;
    try {
      const { uri } = await cache.write({ path, data: await encoded(data), type });
      await sharing.share({ title, ...(text && { text }), files: [uri] });
      return true;
    } catch (failure) {
      if (/cancel/i.test(reason(failure))) return false;
      throw failure;
    } finally {
      await quietly(cache.remove({ path }));
    }
  },

  /** Opens the phone's print sheet, which can also save a PDF. */
  async print(): Promise<boolean> {
    return (await service('DocumentPicker')?.print())?.printed ?? false;
  },

  /** Calls the listener with each file that another app shares with Zarn. It can't be removed. */
  onShared(listener: (file: File) => void): void {
    service('DocumentPicker')?.on('file', event => {
      const file = received(event);
      if (file) listener(file);
    });
  },
};

// ---- Notifications ----

export interface Notice {
  /** An integer. Reusing an id replaces the earlier notification. */
  id: number;
  title: string;
  body: string;
  /** When to fire, in epoch ms. Immediately if omitted. */
  at?: number;
  /** Whether to show the two buttons of a break notification. */
  actions?: boolean;
  /** Data that is passed back to the action listener. */
  extra?: Record<string, unknown>;
}

type ActionListener = (action: string, extra: Record<string, unknown>) => void;

const BREAK = {
  id: 'ZARN_BREAK',
  actions: [
    { id: 'back', title: 'Back to work', opens: true },
    { id: 'later', title: '5 more minutes' },
  ],
};

let permission: PhonePermission = 'prompt';
let registered = false;
const listeners = new Set<ActionListener>();
/** Actions that arrived before any listener: a notification button can launch the app, which may still be locked. */
const held: NotificationTap[] = [];

function hand(listener: ActionListener, { action, extra = {} }: NotificationTap): void {
  try {
    listener(action, extra);
  } catch (failure) {
    // A failing listener must not keep the action from the others.
    reportError(failure);
  }
}

export const notifications = {
  available: (): boolean => has('Notifications'),

  /** Returns the last known permission, without asking the phone. */
  permission: (): PhonePermission => permission,

  async refresh(): Promise<PhonePermission> {
    permission = (await quietly(service('Notifications')?.permission())) ?? permission;
    return permission;
  },

  async request(): Promise<PhonePermission> {
    const notices = service('Notifications');
    if (!notices) return 'denied';
    permission = (await quietly(notices.request())) || 'denied';
    return permission;
  },

  async schedule(list: Notice[]): Promise<boolean> {
    const notices = service('Notifications');
    if (!notices || !list.length) return false;
    // If the buttons can't be registered, still show the notification.
    registered ||= !!(await quietly(notices.register(BREAK).then(() => true)));
    await notices.schedule(
      list.map(({ id, title, body, at, actions, extra = {} }) => ({
        id,
        title,
        body,
        ...(at && { at, whileIdle: true }),
        ...(actions && { actionType: BREAK.id }),
        extra,
        sound: 'default',
      })),
    );
    return true;
  },

  async cancel(ids: number[]): Promise<void> {
    if (ids.length) await quietly(service('Notifications')?.cancel(ids));
  },

  /**
   * Listens for notification actions, starting with those that arrived earlier. Returns a function that stops
   * listening.
   */
  onAction(listener: ActionListener): () => void {
    listeners.add(listener);
    for (const press of held.splice(0)) hand(listener, press);
    return () => void listeners.delete(listener);
  },
};

// ---- Vibration, the calendar, sign-ins ----

/** Returns false outside the shell, so that the caller can use the web API. */
export function haptic(ms = 12): boolean {
  const haptics = service('Haptics');
  void quietly(haptics?.impact(ms >= 60 ? 'heavy' : ms >= 25 ? 'medium' : 'light'));
  return !!haptics;
}

const CALENDAR_COLOUR = '#e0a43a';

/** Throws if the phone has no calendar service. Callers check `available` first. */
function phoneCalendar(): PhoneServices['Calendar'] {
  const found = service('Calendar');
  if (!found) throw new Error('The phone’s calendar is not available here');
  return found;
}

export const calendar = {
  available: (): boolean => has('Calendar'),

  async access(): Promise<PhonePermission> {
    const there = service('Calendar');
    if (!there) return 'denied';
    const now = await quietly(there.permissions());
    if (now?.read === 'granted' && now.write === 'granted') return 'granted';
    return (await there.request()) || 'denied';
  },

  calendars: async (): Promise<PhoneCalendar[]> => (await service('Calendar')?.calendars()) ?? [],

  createCalendar: async (title: string): Promise<string> =>
    (await phoneCalendar().createCalendar({ title, color: CALENDAR_COLOUR })).id,

  events: async (from: number, to: number): Promise<PhoneEvent[]> =>
    (await service('Calendar')?.events({ from, to })) ?? [],

  create: async (event: PhoneEvent): Promise<string> => (await phoneCalendar().create(event)).id,

  async update(event: PhoneEvent & { id: string }): Promise<void> {
    await phoneCalendar().update(event);
  },

  async remove(id: string): Promise<void> {
    await phoneCalendar().remove({ id });
  },

  /** Opens the phone's new-event screen, filled in. Returns whether the user saved the event. */
  prompt: async (event: PhoneEvent): Promise<boolean> => !!(await service('Calendar')?.prompt(event))?.id,
};

export const auth = {
  available: (): boolean => has('WebAuth'),

  /** Opens the phone's sign-in window. Returns its final URL, or null if the user closed it. */
  start: async (url: string): Promise<string | null> =>
    (await service('WebAuth')?.start({ url, scheme: 'zarn' }))?.url ?? null,
};

// ---- At load ----

/** The shell has no second window: the legal pages open in the app's own, and end with a link back. */
function openLegalPageHere(event: MouseEvent): void {
  const link = (event.target as Element).closest<HTMLAnchorElement>('a[target="_blank"]');
  if (!link || link.origin !== location.origin || !/\/(terms|privacy)\.html$/.test(link.pathname)) return;
  event.preventDefault();
  event.stopPropagation();
  pageLocation.goTo(link.href);
}

if (isApp) document.addEventListener('click', openLegalPageHere, true);

if (notifications.available()) {
  void notifications.refresh();
  service('Notifications')?.on('action', press => {
    if (listeners.size) for (const listener of Array.from(listeners)) hand(listener, press);
    else held.push(press);
  });
}
