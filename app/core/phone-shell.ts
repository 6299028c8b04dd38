/**
 * What the iPhone's shell puts on the page, as `zarnPhone`, before any script runs. The shell is a program of its own,
 * built and run on Apple's machines only. This is the whole contract between the two: the shell maps each service to what
 * the phone offers, and `native.ts` alone speaks to it. Bytes travel as base64, moments as milliseconds.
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

export interface PhoneNotification {
  /** A whole number. The same one replaces an earlier notification. */
  id: number;
  title: string;
  body: string;
  /** At once without it. */
  at?: number;
  /** Also fires while the phone idles. */
  whileIdle?: boolean;
  /** The id of a registered action type, whose buttons it carries. */
  actionType?: string;
  extra: Record<string, unknown>;
  sound: 'default';
}

/** A press on a notification: the id of one of its buttons, or "tap" for the notification itself. */
export interface PhoneAction {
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
    /** Without a name, the person chose nothing. */
    open(options: { types: string[] }): Promise<Partial<PhoneFile> | null>;
    print(): Promise<{ printed: boolean }>;
    /** Files that other apps hand over, one at a time. */
    on(event: 'file', listener: (file: Partial<PhoneFile>) => void): void;
  };
  WebAuth: {
    /** Ends when a service sends the window to the scheme. Without an address, the person closed it. */
    start(options: { url: string; scheme: string }): Promise<{ url?: string } | null>;
  };
  /** The shell's cache folder. */
  Files: {
    /** Makes the folders in the path. Gives the file's address for the share sheet. */
    write(file: { path: string; data: string; type: string }): Promise<{ uri: string }>;
    remove(file: { path: string }): Promise<unknown>;
  };
  Share: {
    /** Fails with a message that contains "cancel" when the person closed the sheet. */
    share(options: { title: string; text?: string; files: string[] }): Promise<unknown>;
  };
  Notifications: {
    permission(): Promise<PhonePermission>;
    request(): Promise<PhonePermission | null>;
    /** A button that opens brings the app to the front. */
    register(type: {
      id: string;
      actions: { id: string; title: string; opens?: boolean }[];
    }): Promise<unknown>;
    schedule(notifications: PhoneNotification[]): Promise<unknown>;
    cancel(ids: number[]): Promise<unknown>;
    on(event: 'action', listener: (press: PhoneAction) => void): void;
  };
  Haptics: { impact(strength: 'light' | 'medium' | 'heavy'): Promise<unknown> };
  AppState: { on(event: 'change', listener: (state: { active: boolean }) => void): void };
  Calendar: {
    permissions(): Promise<{ read: PhonePermission; write: PhonePermission }>;
    request(): Promise<PhonePermission | null>;
    calendars(): Promise<PhoneCalendar[]>;
    createCalendar(calendar: { title: string; color: string }): Promise<{ id: string }>;
    events(range: { from: number; to: number }): Promise<PhoneEvent[]>;
    create(event: PhoneEvent): Promise<{ id: string }>;
    update(event: PhoneEvent & { id: string }): Promise<unknown>;
    remove(event: { id: string }): Promise<unknown>;
    /** The phone's own screen for a new event. It gives an id when the person saved it. */
    prompt(event: PhoneEvent): Promise<{ id?: string } | null>;
  };
}
