import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { button, find, press, texts, toasts, topSheet } from '../../../test/dom';
import { CLOUD_APPS } from '../../core/settings';
import { db, replace } from '../../core/store/database';
import { blank, type TimecodeLog } from '../../core/store/model';
import { closeSheet } from '../../core/ui/sheet';
import { storedLog, storeLog } from '../fixtures/stored-log';
import { state } from '../state';
import { google, openImport } from './import-sheet';
import { recentScripts } from './recent';

afterEach(closeSheet);

const preview = (): string => find('.import-preview').textContent;
const dropFile = (file: File): void => {
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(file);
  find('.sheet-body').dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
};

test('a sample script becomes a log’s first one', async () => {
  openImport(storeLog());
  await expect.element(page.getByRole('dialog', { name: 'Add script' })).toBeVisible();
  await expect.element(button('Use this script')).toBeDisabled();
  await press('Try a sample script');
  expect(texts('.import-preview p')).toEqual([
    'Sample script — 13 lines',
    'INT. BOATHOUSE — MORNING',
    expect.stringMatching(/^Rain drums/),
    'MARA',
    '(to the motor)',
    '…',
  ]);
  await press('Use this script');
  expect(storedLog().script).toMatchObject({ name: 'Sample script', paras: { length: 13 } });
  expect(toasts()).toContain('Script loaded: 13 lines');
  expect(state.view).toBe('script');
});

test('pasted text, and a failure that leaves nothing to use', async () => {
  openImport(storeLog({ script: { paras: [] } }));
  await press('Use pasted text');
  expect(preview()).toBe('Nothing pasted yet');
  const box = page.getByLabelText('Pasted script text');
  await box.fill('One\n\n Two ');
  expect(preview()).toBe('Pasted script — 2 linesOneTwo');
  await expect.element(button('Replace script')).toBeEnabled();
  await box.fill(' ');
  await expect.element(button('Replace script')).toBeDisabled();
  await box.fill('One');
  await press('Use pasted text');
  expect(preview()).toBe('Pasted script — 1 lineOne');

  dropFile(new File(['\n \n'], 'empty.txt'));
  await expect.poll(preview).toBe('No text found in that file');
  await expect.element(button('Replace script')).toBeDisabled();
});

test('the last source that was tried wins over a slower one', async () => {
  const slow = new File(['Slow'], 'Slow.txt');
  let answer = (): void => {};
  const bytes = new Promise<ArrayBuffer>(resolve => (answer = () => resolve(new ArrayBuffer(4))));
  const read = vi.spyOn(slow, 'arrayBuffer').mockReturnValue(bytes);
  openImport(storeLog(), slow);
  expect(preview()).toBe('Reading…');
  expect(read).toHaveBeenCalled();
  dropFile(new File(['Quick'], 'Scene 4.v2.txt'));
  await expect.poll(preview).toBe('Scene 4.v2 — 1 lineQuick');
  answer();
  await bytes;
  await new Promise(resolve => setTimeout(resolve));
  expect(preview()).toContain('Quick');
});

test('without a log, the script gets one at the frame rate of the newest', async () => {
  storeLog({ created: '2026-03-01', rate: '25' });
  openImport(null);
  await press('Try a sample script');
  await press('Use this script');
  expect(db.logs).toHaveLength(2);
  expect(db.logs[1]).toMatchObject({ title: 'Sample script', rate: '25', sync: null, mode: 'free' });
  expect(state.openId).toBe(db.logs[1]?.id);
});

test('a Google Doc, once the build has a key for Google’s picker', async () => {
  Object.assign(CLOUD_APPS, { google: '1234-abc', googlePickerKey: 'key' });
  onTestFinished(() => void Object.assign(CLOUD_APPS, { google: '', googlePickerKey: '' }));
  const prepare = vi.spyOn(google, 'prepare').mockReturnValue();
  const pick = vi.spyOn(google, 'pickDoc');
  openImport(storeLog());
  expect(prepare).toHaveBeenCalled();
  pick.mockResolvedValueOnce(new File(['One'], 'Scene 4.txt'));
  await press('📄 Choose from Google Docs');
  await expect.poll(preview).toBe('Scene 4 — 1 lineOne');
  pick.mockRejectedValueOnce(new Error('Google Drive could not send that Doc (500). Try again.'));
  await press('📄 Choose from Google Docs');
  await expect.poll(preview).toBe('Google Drive could not send that Doc (500). Try again.');
  pick.mockRejectedValueOnce(new DOMException('The window was closed', 'AbortError'));
  await press('📄 Choose from Google Docs');
  await expect.poll(preview).toBe('');
  await expect.element(button('Use this script')).toBeDisabled();
});

const logWith = (id: string, scriptAt: number, name: string, first = 'One'): TimecodeLog => ({
  id,
  title: id,
  notes: [],
  scriptAt,
  script: { name, paras: [{ id: `${name}-1`, text: first }], imported: '2026-01-01', rev: '2026-01-02' },
});

test('scripts of other logs are offered once each, the newest first', () => {
  const logs = [
    logWith('own', 9, 'Own'),
    logWith('old', 1, 'Same'),
    logWith('new', 5, 'Same'),
    logWith('changed', 2, 'Same', 'Another first line'),
    { ...logWith('empty', 8, 'Empty'), script: { paras: [] } },
  ];
  expect(recentScripts(logs, 'own').map(({ id }) => id)).toEqual(['new', 'changed']);
  expect(
    recentScripts(
      Array.from({ length: 9 }, (_, at) => logWith(`${at}`, at, `${at}`)),
      '',
    ),
  ).toHaveLength(6);
});

test('a script from another log keeps its lines, so that marks on them stay', async () => {
  storeLog({
    notes: [
      { id: 'n', para: 'Shared-1' },
      { id: 'm', para: 'gone' },
    ],
  });
  replace({ ...blank(), logs: [storedLog(), logWith('other', 3, 'Shared')] });
  openImport(storedLog());
  await press('Shared · other');
  await press('Use this script', topSheet());
  expect(storedLog().script?.paras[0]?.id).toBe('Shared-1');
  expect(storedLog().script).not.toHaveProperty('rev');
  expect(storedLog().script?.imported).not.toBe('2026-01-01');
  expect(storedLog().notes).toEqual([
    { id: 'n', para: 'Shared-1' },
    { id: 'm', para: null },
  ]);
});
