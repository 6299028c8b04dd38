/**
 * What the app knows about one storage service besides its adapter. Each service's folder exports one of these, and
 * `providers.ts` lists them. The panel, start-up and sign-in returns work from that list.
 */
import type { StorageAdapter } from './adapter';

export interface StorageProvider {
  /** Stored in `huvo-provider` while the service is linked, so it can never change. */
  id: string;
  name: string;
  icon: string;
  /** The panel offers it inside "More ways to keep a copy". */
  folded?: true;
  /** Creates an adapter over the stored sign-in or settings. Sends no request and opens no window. */
  createAdapter: () => StorageAdapter;
  /** For a service with a sign-in page of its own. */
  signIn?: SignIn;
  /** For a service that is connected by typing an address and a password. */
  settings?: SettingsForms;
}

export interface SignIn {
  /** The text on the service's card, which tells the user what to expect. */
  line: string;
  /** Whether this build, or the developer's own keys, have an app registered with the service. */
  isAvailable: () => boolean;
  /** Called straight from a tap, because it opens a window or leaves the page. */
  connect: () => Promise<unknown>;
  /** Renews an ended sign-in. Without it, the adapter's `ready(true)` does. */
  again?: () => Promise<unknown>;
  /** Completes a sign-in that left the page. Returns true if one has come back and the service is to be linked. */
  finish?: () => Promise<boolean>;
  /** Whether the service reports the signed-in account, so that the panel can show it. */
  namesAccount?: true;
  /** The held sign-in was made with a developer's own app, which keeps its copy in a folder of its own. */
  usesOwnApp?: () => boolean;
  /** Where a developer enters the id of their own app. */
  ownApp?: { label: string; id: () => string; setId: (id: string) => void };
}

interface SettingsForms {
  /** @param redraw re-renders the panel, after a choice that changes the form */
  connect: (redraw: () => void) => HTMLElement;
  /** Offered when the server has refused the stored password. */
  newPassword: () => HTMLElement;
}
