/** Encrypted backups are opened and made here with Node's own `crypto`, which shares no code with the app. */
import { createCipheriv, createDecipheriv, pbkdf2Sync, randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { BrowserContext, Page } from 'playwright';
import { expect, test } from 'vitest';
import { device, openApp, PHONE, stored } from './app';

const PASSPHRASE = 'crème brûlée at 6';
const base64 = (text: unknown): Buffer => Buffer.from(text as string, 'base64');

interface Envelope {
  [key: string]: unknown;
  kdf: { salt: string; iter: number };
}

const keyOf = ({ kdf }: Envelope): Buffer =>
  pbkdf2Sync(PASSPHRASE.normalize('NFKC'), base64(kdf.salt), kdf.iter, 32, 'sha256');

function open(file: string): unknown {
  const envelope = JSON.parse(file) as Envelope;
  const sealed = base64(envelope.ct);
  const cipher = createDecipheriv('aes-256-gcm', keyOf(envelope), base64(envelope.iv));
  cipher.setAuthTag(sealed.subarray(-16));
  return JSON.parse(cipher.update(sealed.subarray(0, -16), undefined, 'utf8') + cipher.final('utf8'));
}

function seal(copy: object): string {
  const iv = randomBytes(12);
  const envelope = {
    zarn: 'encrypted-backup',
    v: 1,
    kdf: { salt: randomBytes(16).toString('base64'), iter: 1000 },
    iv: iv.toString('base64'),
  };
  const cipher = createCipheriv('aes-256-gcm', keyOf(envelope), iv);
  const sealed = [cipher.update(JSON.stringify(copy), 'utf8'), cipher.final(), cipher.getAuthTag()];
  return JSON.stringify({ ...envelope, ct: Buffer.concat(sealed).toString('base64') });
}

async function openBackups(context: BrowserContext): Promise<Page> {
  const page = await openApp(context);
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Storage, sync & backups' }).click();
  return page;
}

async function choose(page: Page, text: string): Promise<void> {
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Import backup…' }).click(),
  ]);
  await chooser.setFiles({ name: 'backup.json', mimeType: 'application/json', buffer: Buffer.from(text) });
}

async function typePassphrase(page: Page, passphrase: string): Promise<void> {
  const sheet = page.getByRole('dialog', { name: 'Passphrase for this backup' });
  // It opens once the file is read, and a list of boxes waits for none.
  await sheet.waitFor();
  for (const box of await sheet.getByRole('textbox').all()) await box.fill(passphrase);
  await page.keyboard.press('Enter');
}

/** Answers the next question, and gives what it asked. */
const answer = (page: Page, yes: boolean): Promise<string> =>
  new Promise(resolve =>
    page.once('dialog', async question => {
      resolve(question.message());
      await (yes ? question.accept() : question.dismiss());
    }),
  );

const WEDDING = { id: 'w', title: 'Zoë’s wedding 💍', date: '2027-05-01' };
const CAMERA = { id: 'cam', name: 'Camera' };

test('work is backed up encrypted on one device and restored on another', async () => {
  const old = await openBackups(await device({ data: { bookings: [WEDDING], gear: [CAMERA] } }));
  await old.getByText('No copy of your data exists anywhere but this device.').waitFor();
  await old.getByRole('button', { name: 'Encrypted backup…' }).click();
  const [download] = await Promise.all([old.waitForEvent('download'), typePassphrase(old, PASSPHRASE)]);
  await old.getByText('Last off-device copy: today (backup file).').waitFor();
  expect(download.suggestedFilename()).toMatch(/^zarn-backup-\d{4}-\d\d-\d\d\.encrypted\.json$/);
  const file = await readFile(await download.path(), 'utf8');
  expect(file).not.toContain('wedding');
  expect(open(file)).toMatchObject({ bookings: [WEDDING], gear: [CAMERA], profile: { currency: '$' } });

  const here = {
    bookings: [
      { ...WEDDING, title: 'Old title' },
      { ...WEDDING, id: 'x' },
    ],
    crew: [{ id: 'p' }],
  };
  const next = await openBackups(await device({ data: here, viewport: PHONE }));
  await choose(next, file);
  const asked = answer(next, true);
  await typePassphrase(next, PASSPHRASE);
  expect(await asked).toBe(
    'Replace your current data with this file? It holds 1 booking, 0 people, 1 item. What is here and not in the file will be deleted: 1 booking and 1 person.',
  );
  await next.getByText('Imported').waitFor();
  expect(await stored(next)).toMatchObject({
    bookings: [{ title: WEDDING.title }],
    gear: [CAMERA],
    crew: [],
  });
});

test('a file that can’t be restored says why, and changes nothing', async () => {
  const page = await openBackups(await device({ data: { bookings: [WEDDING] } }));
  const before = await stored(page);
  const backup = JSON.stringify({ bookings: [], gear: [CAMERA] }, null, 2);
  const none = 'Import failed: this is not a Zarn backup file, or the file is incomplete.';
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
    const toast = page.getByText(words);
    await toast.waitFor();
    await toast.evaluate(note => note.remove());
  }

  await choose(page, seal({ gear: [CAMERA] }));
  const asked = answer(page, false);
  await typePassphrase(page, PASSPHRASE);
  expect(await asked).toBe(
    'Replace your current data with this file? It holds 1 item. It does not carry bookings: those stay as they are.',
  );
  expect(await stored(page)).toEqual(before);
});

test('a backup that the device has no room for is never called imported', async () => {
  const page = await openBackups(await device({ data: { bookings: [WEDDING] } }));
  await page.evaluate(() => {
    let filling = '';
    for (let more = 2 ** 23; more >= 1; more /= 2)
      try {
        localStorage.setItem('another-page', filling + 'x'.repeat(more));
        filling += 'x'.repeat(more);
      } catch {
        // Half of it may still fit.
      }
  });
  for (const name of ['Camera', 'Tripod']) {
    const asked = answer(page, true);
    await choose(page, JSON.stringify({ gear: [{ ...CAMERA, name, notes: 'x'.repeat(5000) }] }));
    await asked;
    const toast = page.locator('.toast', { hasText: 'Not enough storage to save your last change' });
    await toast.waitFor();
    expect(await page.getByText('Imported').count()).toBe(0);
    await toast.evaluate(note => note.remove());
  }
  expect(await stored(page)).toEqual({ bookings: [WEDDING] });
});
