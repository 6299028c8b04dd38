import type { PageState } from './pages';

export type SectionId =
  'bookings' | 'crew' | 'gear' | 'venues' | 'insurance' | 'me' | 'field' | 'tcnotes' | 'settings';

/** One of the app's sections, as the shell hosts it. */
export interface Section {
  id: SectionId;
  label: string;
  icon: string;
  /** The section manages its own state, and isn't re-rendered when the data changes. */
  static?: boolean;
  /** The section replaces its own content, so the host doesn't empty the card before a re-render. */
  replaces?: boolean;
  /** Returns the open page. Only for a section that has several. */
  page?: () => PageState;
  /** Renders the stored data into the card. May return a cleanup function. */
  render: (card: HTMLElement) => void | (() => void);
}
