export type SectionId = 'bookings' | 'crew' | 'gear' | 'venues' | 'insurance' | 'me' | 'field' | 'settings';

/** One of the app's sections, as the shell hosts it. */
export interface Section {
  id: SectionId;
  label: string;
  icon: string;
  /** Keeps a live state of its own: never drawn again because data changed. */
  static?: boolean;
  /**
   * Puts its new content in the place of the old itself, and can leave what has not changed where it is. Any other section
   * gets its card empty.
   */
  replaces?: boolean;
  /** Draws into the card it is given, from what is stored. Gives back the way to end what it started, if anything. */
  render: (card: HTMLElement) => void | (() => void);
}
