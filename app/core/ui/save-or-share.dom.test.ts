import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { saveOrShare } from './save-or-share';

const save = (): Promise<boolean> => saveOrShare('a,b', 'kit.csv', 'text/csv');

/** The files that the browser was asked to download. */
const downloads: { name: string; text: Promise<string> }[] = [];
function onDownload(event: Event): void {
  const link = event.target as HTMLAnchorElement;
  event.preventDefault();
  downloads.push({ name: link.download, text: fetch(link.href).then(answer => answer.text()) });
}

const share = vi.fn();
beforeEach(() => {
  downloads.length = 0;
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    this.addEventListener('click', onDownload);
    this.dispatchEvent(new MouseEvent('click', { cancelable: true }));
  });
  Object.defineProperties(navigator, {
    canShare: { value: () => true, configurable: true },
    share: { value: share, configurable: true },
  });
});
afterEach(() => vi.restoreAllMocks());

test.each([
  { how: 'is shared', answer: () => Promise.resolve(), result: true, downloaded: [] },
  {
    how: 'is kept when the person closes the sheet',
    answer: () => Promise.reject(new DOMException('', 'AbortError')),
    result: false,
    downloaded: [],
  },
  {
    how: 'is downloaded when the sheet refuses it',
    answer: () => Promise.reject(new DOMException('', 'NotAllowedError')),
    result: true,
    downloaded: ['kit.csv'],
  },
])('a file $how', async ({ answer, result, downloaded }) => {
  share.mockImplementationOnce(answer);
  expect(await save()).toBe(result);
  const [asked] = share.mock.lastCall as [{ files: File[]; title: string }];
  expect([asked.title, asked.files[0]?.name, asked.files[0]?.type]).toEqual([
    'kit.csv',
    'kit.csv',
    'text/csv',
  ]);
  expect(downloads.map(({ name }) => name)).toEqual(downloaded);
});

test('without a share sheet for it, a file is downloaded as it is', async () => {
  Object.defineProperty(navigator, 'canShare', { value: () => false, configurable: true });
  expect(await save()).toBe(true);
  expect(await downloads[0]?.text).toBe('a,b');
});
