/**
 * The type of `zarnPhone`, the bridge that the iPhone shell puts on the page before any script runs. The shell is a
 * separate program, and this file is the whole contract with it. Only `native.ts` calls the bridge. Bytes are passed
 * as base64, and times as epoch ms.
 */

export interface PhoneShell {
  isNative(): boolean;
  /** "ios" on an iPhone or iPad. */
  platform(): string;
  services: Partial<PhoneServices>;
}

export interface PhoneFile {
  name: string;
  data: string;
  type?: string;
}

export type PhonePermission = 'granted' | 'denied' | 'prompt';

interface PhoneNotification {
  /** An integer. Reusing an id replaces the earlier notification. */
  id: number;
  title: string;
  body: string;
  /** When to fire, in epoch ms. Immediately if omitted. */
  at?: number;
  /** Also fires while the phone idles. */
  whileIdle?: boolean;
  /** The id of a registered action type, which defines the notification's buttons. */
  actionType?: string;
  extra: Record<string, unknown>;
  sound: 'default';
}

/** A tap on a notification: the id of one of its buttons, or "tap" for the notification itself. */
export interface NotificationTap {
  action: string;
  extra?: Record<string, unknown>;
}

export interface PhoneCalendar {
  id: string;
  title: string;
  allowsContentModifications?: boolean;
  source?: { type?: number; title?: string };
}

export interface PhoneEvent {
  id?: string;
  calendarId?: string;
  title?: string;
  description?: string;
  location?: string;
  isAllDay?: boolean;
  startDate?: number;
  endDate?: number;
  url?: string;
  lastModifiedDate?: number;
}

export interface PhoneServices {
  DocumentPicker: {
    save(file: PhoneFile): Promise<{ saved: boolean }>;
    /** A result without a name means that the user cancelled. */
    open(options: { types: string[] }): Promise<Partial<PhoneFile> | null>;
    print(): Promise<{ printed: boolean }>;
    /** Fires once for each file that another app shares. */
    on(event: 'file', listener: (file: Partial<PhoneFile>) => void): void;
  };
  WebAuth: {
    /**
     * Resolves when the service redirects to `scheme`. A result without `url` means that the user closed the window.
     */
    start(options: { url: string; scheme: string }): Promise<{ url?: string } | null>;
  };
  /** The shell's cache folder. */
  Files: {
    /** Creates missing folders, and returns the file's URI for the share sheet. */
    write(file: { path: string; data: string; type: string }): Promise<{ uri: string }>;
    remove(file: { path: string }): Promise<unknown>;
  };
  Share: {
    /** Rejects with a message that contains "cancel" if the user closed the sheet. */
    share(options: { title: string; text?: string; files: string[] }): Promise<unknown>;
  };
  Notifications: {
    permission(): Promise<PhonePermission>;
    request(): Promise<PhonePermission | null>;
    /** Registers a set of notification buttons. A button can bring the app to the foreground. */
    register(type: {
      id: string;
      actions: { id: string; title: string; opens?: boolean }[];
    }): Promise<unknown>;
    schedule(notifications: PhoneNotification[]): Promise<unknown>;
    cancel(ids: number[]): Promise<unknown>;
    on(event: 'action', listener: (press: NotificationTap) => void): void;
  };
  Haptics: { impact(strength: 'light' | 'medium' | 'heavy'): Promise<unknown> };
  Calendar: {
    permissions(): Promise<{ read: PhonePermission; write: PhonePermission }>;
    request(): Promise<PhonePermission | null>;
    calendars(): Promise<PhoneCalendar[]>;
    createCalendar(calendar: { title: string; color: string }): Promise<{ id: string }>;
    events(range: { from: number; to: number }): Promise<PhoneEvent[]>;
    create(event: PhoneEvent): Promise<{ id: string }>;
    update(event: PhoneEvent & { id: string }): Promise<unknown>;
    remove(event: { id: string }): Promise<unknown>;
    /** Opens the phone's new-event screen. Returns an id if the user saved the event. */
    prompt(event: PhoneEvent): Promise<{ id?: string } | null>;
  };
}
