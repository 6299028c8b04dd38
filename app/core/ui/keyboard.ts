/**
 * Keeps a form's buttons above the on-screen keyboard. Other phones make the page smaller for it, as `index.html` asks, but
 * an iPhone draws it over the page, and shrinks only the visual viewport.
 */
export function watchKeyboard(): void {
  const view = window.visualViewport;
  if (!view) return;
  const measure = (): void => {
    // Zooming in also shrinks the visual viewport.
    const covered = view.scale > 1.01 ? 0 : innerHeight - view.offsetTop - view.height;
    document.documentElement.style.setProperty('--keyboard', `${Math.max(0, Math.round(covered))}px`);
  };
  view.addEventListener('resize', measure);
  view.addEventListener('scroll', measure);
}
