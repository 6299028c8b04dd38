// Runs on the one-time sign-in page, in the user's web browser. It is placed inside the page, so it imports nothing.

/**
 * @typedef {{ kind: string, nonce: string, key: string, client: string, scope: string, hint: string,
 *   container: string, apiToken: string, environment: string, api: string, domains: string }} Values
 * @typedef {{ accounts: { oauth2: { initTokenClient: (options: object) => { requestAccessToken: () => void } } } }} Google
 */

/** @param {string} id */
const element = id => /** @type {HTMLButtonElement} */ (document.getElementById(id));
const [button, text] = [element('go'), element('text')];
/** @type {Values} */
const values = JSON.parse(element('values').textContent ?? '');

/** @param {string} sentence */
const say = sentence => void (text.textContent = sentence);

let answered = false;

/** @param {{ error?: unknown, ckSession?: string }} answer */
async function post(answer) {
  // If the button was clicked twice, the answer comes twice.
  if (answered) return;
  answered = true;
  try {
    const { ok } = await fetch(`${location.pathname}?n=${encodeURIComponent(values.nonce)}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'X-Zarn-Key': values.key },
      body: JSON.stringify(answer),
    });
    button.hidden = true;
    if (!ok)
      say(
        'This sign-in has expired, or a newer one took over. Go back to Zarn and tap Connect again. You can close this tab.',
      );
    else if (answer.error)
      say('Sign-in not finished. Go back to Zarn and tap Connect to try again. You can close this tab.');
    else say('Done. Go back to Zarn; you can close this tab.');
  } catch {
    button.hidden = true;
    say('Zarn has closed, or this sign-in has expired. Open Zarn and try again.');
  }
}

function signInToGoogle() {
  /** @type {Google} */
  const google = /** @type {any} */ (window).google;
  google.accounts.oauth2
    .initTokenClient({
      client_id: values.client,
      scope: values.scope,
      prompt: '',
      ...(values.hint && { login_hint: values.hint }),
      callback: post,
      error_callback: (/** @type {{ type?: string }} */ failure) =>
        post({ error: failure?.type || 'failed' }),
    })
    .requestAccessToken();
}

async function signInToIcloud() {
  // A browser blocks a window that doesn't open straight from the click.
  const popup = window.open('', 'zarn-icloud', 'width=640,height=700');
  if (!popup) return say('The Apple window was blocked. Allow pop-ups for this page and click again.');
  const address = await signInAddress();
  if (!address) {
    popup.close();
    return say('iCloud could not be reached. Check the connection and click again.');
  }

  const watch = setInterval(() => {
    if (!popup.closed) return;
    clearInterval(watch);
    // Apple's message may arrive just after its window closed.
    setTimeout(() => {
      if (finished.signal.aborted) return;
      finished.abort();
      say('The Apple window was closed before signing in. Click the button to try again.');
    }, 1500);
  }, 500);
  const finished = new AbortController();
  addEventListener(
    'message',
    ({ data, origin, source }) => {
      if (!fromApple(origin) || !source || (source !== popup && /** @type {Window} */ (source).top !== popup))
        return;
      if (!data || typeof data !== 'object') return;
      const session = data.ckWebAuthToken || data.ckSession;
      if (!session && !('errorMessage' in data)) return;
      finished.abort();
      clearInterval(watch);
      popup.close();
      void post(session ? { ckSession: String(session) } : { error: 'failed' });
    },
    { signal: finished.signal },
  );
  popup.location.href = address;
}

/** Asks CloudKit for the address of Apple's sign-in. Returns an empty string if it can't be had. */
async function signInAddress() {
  const environment = values.environment === 'development' ? 'development' : 'production';
  const caller = `${values.api}/database/1/${encodeURIComponent(values.container)}/${environment}/public/users/caller`;
  try {
    const response = await fetch(`${caller}?ckAPIToken=${encodeURIComponent(values.apiToken)}`, {
      credentials: 'omit',
    });
    return String((await response.json()).redirectURL ?? '');
  } catch {
    return '';
  }
}

/** @param {string} origin */
function fromApple(origin) {
  const { protocol, hostname } = new URL(origin);
  const known = values.domains.split(' ').some(domain => `.${hostname}`.endsWith(`.${domain}`));
  return protocol === 'https:' && known;
}

const start = values.kind === 'google' ? signInToGoogle : signInToIcloud;
button.addEventListener('click', start);
/** Google's library loads beside this script, and a content blocker may refuse it. */
function enable() {
  if (values.kind === 'icloud' || 'google' in window) button.disabled = false;
  else if (document.readyState === 'complete')
    say(
      'Google’s sign-in could not be loaded. Check the connection and your browser’s content blocker, then go back to Zarn and tap Connect again.',
    );
}
enable();
addEventListener('load', enable);
