// In the phone shell, a sign-in runs in the phone's own sign-in window, and the service redirects that window to this
// page. This script must run first: it hands the response to the app and stops the app from starting a second time.
// It does nothing on the web, where responses never carry the app's mark (see cloudsync/signin/oauth.ts).
{
  /** @type {Window & { zarnPhone?: { isNative(): boolean }, __zarnSignin?: (url: string) => void }} */
  const host = window;
  const query = location.search;
  const markedState = /[?&]state=zarn[a-z]*-[^&]*(~|%7E)app(&|$)/i.test(query);
  // Apple may append its own query with a second "?".
  const markedIcloud = /(^\?|&)app=icloud([&?]|$)/.test(query) && /[?&]ck(WebAuthToken|Session)=/.test(query);

  if ((markedState || markedIcloud) && !host.zarnPhone?.isNative()) {
    host.stop();
    const url = `zarn://signin${query}`;
    if (host.__zarnSignin) host.__zarnSignin(url);
    else location.replace(url);
  }
}
