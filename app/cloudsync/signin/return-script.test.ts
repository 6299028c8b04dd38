import { readFileSync } from 'node:fs';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';

const script = readFileSync(new URL('../../inline/signin-return.js', import.meta.url), 'utf8');

/** Runs the script in a page with that query, and lists what it did. */
function run(search: string, { inApp = false, hook = false } = {}): string[] {
  const done: string[] = [];
  const window = {
    stop: () => done.push('stop'),
    zarnPhone: inApp ? { isNative: () => true } : undefined,
    __zarnSignin: hook ? (url: string) => done.push(`hook ${url}`) : undefined,
  };
  runInNewContext(script, {
    window,
    location: { search, replace: (url: string) => done.push(`replace ${url}`) },
  });
  return done;
}

test.each([
  '?state=zarn-abc~app&code=1',
  '?code=1&state=zarnms-abc%7Eapp',
  '?error=access_denied&state=zarn-abc%7eapp',
  '?app=icloud&ckSession=a+b',
  '?app=icloud?ckWebAuthToken=a',
])('%s is handed to the app unchanged', query => {
  expect(run(query)).toEqual(['stop', `replace zarn://signin${query}`]);
  expect(run(query, { hook: true })).toEqual(['stop', `hook zarn://signin${query}`]);
  expect(run(query, { inApp: true })).toEqual([]);
});

test.each([
  '',
  '?code=1&state=zarn-abc',
  '?state=zarn-abc&next=~app',
  '?state=zarn-abc~apple',
  '?state=other-abc~app',
  '?mystate=zarn-abc~app',
  '?ckSession=a',
  '?app=icloud',
  '?app=iCloud&ckSession=a',
])('"%s" loads the app as usual', query => expect(run(query)).toEqual([]));
