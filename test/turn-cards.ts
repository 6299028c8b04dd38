/**
 * Turns the cards of the running walkthrough to the end, and returns their titles. It runs in the page, so it can use
 * nothing from outside.
 */
export async function turnCards(): Promise<string[]> {
  const titles: string[] = [];
  const pause = (): Promise<void> => new Promise(resolve => setTimeout(resolve, 10));
  while (!document.querySelector('.tour')) await pause();
  for (let card; (card = document.querySelector('.tour-card')); await pause()) {
    const title = card.querySelector('h2')?.textContent;
    if (!title || card.ariaBusy) continue;
    titles.push(title);
    card.querySelector<HTMLElement>('[type=submit]')?.click();
  }
  return titles;
}
