/** Showing the person the records that were just added, where they now stand. */
import { subscribe, touch } from '../core/store/database';
import '../core/ui/hooks';
import type { SectionId } from '../core/ui/section';
import './cards.css';

/**
 * Turns to a section, outlines the cards of these records, and brings the first of them to the middle of the screen.
 * @param drawn the records changed in this same task: a section that is open already is being drawn again for them
 */
export async function showCards(
  section: SectionId,
  ids: string[],
  { drawn = false }: { drawn?: boolean } = {},
): Promise<void> {
  const open = window.huvoPage?.() === section;
  await window.huvoGo?.(section);
  if (!drawn || !open) touch();
  await window.huvoRedrawn?.();
  const wanted = new Set(ids);
  const cards = [...document.querySelectorAll<HTMLElement>('#page [data-id]')].filter(({ dataset }) =>
    wanted.has(dataset.id ?? ''),
  );
  for (const card of cards) card.classList.add('just-added');
  cards[0]?.scrollIntoView({ block: 'center' });
  // The outline lasts until the next change.
  const stop = subscribe(reason => {
    if (reason === 'status') return;
    stop();
    for (const card of cards) card.classList.remove('just-added');
  });
}
