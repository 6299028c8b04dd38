/** Encrypted backups are opened and made here with Node's own `crypto`, which shares no code with the app. */
import { createCipheriv, createDecipheriv, pbkdf2Sync, randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { BrowserContext, Page } from 'playwright';
import { expect, test } from 'vitest';
import { device, goTo, openApp, PHONE, stored } from './app';
import { toasted } from './toasts';

/**
 * The accented letters matter: é can be stored as one code point or as e plus a combining accent,
 * which are different bytes and so different keys. `keyOf` folds both spellings into one with NFKC
 * before it derives anything.
 */
const PASSPHRASE = 'crème brûlée at 6';
const base64 = (text: unknown): Buffer => Buffer.from(text as string, 'base64');

/**
 * Just `kdf` has a type, because the key derivation needs both of its values. The other fields,
 * such as `iv` and `ct`, come out as `unknown` and pass through `base64`, which casts them without
 * a check.
 */
interface Envelope {
  [key: string]: unknown;
  kdf: { salt: string; iter: number };
}

/**
 * Takes the salt and the iteration count from the envelope itself, so files made with different
 * counts open with the same code. The 32 bytes are the key length that AES-256 requires.
 */
const keyOf = ({ kdf }: Envelope): Buffer =>
  pbkdf2Sync(PASSPHRASE.normalize('NFKC'), base64(kdf.salt), kdf.iter, 32, 'sha256');

/**
 * The reverse of `seal`. A wrong key or a changed byte makes `final` throw, so a bad file fails
 * the test instead of giving back garbled data.
 */
function open(file: string): unknown {
  const envelope = JSON.parse(file) as Envelope;
  const sealed = base64(envelope.ct);
  const cipher = createDecipheriv('aes-256-gcm', keyOf(envelope), base64(envelope.iv));
  // `ct` holds the ciphertext followed by the 16-byte GCM tag. The tag must be set before `final`,
  // which checks it, and must be cut off what goes to `update`.
  cipher.setAuthTag(sealed.subarray(-16));
  return JSON.parse(cipher.update(sealed.subarray(0, -16), undefined, 'utf8') + cipher.final('utf8'));
}

/**
 * Makes an encrypted file around any object, even one that is no valid backup, so that a test can
 * reach the checks that come after decryption. Salt and IV are new on each call. The count of 1000
 * keeps the derivation short, and a test below finds it in the text to replace it.
 */
function seal(copy: object): string {
  const iv = randomBytes(12);
  const envelope = {
    zarn: 'encrypted-backup',
    v: 1,
    kdf: { salt: randomBytes(16).toString('base64'), iter: 1000 },
    iv: iv.toString('base64'),
  };
  const cipher = createCipheriv('aes-256-gcm', keyOf(envelope), iv);
  // The order counts: array items are evaluated from left to right, and the tag exists only once
  // `final` has run. Putting it last also gives the layout that `open` cuts apart.
  const sealed = [cipher.update(JSON.stringify(copy), 'utf8'), cipher.final(), cipher.getAuthTag()];
  return JSON.stringify({ ...envelope, ct: Buffer.concat(sealed).toString('base64') });
}

/**
 * Leaves the storage sheet open, where `choose` then finds its import button.
 */
async function openBackups(context: BrowserContext): Promise<Page> {
  const page = await openApp(context);
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Storage, sync & backups' }).click();
  return page;
}

/**
 * Starts to wait for the file chooser before the click, because the event would be missed if it
 * fired first. The file is built in memory from `text`, so broken contents need no fixture on
 * disk.
 */
async function choose(page: Page, text: string): Promise<void> {
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Import backup…' }).click(),
  ]);
  await chooser.setFiles({ name: 'backup.json', mimeType: 'application/json', buffer: Buffer.from(text) });
}

/**
 * Serves both the making and the opening of a backup: it fills each text box of the sheet with the
 * same words, however many there are. The last box filled keeps the focus, so Enter submits from
 * there.
 */
async function typePassphrase(page: Page, passphrase: string): Promise<void> {
  const sheet = page.getByRole('dialog', { name: 'Passphrase for this backup' });
  // The sheet opens only after the file is read, and listing its inputs doesn't wait for it.
  await sheet.waitFor();
  for (const box of await sheet.getByRole('textbox').all()) await box.fill(passphrase);
  await page.keyboard.press('Enter');
}

/** Answers the next dialog, and resolves to its message. */
const answer = (page: Page, yes: boolean): Promise<string> =>
  new Promise(resolve =>
    page.once('dialog', async question => {
      // Call `answer` before the step that raises the question: without a listener, Playwright
      // dismisses a dialog by itself. A dialog also blocks its page until it is answered, so the
      // message is taken first and the reply follows at once.
      resolve(question.message());
      await (yes ? question.accept() : question.dismiss());
    }),
  );

/**
 * In UTF-8, ë takes two bytes, the curly apostrophe three and the ring four. A title that comes
 * back equal therefore shows that encryption, download and import all kept the encoding.
 */
const WEDDING = { id: 'w', title: 'Zoë’s wedding 💍', date: '2027-05-01' };
const CAMERA = { id: 'cam', name: 'Camera' };

test('work is backed up encrypted on one device and restored on another', async () => {
  const old = await openBackups(await device({ data: { bookings: [WEDDING], gear: [CAMERA] } }));
  await old.getByText('No copy of your data exists anywhere but this device.').waitFor();
  await old.getByRole('button', { name: 'Encrypted backup…' }).click();
  // The download listener is set up first, since Enter in the passphrase sheet is what starts the
  // download.
  const [download] = await Promise.all([old.waitForEvent('download'), typePassphrase(old, PASSPHRASE)]);
  await old.getByText('Last off-device copy: today (backup file).').waitFor();
  expect(download.suggestedFilename()).toMatch(/^zarn-backup-\d{4}-\d\d-\d\d\.encrypted\.json$/);
  const file = await readFile(await download.path(), 'utf8');
  // The seeded title contains this word in lower case, so a file written as plain JSON would fail
  // here. The next line then proves that the data is in the file after all, by opening it with the
  // passphrase.
  expect(file).not.toContain('wedding');
  expect(open(file)).toMatchObject({ bookings: [WEDDING], gear: [CAMERA], profile: { currency: '$' } });

  // Gives the numbers in the question below. Booking `w` is also in the file, so it is replaced
  // and not counted as deleted; `x` and the person `p` are missing there, which makes 1 booking
  // and 1 person.
  const here = {
    bookings: [
      { ...WEDDING, title: 'Old title' },
      { ...WEDDING, id: 'x' },
    ],
    crew: [{ id: 'p' }],
  };
  const next = await openBackups(await device({ data: here, viewport: PHONE }));
  await choose(next, file);
  // An encrypted file has to be opened before its contents can be counted, so the question follows
  // the passphrase and the listener goes in between.
  const asked = answer(next, true);
  await typePassphrase(next, PASSPHRASE);
  expect(await asked).toBe(
    'Replace your current data with this file? It holds 1 booking, 0 people, 1 item. What is here and not in the file will be deleted: 1 booking and 1 person.',
  );
  await toasted(next, 'Imported');
  // Arrays must match in length here, so this also shows that `x` is gone and the crew is empty:
  // an import replaces the lists and doesn't merge them.
  expect(await stored(next)).toMatchObject({
    bookings: [{ title: WEDDING.title }],
    gear: [CAMERA],
    crew: [],
  });
  await next.getByText('Last off-device copy: today (backup file).').waitFor();
});

// One page goes through all the bad files and then a declined import. The stored data is compared
// once, at the end, so a trace left by any of these steps fails the test.
test('a file that can’t be restored says why, and changes nothing', async () => {
  const page = await openBackups(await device({ data: { bookings: [WEDDING] } }));
  const before = await stored(page);
  // The indentation fixes what the cut of 20 characters removes: the closing brackets with their
  // line breaks and indents take 12, and `"Camera"` takes 8. The text then stops right after
  // `"name": ` and is no longer valid JSON.
  const backup = JSON.stringify({ bookings: [], gear: [CAMERA] }, null, 2);
  const none = 'Import failed: this is not a Zarn backup file, or the file is incomplete.';
  // An empty passphrase marks a file for which no passphrase sheet is expected. The last three are
  // sealed: one gets the wrong passphrase, one has its iteration count changed after sealing and
  // so fails despite the right passphrase, and one decrypts well but holds no backup.
  for (const [file, passphrase, words] of [
    [backup.slice(0, -20), '', none],
    ['', '', none],
    ['null', '', none],
    ['{"name":"another-program","version":"1.0.0"}', '', none],
    [seal({ bookings: [] }), 'something else', 'Import failed: wrong passphrase.'],
    [seal({ bookings: [] }).replace('1000', '4000000000'), PASSPHRASE, 'Import failed: wrong passphrase.'],
    [seal({ notes: [] }), PASSPHRASE, none],
  ] as const) {
    await choose(page, file);
    if (passphrase) await typePassphrase(page, passphrase);
    await toasted(page, words);
  }

  await choose(page, seal({ gear: [CAMERA] }));
  const asked = answer(page, false);
  await typePassphrase(page, PASSPHRASE);
  // A list that is absent from the file is kept, unlike the empty crew list in the test above,
  // which deleted the people on the device.
  expect(await asked).toBe(
    'Replace your current data with this file? It holds 1 item. It does not carry bookings: those stay as they are.',
  );
  expect(await stored(page)).toEqual(before);
});

/** Fills localStorage to the last character, as another page of the same origin could. */
const fillStorage = (page: Page): Promise<void> =>
  page.evaluate(() => {
    // `setItem` throws when the quota is exceeded and leaves the old value in place, so `false`
    // means that nothing has changed and a smaller length can be tried next.
    const fits = (key: string, length: number): boolean => {
      try {
        localStorage.setItem(key, 'x'.repeat(length));
        return true;
      } catch {
        return false;
      }
    };
    // The key is stored with an empty value first. Its name then already counts against the quota,
    // and later attempts compete just for the length of the value.
    let length = 0;
    fits('another-page', length);
    // The browser copies a whole value whenever it changes, so most of the room goes to values that don't.
    let pieces = 0;
    while (fits(`another-page-${pieces}`, 2 ** 16)) pieces++;
    // Closes the remaining gap by halving the step from 65,536 down to 1 and keeping each step
    // that fits. With room for 5 characters, the steps 4 and 1 succeed and 2 fails, which gives
    // exactly 5.
    for (let more = 2 ** 16; more >= 1; more /= 2) if (fits('another-page', length + more)) length += more;
  });

/**
 * `Object.keys` makes a list up front, so removing entries during the loop skips none. The prefix
 * covers the numbered pieces too and leaves the app's own keys alone.
 */
const emptyStorage = (page: Page): Promise<void> =>
  page.evaluate(() => {
    for (const key of Object.keys(localStorage))
      if (key.startsWith('another-page')) localStorage.removeItem(key);
  });

test('a backup that doesn’t fit changes nothing, on disk or in memory', async () => {
  const page = await openBackups(await device({ data: { bookings: [WEDDING] } }));
  await fillStorage(page);
  // The 5000 characters of notes need far more room than the removed booking gives back, so the
  // import can't fit.
  const backup = JSON.stringify({ bookings: [], gear: [{ ...CAMERA, notes: 'x'.repeat(5000) }] });
  // The second round tests the memory. Had the first failed import replaced the data there, no
  // booking would be left for the question to count as deleted.
  for (let attempt = 0; attempt < 2; attempt++) {
    const asked = answer(page, true);
    await choose(page, backup);
    expect(await asked).toContain('will be deleted: 1 booking');
    await toasted(page, /^Not enough storage.*Nothing was changed/);
    // `count` doesn't wait, so this has to come after the failure message, when the outcome is
    // known.
    expect(await page.getByText('Imported').count()).toBe(0);
  }
  expect(await stored(page)).toMatchObject({ bookings: [WEDDING] });
});

test('while a change is not saved, the menu says so and leaving asks first', async () => {
  const page = await openApp(await device());
  await goTo(page, 'insurance');
  await fillStorage(page);
  const addPolicy = async (): Promise<void> => {
    await page.getByRole('button', { name: '+ Add' }).click();
    await page.getByLabel('Type of cover').fill('Liability');
    await page.getByLabel('Provider / broker').fill('Lloyd');
    // More than the room that the encrypted copy gives up.
    await page.getByLabel('Notes / exclusions').fill('n'.repeat(20_000));
    await page.getByRole('button', { name: 'Save', exact: true }).click();
  };
  await addPolicy();
  // A locator is looked up anew at each use. The same one therefore finds the button while its
  // name carries the warning, and later shows that the warning has gone.
  const warning = page.getByRole('button', {
    name: 'Menu. Your latest changes are not saved on this device',
  });
  expect(await warning.getAttribute('data-dot')).toBe('red');
  const asked = answer(page, false);
  // The timer lets `evaluate` return before the reload begins; otherwise the call would be caught
  // up in the question about leaving. Answering no keeps the page, and with it the policy that
  // exists only in memory.
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await asked;

  await warning.click();
  await page.locator('#menuStatus').click();
  // Storage had no room for the policy, so finding it in this file shows that the backup is made
  // from memory and not from the stored copy.
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Save a backup file' }).click(),
  ]);
  expect(await readFile(await file.path(), 'utf8')).toContain('Liability');
  await page
    .getByRole('dialog', { name: 'Storage, sync & backups' })
    .getByRole('button', { name: 'Close' })
    .click();

  await emptyStorage(page);
  await addPolicy();
  await warning.waitFor({ state: 'detached' });
  // Two, although just the second one was added while there was room: the next successful save
  // also wrote the policy that had failed before.
  expect((await stored(page)).insurance).toHaveLength(2);
});

test('a double click on the erase button stops at the warning', async () => {
  const page = await openBackups(await device({ data: { bookings: [WEDDING] } }));
  const erase = page.getByRole('button', { name: 'Erase all data on this device…' });
  // "Yes, erase everything" appears under the left half of this button.
  await erase.dblclick({ position: { x: 60, y: 12 } });
  // This button belongs to the warning. That it can be clicked shows that the first click opened
  // the warning and the second neither confirmed nor closed it.
  await page.getByRole('button', { name: 'Keep my data' }).click();
  await erase.waitFor();
  expect(await stored(page)).toMatchObject({ bookings: [WEDDING] });
});

test('an import confirmed after another window erased the device brings nothing back', async () => {
  const context = await device({ data: { bookings: [WEDDING], crew: [{ id: 'ann', name: 'Ann' }] } });
  // Both pages come from one context and so share localStorage, but each has loaded its own copy
  // of the data into memory.
  const [erasing, importing] = [await openBackups(context), await openBackups(context)];
  // `answer` would reply at once. Here the question has to stay open while the other window
  // erases, so the test keeps the dialog and accepts it later.
  const asked = importing.waitForEvent('dialog');
  await choose(importing, JSON.stringify({ gear: [CAMERA] }));
  const question = await asked;
  for (const name of ['Erase all data on this device…', 'Yes, erase everything'])
    await erasing.getByRole('button', { name }).click();
  await erasing.getByText('Everything on this device was erased.').waitFor();
  await question.accept();
  await importing.getByText('Everything on this device was erased.').waitFor();
  // The pattern covers both ways in which data could return: the crew that this window still had
  // in memory, and the gear from the chosen file.
  expect(await importing.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/Ann|Camera/);
});
