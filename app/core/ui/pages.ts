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

/** Steps inside an overlay that the browser's Back takes back one by one before it closes the overlay. */
interface InnerLevels {
  count(): number;
  back(): unknown;
}
export const innerLevels = new WeakMap<Element, InnerLevels>();
/** Emit this when the number of an overlay's inner levels may have changed. */
export const innerLevelsChanged = signal();
