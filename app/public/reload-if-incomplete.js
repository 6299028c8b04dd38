// Reloads the page once if one of its files is missing. That happens when a new version is deployed, or takes over in the
// service worker, while the page is still loading. Without this script, the page would stay blank.
{
  const KEY = 'zarn-reloaded';
  /** @param {Event} event */
  const retry = ({ target }) => {
    if (target === window) return;
    removeEventListener('error', retry, true);
    removeEventListener('load', loaded);
    try {
      if (sessionStorage.getItem(KEY)) return;
      sessionStorage.setItem(KEY, '1');
    } catch {
      // Without this mark, the page could reload for ever.
      return;
    }
    location.reload();
  };
  const loaded = () => {
    removeEventListener('error', retry, true);
    try {
      sessionStorage.removeItem(KEY);
    } catch {
      // The storage is blocked, so there is no mark either.
    }
  };
  // Errors of elements don't bubble.
  addEventListener('error', retry, true);
  addEventListener('load', loaded);
}
