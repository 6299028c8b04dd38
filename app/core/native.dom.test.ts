import { afterEach, expect, test, vi } from 'vitest';
import { h } from './base/element';
import { standInPhone } from './fixtures/phone-shell';
import type { PhoneShell } from './phone-shell';
import { pageLocation } from './store/device';

type Native = typeof import('./native');

/** The module reads the bridge when it loads, so each test imports a fresh copy. */
let start = 0;
async function startWith(shell: PhoneShell | undefined): Promise<Native> {
  Object.assign(globalThis, { zarnPhone: shell });
  return import(/* @vite-ignore */ `./native.ts?start=${++start}`);
}

async function onPhone(): Promise<Native & { phone: ReturnType<typeof standInPhone> }> {
  const phone = standInPhone();
  return { ...(await startWith(phone.shell)), phone };
}

afterEach(() => document.body.replaceChildren());

test.each<[string, PhoneShell | undefined]>([
  ['a browser', undefined],
  ['another phone', { ...standInPhone().shell, platform: () => 'android' }],
])('in %s every question answers no, and nothing is registered', async (_, shell) => {
  const { isApp, has, files, notifications, haptic, calendar, auth } = await startWith(shell);
  expect([
    isApp,
    has('Share'),
    files.canShareFiles(),
    haptic(),
    calendar.available(),
    auth.available(),
  ]).toEqual(Array(6).fill(false));
  const { save, open, share, print } = files;
  expect(await Promise.all([save('a', ''), open(), share('a', ''), print()])).toEqual([
    false,
    null,
    false,
    false,
  ]);
  expect(await Promise.all([calendar.calendars(), calendar.events(0, 1), calendar.access()])).toEqual([
    [],
    [],
    'denied',
  ]);
  expect(await notifications.request()).toBe('denied');
  expect(await notifications.schedule([{ id: 1, title: '', body: '' }])).toBe(false);
  expect(await auth.start('https://zarn.example')).toBeNull();
  files.onShared(() => {});
  if (shell) expect(shell.services.DocumentPicker?.on).not.toHaveBeenCalled();
});

test('files go to the phone and come back byte for byte, however large', async () => {
  const { files, phone } = await onPhone();
  const { save, open } = phone.services.DocumentPicker;
  const bytes = Uint8Array.from({ length: 100_001 }, (_, at) => at * 7);
  await files.save('kit.bin', bytes);
  const sent = save.mock.calls[0]?.[0] as { data: string };
  expect(sent).toMatchObject({ name: 'kit.bin', type: 'application/octet-stream' });

  open.mockResolvedValueOnce(sent);
  const back = await files.open(['bin']);
  expect(open).toHaveBeenCalledWith({ types: ['bin'] });
  expect(new Uint8Array((await back?.arrayBuffer()) as ArrayBuffer)).toEqual(bytes);

  await files.save('é.txt', 'Café 🎬', 'text/plain');
  expect(save).toHaveBeenLastCalledWith({ name: 'é.txt', data: 'Q2Fmw6kg8J+OrA==', type: 'text/plain' });
  save.mockResolvedValueOnce({ saved: false });
  expect(await files.save('a', '')).toBe(false);
  save.mockRejectedValueOnce(new Error('Disk full'));
  await expect(files.save('a', '')).rejects.toThrow('Disk full');
});

test('a shared file leaves nothing behind, whatever the user does with it', async () => {
  const { files, phone } = await onPhone();
  const { share } = phone.services.Share;
  share.mockImplementationOnce(async () => expect([...phone.cached.keys()]).toEqual(['share/hours.csv']));
  expect(await files.share('hours.csv', 'a,b', 'text/csv', { title: 'Zarn hours' })).toBe(true);
  expect(share).toHaveBeenCalledWith({ title: 'Zarn hours', files: ['cache://share/hours.csv'] });
  share.mockRejectedValueOnce(new Error('Share canceled'));
  expect(await files.share('hours.csv', 'a,b')).toBe(false);
  share.mockRejectedValueOnce(new Error('No apps'));
  await expect(files.share('hours.csv', 'a,b')).rejects.toThrow('No apps');
  expect(phone.cached.size).toBe(0);
});

test('files that other apps hand over arrive, but for one without a name', async () => {
  const { files, phone } = await onPhone();
  const heard: File[] = [];
  files.onShared(file => heard.push(file));
  phone.tell('file', { data: 'AA==' });
  phone.tell('file', { name: 'script.fdx', data: 'AA==' });
  expect(heard.map(({ name, type, size }) => [name, type, size])).toEqual([
    ['script.fdx', 'application/octet-stream', 1],
  ]);
});

test('a press made before anyone listens reaches the first who does, once', async () => {
  const { notifications, phone } = await onPhone();
  phone.tell('action', { action: 'back', extra: { tag: 'huvo-break' } });
  const [first, second] = [vi.fn(), vi.fn()];
  const stop = notifications.onAction(first);
  notifications.onAction(second);
  expect(first.mock.calls).toEqual([['back', { tag: 'huvo-break' }]]);
  stop();
  phone.tell('action', { action: 'tap' });
  expect([first.mock.calls.length, second.mock.calls]).toEqual([1, [['tap', {}]]]);
});

test('notices are timed by the phone, with the buttons of a break registered once', async () => {
  const { notifications, phone } = await onPhone();
  const { register, schedule, permission } = phone.services.Notifications;
  await expect.poll(() => notifications.permission()).toBe('granted');
  permission.mockRejectedValueOnce(new Error('Busy'));
  expect(await notifications.refresh()).toBe('granted');

  const notice = { id: 1, title: 'Break over', body: 'Back to work' };
  await notifications.schedule([{ ...notice, at: 5000, actions: true, extra: { tag: 'a' } }]);
  await notifications.schedule([notice]);
  expect(register).toHaveBeenCalledOnce();
  expect(schedule.mock.calls).toEqual([
    [
      [
        {
          ...notice,
          at: 5000,
          whileIdle: true,
          actionType: 'ZARN_BREAK',
          extra: { tag: 'a' },
          sound: 'default',
        },
      ],
    ],
    [[{ ...notice, extra: {}, sound: 'default' }]],
  ]);
});

test.each([
  [undefined, 'light'],
  [24, 'light'],
  [25, 'medium'],
  [59, 'medium'],
  [60, 'heavy'],
])('a vibration of %s ms is a %s impact', async (ms, strength) => {
  const { haptic, phone } = await onPhone();
  expect(haptic(ms)).toBe(true);
  expect(phone.services.Haptics.impact).toHaveBeenCalledWith(strength);
});

test('the calendar is asked for unless reading and writing are both allowed', async () => {
  const { calendar, phone } = await onPhone();
  const { permissions, request, createCalendar } = phone.services.Calendar;
  request.mockResolvedValueOnce(null);
  expect([await calendar.access(), await calendar.access()]).toEqual(['denied', 'granted']);
  permissions.mockResolvedValueOnce({ read: 'granted', write: 'granted' });
  await calendar.access();
  expect(request).toHaveBeenCalledTimes(2);
  expect(await calendar.createCalendar('Zarn bookings')).toBe('new');
  expect(createCalendar).toHaveBeenCalledWith({ title: 'Zarn bookings', color: '#e0a43a' });
});

test('the legal pages open in the app’s own window, other links as they are', async () => {
  await onPhone();
  const goTo = vi.spyOn(pageLocation, 'goTo').mockReturnValue();
  // Keep links from navigating the test browser.
  document.body.addEventListener('click', event => event.preventDefault());
  for (const href of ['https://zarn.example/terms.html', 'help.html', 'terms.html#liability']) {
    expect(goTo).not.toHaveBeenCalled();
    const words = h('b', null, 'Read');
    document.body.append(h('a', { href, target: '_blank' }, words));
    words.click();
  }
  expect(goTo).toHaveBeenLastCalledWith(new URL('terms.html#liability', location.href).href);
});
