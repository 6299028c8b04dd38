/** A button in a page's row of secondary actions that opens a lazily loaded sheet. */
import { reason } from '../base/text';
import { button } from './components';
import { oneAtATime } from './load';
import { busy, toast } from './messages';

export interface SecondaryAction {
  label: string;
  /** The tooltip. */
  title?: string;
  className?: string;
  /** The button's `data-fk`, by which the focus finds it after a re-render. */
  focusKey?: string;
  /** Always shown if omitted. */
  shown?: () => boolean;
  /** Loads the sheet's module and opens the sheet. */
  open: () => Promise<unknown>;
  /** The start of the toast shown when `open` rejects, such as "Could not open the import". */
  failure: string;
}

/** Wraps a lazy opener: taps made while it loads are ignored, and a failure is toasted with its reason. */
export const lazyOpener = (failure: string, open: () => Promise<unknown>): (() => Promise<unknown>) =>
  oneAtATime(() => busy('Opening…', open()).catch((error: unknown) => toast(`${failure}: ${reason(error)}`)));

export const actionButtons = (actions: SecondaryAction[]): HTMLButtonElement[] =>
  actions
    .filter(({ shown }) => shown?.() ?? true)
    .map(({ label, title, className = '', focusKey, open, failure }) =>
      button(label, lazyOpener(failure, open), className, { title, 'data-fk': focusKey }),
    );
