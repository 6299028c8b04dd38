// Reloads the page once if one of its files is missing, and says so if that doesn't help. A file can be missing because
// a new version is deployed, or takes over in the service worker, while the page is still loading.
//
// Browsers that are too old for the app must be able to read this script, so it is written in ES5.
(function () {
  var RELOADED = 'zarn-reloaded';
  /** How long the app may take to arrive, in ms. On a poor connection, a request can go unanswered for minutes. */
  var PATIENCE = 30000;
  var reloading = false;

  function hasStarted() {
    return !!window.__zarnErrors;
  }

  /** Checks for the newest browser features that the app needs. The README lists the oldest versions that have them. */
  function isTooOld() {
    return !('DecompressionStream' in window && 'toSorted' in Array.prototype);
  }

  function explain() {
    var line = document.querySelector('.starting');
    if (!line) return;
    line.setAttribute('role', 'alert');
    if (isTooOld()) {
      line.textContent =
        'This browser is too old for Zarn. Update it, or open Zarn on another device. It needs Safari or iOS 16.4, Chrome or Edge 111, Firefox 121, or a later version.';
      return;
    }
    line.textContent = 'Zarn could not be loaded. Check the connection and try again. ';
    var again = document.createElement('button');
    again.type = 'button';
    again.className = 'btn';
    again.textContent = 'Try again';
    again.onclick = function () {
      location.reload();
    };
    line.appendChild(again);
  }

  /** @param {Event} event */
  function onError(event) {
    // The target is the window if a running script has thrown an error. Only files that fail to load are handled here.
    if (event.target === window || reloading) return;
    try {
      if (sessionStorage.getItem(RELOADED)) return;
      sessionStorage.setItem(RELOADED, '1');
    } catch (failure) {
      // Without this mark, the page could reload for ever.
      return;
    }
    reloading = true;
    location.reload();
  }

  // Errors of elements don't bubble.
  addEventListener('error', onError, true);
  addEventListener('load', function () {
    removeEventListener('error', onError, true);
    if (reloading) return;
    if (!hasStarted()) return explain();
    try {
      sessionStorage.removeItem(RELOADED);
    } catch (failure) {
      // The storage is blocked, so there is no mark either.
    }
  });
  addEventListener('unhandledrejection', function () {
    // An old browser may parse the app's scripts, and then lack a function that they call.
    if (isTooOld()) explain();
  });
  setTimeout(function () {
    if (!hasStarted()) explain();
  }, PATIENCE);
})();
