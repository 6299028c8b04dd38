/** Lists so long that a card is laid out only when it comes near the window. */

/** Above so many cards. */
export const MANY = 200;

/** What the cards took when they were last on the page, by their records' ids. */
const heights = new Map<string, number>();

export function layOutLate(card: HTMLElement): void {
  card.classList.add('late');
  const height = heights.get(card.dataset.id ?? '');
  if (height) card.style.setProperty('--height', `${height}px`);
}

/** Before a list is drawn again: with every card as high as it was, the person stays where they had scrolled to. */
export function keepHeights(page: HTMLElement): void {
  for (const card of page.querySelectorAll<HTMLElement>('.late'))
    heights.set(card.dataset.id ?? '', card.getBoundingClientRect().height);
}
