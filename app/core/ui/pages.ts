/** What the shell needs to know about a section's pages, so that Back can return to them. */
import { signal } from '../base/signal';

/** One page of a section, as it is now. */
export interface PageState {
  /** Identifies the page within its section. */
  key: string;
  /** Whether the record that the page shows still exists. */
  exists: () => boolean;
  /** Shows the page again. If another section is open, this one will start with it. */
  open: () => void;
}

/** Emit this before a page of a section is replaced by another one. */
export const leavingPage = signal();

/** How an overlay answers the browser's Back. An overlay without an entry gets a press of Escape. */
export const backHandlers = new WeakMap<Element, () => unknown>();
