interface Card {
  title: string;
  /** Whether the card is in the window, and lights what it points at rather than something on top of that. */
  placed: boolean;
}

/**
 * Turns the cards of the running walkthrough to the end, and returns them. It runs in the page, so it can use nothing from
 * outside.
 * @param targets the selectors of what each card points at, by its title
 */
export async function turnCards(
  targets: Record<string, readonly string[] | undefined> = {},
): Promise<Card[]> {
  const cards: Card[] = [];
  const pause = (): Promise<void> => new Promise(resolve => setTimeout(resolve, 10));

  const showsTarget = (selectors: readonly string[]): boolean => {
    const { left, top, width, height } = document.querySelector('.tour-light')!.getBoundingClientRect();
    // The card can cover the end of a tall target, and the top of one can be above the window.
    const y = Math.max(top, 0) + Math.min(height / 2, 24);
    // Hit tests skip inert elements, which is right for the walkthrough and for toasts, but not for the page.
    const above = document.querySelectorAll<HTMLElement>('.tour, .toast');
    const behind = document.querySelectorAll<HTMLElement>('[inert]');
    for (const element of above) element.inert = true;
    for (const element of behind) element.inert = false;
    const seen = document.elementFromPoint(left + width / 2, y);
    for (const element of above) element.inert = false;
    for (const element of behind) element.inert = true;
    return selectors.some(selector => seen?.closest(selector));
  };

  while (!document.querySelector('.tour')) await pause();
  for (let card; (card = document.querySelector('.tour-card')); await pause()) {
    const title = card.querySelector('h2')?.textContent;
    if (!title || card.ariaBusy) continue;
    const selectors = targets[title];
    let lit = !selectors;
    // Late content can still move the target.
    for (let tries = 0; selectors && !lit && tries < 50; tries++) {
      lit = showsTarget(selectors);
      if (!lit) await pause();
    }
    const { left, right } = card.getBoundingClientRect();
    cards.push({ title, placed: lit && left >= 0 && right <= innerWidth });
    card.querySelector<HTMLElement>('[type=submit]')?.click();
  }
  return cards;
}
