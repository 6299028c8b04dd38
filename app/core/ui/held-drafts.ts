/** Tells the page which typed text would be lost by a reload although its input isn't on screen. */

const held = new Set<string>();

/** @param owner identifies the text */
export function holdDraft(owner: string, isHeld: boolean): void {
  if (isHeld) held.add(owner);
  else held.delete(owner);
  // `offline/reload.ts` reads this attribute before it reloads the page.
  document.body.toggleAttribute('data-draft-held', held.size > 0);
}
