/**
 * What the iPhone's shell lends the app. Everything asks here, and takes the web's way when the answer is no: outside the
 * shell each question answers at once with false, nothing, an empty list or "denied".
 */
import { fromB64, toB64 } from './base/base64';
import { reason } from './base/text';
import type {
  PhoneAction,
  PhoneCalendar,
  PhoneEvent,
  PhoneFile,
  PhonePermission,
  PhoneServices,
  PhoneShell,
} from './phone-shell';
import { page } from './store/device';

const shell = (globalThis as { zarnPhone?: PhoneShell }).zarnPhone;

/** Whether the app runs inside the phone's shell. */
export const isApp = shell?.isNative() === true && shell.platform() === 'ios';

const service = <Name extends keyof PhoneServices>(name: Name): PhoneServices[Name] | undefined =>
  isApp ? shell?.services[name] : undefined;

export const has = (name: keyof PhoneServices): boolean => !!service(name);

/** Awaits what nobody has to know the failure of. */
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
  /** Saves a file where the person chooses. Gives false when they chose nothing. */
  async save(name: string, data: FileData, type = UNKNOWN): Promise<boolean> {
    const picker = service('DocumentPicker');
    return !!picker && (await picker.save({ name, data: await encoded(data), type })).saved;
  },

  /** @param types extensions without the dot */
  async open(types: string[] = []): Promise<File | null> {
    return received((await service('DocumentPicker')?.open({ types })) ?? {});
  },

  canShareFiles: (): boolean => has('Files') && has('Share'),

  /** Hands one file to the phone's share sheet. Gives false when the person closed it. */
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

  /** The phone's print sheet, which also saves a PDF. */
  async print(): Promise<boolean> {
    return (await service('DocumentPicker')?.print())?.printed ?? false;
  },

  /** Hears of each file that another app hands over, for as long as the page lives. */
  onShared(listener: (file: File) => void): void {
    service('DocumentPicker')?.on('file', event => {
      const file = received(event);
      if (file) listener(file);
    });
  },
};

// ---- Notifications ----

export interface Notice {
  /** A whole number: the same one replaces an earlier notice. */
  id: number;
  title: string;
  body: string;
  /** Now without it. */
  at?: number;
  /** With the two buttons of a break. */
  actions?: boolean;
  /** Handed back with a press. */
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
/** Pressed while nobody listened: a button can open the app, and the lock may still be up. */
const held: PhoneAction[] = [];

function hand(listener: ActionListener, { action, extra = {} }: PhoneAction): void {
  try {
    listener(action, extra);
  } catch (failure) {
    // The next one must hear of the press all the same.
    reportError(failure);
  }
}

export const notifications = {
  available: (): boolean => has('Notifications'),

  /** As last seen, without asking the phone. */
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
    // A notice without its buttons is better than none.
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

  /** Hears of every press on a notice, first of those made while nobody listened. Gives the way to stop. */
  onAction(listener: ActionListener): () => void {
    listeners.add(listener);
    for (const press of held.splice(0)) hand(listener, press);
    return () => void listeners.delete(listener);
  },
};

// ---- Vibration, the calendar, sign-ins ----

/** Gives whether the phone's shell took it. When not, the web's way is left. */
export function haptic(ms = 12): boolean {
  const haptics = service('Haptics');
  void quietly(haptics?.impact(ms >= 60 ? 'heavy' : ms >= 25 ? 'medium' : 'light'));
  return !!haptics;
}

const CALENDAR_COLOUR = '#e0a43a';

/** For what must not be asked without the phone's calendar: callers ask `available` first. */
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

  /** The phone's own screen for a new event, filled in. Gives whether the person saved it. */
  prompt: async (event: PhoneEvent): Promise<boolean> => !!(await service('Calendar')?.prompt(event))?.id,
};

export const auth = {
  available: (): boolean => has('WebAuth'),

  /** Opens the phone's sign-in window. Gives the address it ended on, or nothing when it was closed before. */
  start: async (url: string): Promise<string | null> =>
    (await service('WebAuth')?.start({ url, scheme: 'zarn' }))?.url ?? null,
};

/** Runs whenever the app comes back to the front, for as long as the page lives. */
export const onResume = (listener: () => void): void =>
  service('AppState')?.on('change', ({ active }) => {
    if (active) listener();
  });

// ---- At load ----

/** The shell has no second window: the legal pages open in the app's own, and end with a link back. */
function openLegalPageHere(event: MouseEvent): void {
  const link = (event.target as Element).closest<HTMLAnchorElement>('a[target="_blank"]');
  if (!link || link.origin !== location.origin || !/\/(terms|privacy)\.html$/.test(link.pathname)) return;
  event.preventDefault();
  event.stopPropagation();
  page.goTo(link.href);
}

if (isApp) document.addEventListener('click', openLegalPageHere, true);

if (notifications.available()) {
  void notifications.refresh();
  service('Notifications')?.on('action', press => {
    if (listeners.size) for (const listener of Array.from(listeners)) hand(listener, press);
    else held.push(press);
  });
}
