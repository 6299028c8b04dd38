// Says so if the app doesn't open, and reloads it once by itself if the server still answers. A file can be missing because
// the connection is lost, because a network answers with its log-in page, or because a new version is deployed, or takes over
// in the service worker, while the page is still loading.
//
// Browsers that are too old for the app must be able to read this script, so it is written in ES5.
(function () {
  var RELOADED = 'zarn-reloaded';
  /** How long the next file may take to arrive, in ms. On a poor connection, a request can go unanswered for minutes. */
  var PATIENCE = 30000;
  /** Stands in for the stylesheets. */
  var STYLE =
    '<style>:root { color-scheme: light dark }' +
    ' body { max-width: 30rem; margin: 3rem auto; padding: 0 1rem; font: 1.0625rem/1.5 system-ui, sans-serif; text-align: center }' +
    ' button { display: block; min-height: 2.75rem; margin: 1rem auto; padding: 0 1rem; font: inherit }</style>';
  var hasFailed = false;

  function hasStarted() {
    return !!window.__zarnErrors;
  }

  /** Checks for the newest browser features that the app needs. The README lists the oldest versions that have them. */
  function isTooOld() {
    return !('DecompressionStream' in window && 'toSorted' in Array.prototype);
  }

  /**
   * Whether a stylesheet is still on its way, or has failed. Chromium reports another kind of file as loaded, without rules.
   * @param {Element} link
   */
  function isWithoutRules(link) {
    var sheet = /** @type {HTMLLinkElement} */ (link).sheet;
    try {
      return !sheet || !sheet.cssRules.length;
    } catch (failure) {
      // WebKit throws if the stylesheet has failed.
      return true;
    }
  }

  /** @type {NodeListOf<Element> | undefined} */
  var ownStyles;
  /** Returns the page's own stylesheets, without those that the app adds for its sections. */
  function getStyles() {
    return ownStyles || document.querySelectorAll('link[rel=stylesheet]');
  }
  // This event first comes when the page has been parsed, before the app runs.
  document.addEventListener('readystatechange', function () {
    ownStyles = getStyles();
  });

  function lacksStyles() {
    return Array.prototype.some.call(getStyles(), isWithoutRules);
  }

  /** Says why the app hasn't opened yet. It still opens if its files arrive after all, unless the page had to be stopped. */
  function explain() {
    var line = document.querySelector('.starting');
    if (!line || lacksStyles()) {
      // The page has broken off, or would stay blank until all stylesheets have arrived. The app must not open in it.
      hasFailed = true;
      stop();
      document.body = document.createElement('body');
      document.body.innerHTML = STYLE;
      line = document.body.appendChild(document.createElement('p'));
    }
    line.setAttribute('role', 'alert');
    if (isTooOld()) {
      line.textContent =
        'This browser is too old for Zarn. Update it, or open Zarn on another device. It needs Safari or iOS 16.4, Chrome or Edge 111, Firefox 121, or a later version.';
      return;
    }
    line.textContent =
      (hasFailed ? 'Zarn could not be loaded.' : 'Zarn is taking long to load.') +
      ' Check the connection and try again. ';
    var again = document.createElement('button');
    again.type = 'button';
    again.className = 'btn';
    again.textContent = 'Try again';
    again.onclick = function () {
      location.reload();
    };
    line.appendChild(again);
  }

  /** Without a connection, a reload would replace the explanation with the browser's own error page. */
  function reloadIfAnswered() {
    try {
      if (sessionStorage.getItem(RELOADED)) return;
      sessionStorage.setItem(RELOADED, '1');
    } catch (failure) {
      // Without this mark, the page could reload for ever.
      return;
    }
    var request = new XMLHttpRequest();
    request.onload = function () {
      if (request.status === 200) location.reload();
    };
    request.open('GET', location.pathname);
    request.send();
  }

  function fail() {
    if (hasFailed) return;
    hasFailed = true;
    explain();
    if (!isTooOld()) reloadIfAnswered();
  }

  /** @type {ReturnType<typeof setTimeout> | undefined} */
  var timer;
  function waitForNextFile() {
    clearTimeout(timer);
    timer = setTimeout(function () {
      // WebKit starts the app before its stylesheets have arrived, and shows nothing of it.
      if (!hasFailed && (!hasStarted() || lacksStyles())) explain();
    }, PATIENCE);
  }
  waitForNextFile();

  /** @param {Event} event */
  function checkFile(event) {
    var file = /** @type {Element} */ (event.target);
    if (event.type === 'load') waitForNextFile();
    var isStylesheet = Array.prototype.indexOf.call(getStyles(), file) >= 0;
    // The running app looks after what it loads itself.
    if (!isStylesheet && (file.tagName !== 'SCRIPT' || hasStarted())) return;
    if (event.type === 'load' && !(isStylesheet && isWithoutRules(file))) return;
    fail();
  }

  // Events of elements don't bubble.
  document.addEventListener('load', checkFile, true);
  document.addEventListener('error', checkFile, true);
  addEventListener('load', function () {
    document.removeEventListener('load', checkFile, true);
    document.removeEventListener('error', checkFile, true);
    if (!hasStarted()) return fail();
    try {
      sessionStorage.removeItem(RELOADED);
    } catch (failure) {
      // The storage is blocked, so there is no mark either.
    }
  });
  addEventListener('unhandledrejection', function () {
    // An old browser may parse the app's scripts, and then lack a function that they call.
    if (isTooOld() && document.querySelector('.starting')) fail();
  });
})();
