/** The cards of a walkthrough. `run.ts` shows them one after another, each beside the thing it explains. */
import type { Child } from '../../core/base/element';
import type { SectionId } from '../../core/ui/section';

/** What the form on a card can do with its walkthrough. */
export interface StepContext {
  /** Shows the same card again, with its form built anew. */
  refresh(): void;
  /** Moves on, as the Next button does. */
  next(): void;
  /** Ends the walkthrough. */
  stop(): void;
  /** The card's place in the list of steps, from 0. */
  index: number;
}

export interface TourStep {
  title: string;
  text: string;
  /**
   * CSS selectors in order of preference. The card points at the first whose element is visible; if none is, the card is
   * skipped. Without this list, the card stands in the middle and points at nothing.
   */
  target?: readonly string[];
  /** The section to open first. */
  go?: SectionId;
  /** Shows the side menu behind the card, to look at only. */
  menu?: true;
  /** Shows the search behind the card, to look at only. */
  search?: true;
  /** Prepares the page. The card is shown even if this fails. */
  before?: () => unknown;
  /** Builds a small form for the card. */
  body?: (context: StepContext) => Child;
  /** Runs when the user moves on, and keeps the card if it returns false. */
  onNext?: () => unknown;
}
