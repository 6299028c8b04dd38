/** Shows newly added records in their section, and highlights them. */
import { subscribe, touch } from '../core/store/database';
import '../core/ui/hooks';
import type { SectionId } from '../core/ui/section';
import './cards.css';

/**
 * Opens a section, outlines the cards of these records, and scrolls the first one to the middle of the screen. Pass
 * `drawn` if the records were changed in the current task, because an open section then re-renders anyway.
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

/**
 * Shows a record that was just added in the open section, if the search or the filter hides it. Otherwise the user would
 * enter it again. `showAll` clears both.
 */
export async function showIfHidden(section: SectionId, id: string, showAll: () => void): Promise<void> {
  await window.huvoRedrawn?.();
  if (document.querySelector(`#page [data-id="${CSS.escape(id)}"]`)) return;
  showAll();
  await showCards(section, [id]);
}
