/** Two devices, linked over WebRTC. Each is an iframe with storage and a clock of its own. */
import fc from 'fast-check';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { texts, until } from '../../../test/dom';
import '../../../test/seed';
import { canon } from '../../core/store/compare';
import { blank, type TimecodeLog } from '../../core/store/model';
import { buildScript } from '../../formats/scripts/script';

/**
 * Only the type is taken, so the fixture is never loaded into the test's own page; each iframe
 * loads its own copy.
 */
type Device = typeof import('./fixtures/device');

const AHEAD_MS = 90_000;

/**
 * The page's script replaces `RTCPeerConnection` and `Date.now` before it imports the fixture, so
 * the app's modules find the replacements from the start. A static import would be hoisted above
 * them. `window.device` is set only once the import is done, which is what the polling waits for.
 */
async function device(frame: HTMLIFrameElement): Promise<Device> {
  frame.srcdoc = `<script type="module">
    // Without an internet connection, each attempt would wait for the STUN server.
    const Connection = RTCPeerConnection;
    window.RTCPeerConnection = class extends Connection { constructor() { super(); window.latest = this; } };
    const now = Date.now;
    Date.now = () => now() + ${frame.dataset.ahead};
    window.device = await import('${new URL('./fixtures/device.ts', import.meta.url).href}');
  </script>`;
  document.body.append(frame);
  return (await until(() => (frame.contentWindow as Window & { device?: Device }).device)) as Device;
}

/**
 * `a` runs on the real time and `b` 90 s ahead of it. Both pages last for the whole file, so each
 * test that depends on a log puts its own in first.
 */
let a: Device;
let b: Device;

beforeAll(async () => {
  const frames = [0, AHEAD_MS].map(ahead => {
    const frame = document.createElement('iframe');
    frame.dataset.ahead = `${ahead}`;
    return frame;
  }) as [HTMLIFrameElement, HTMLIFrameElement];
  // A frame without credentials has storage of its own.
  Object.assign(frames[1], { credentialless: true });
  [a, b] = await Promise.all([device(frames[0]), device(frames[1])]);
});
afterAll(() => document.querySelectorAll('iframe').forEach(frame => frame.remove()));

/**
 * Does by hand what two users do with the codes: the offer goes over, the answer comes back. It
 * doesn't check that the link is up, so callers wait for that themselves.
 */
async function swapCodes(first = a, second = b): Promise<void> {
  const offer = await first.connection.createOffer();
  await first.connection.acceptAnswer(await second.connection.acceptOffer(offer));
}

const isLost = (): boolean => [a, b].some(({ connection }) => connection.link.status === 'idle');
/**
 * A connected device counts only once it also knows its peer, because tests read the peer's name
 * and id.
 */
const isLinked = (): boolean =>
  [a, b].every(({ connection: { link } }) => link.status === 'connected' && link.peer);

/** On a very busy machine, the browser can give a connection up. It is then made again. */
async function connect(first = a, second = b): Promise<void> {
  while (!isLinked()) {
    // Both sides are reset, since one may still be connected or answering when the other has given
    // up.
    for (const { connection } of [a, b]) connection.unlink();
    await swapCodes(first, second);
    await until(() => isLinked() || isLost());
  }
}

/**
 * The times are as low as possible, so a script with a `scriptAt` of 5 or 9 counts as newer.
 */
const LOG: TimecodeLog = { id: 'l', title: 'Day 1', rate: '25', notes: [], scriptAt: 0, updatedAt: 1 };
/**
 * Replaces everything that the device has stored, then opens one log, or none for null. The logs
 * are cloned so that an edit on one device can't reach `LOG` or the other device.
 */
const put = ({ store, state }: Device, openId: string | null, ...logs: TimecodeLog[]): void => {
  store.replace({ ...blank(), logs: structuredClone(logs) });
  state.switchLog(openId, 'notes');
};
/**
 * The cast hides that the result is undefined if the device has no such log; some tests wait for
 * or expect exactly that.
 */
const logOf = ({ store }: Device, id = 'l'): TimecodeLog => store.byId('logs', id) as TimecodeLog;
/** Scripts that are made in the same millisecond would count as one version. */
const newScript = (text: string) => ({ ...buildScript(text, [{ text }, { text: `${text} 2` }]), rev: text });
/** The order of notes has no meaning. */
const content = (on: Device): string => {
  const log = logOf(on);
  return log && canon({ ...log, notes: [...log.notes].sort((x, y) => (x.id < y.id ? -1 : 1)) });
};
/**
 * Waits until both devices hold the same log, and links them again if the connection is lost,
 * because logs are sent only while connected. Messages can still be on their way when it returns.
 */
async function settled(): Promise<void> {
  const same = (): boolean => content(a) === content(b);
  while (!same()) {
    if (isLost()) await connect();
    await until(() => same() || isLost());
  }
}

beforeEach(() => {
  for (const { connection, page } of [a, b]) {
    connection.unlink();
    for (const toast of page.document.querySelectorAll('.toast')) toast.remove();
  }
});

test('a device without a log follows the other one, on the same timecode', async () => {
  // At 25 frames a second, `a` should now be 5 s × 25 = 125 frames past 90,000. If `b` read `ms`
  // by its own clock, it would be another 90 × 25 = 2,250 frames ahead, far outside the tolerance.
  const sync = { frames: 90_000, ms: Date.now() - 5000, dev: a.clock.me.id };
  put(a, 'l', { ...LOG, sync });
  put(b, null);
  await connect();
  await until(() => b.state.openedLog());
  expect(texts('.toast', b.page.document)).toEqual([`Following “Day 1” from ${a.clock.me.name}`]);

  await until(() => [a, b].every(({ connection }) => connection.link.offset !== null));
  // One frame, because the two readings are taken one after the other, plus half of the slower
  // round trip in frames. A round trip of 40 ms gives 1 + 25 × 40 / 2000 = 1.5.
  const tolerance = (): number =>
    1 + (25 * Math.max(...[a, b].map(({ connection }) => connection.link.rtt ?? Infinity))) / 2000;
  const difference = (): number =>
    Math.abs(Number(a.logs.nowFrames(logOf(a))) - Number(b.logs.nowFrames(logOf(b))));
  expect(difference()).toBeLessThanOrEqual(tolerance());
  // Now the other direction: `b` sets the timecode, so the time is given as its own clock shows
  // it, 90 s ahead of this page's.
  b.changes.changeLog('l', log => {
    log.sync = { frames: 5, ms: Date.now() + AHEAD_MS, dev: b.clock.me.id };
  });
  await settled();
  expect(difference()).toBeLessThanOrEqual(tolerance());
});

test('a device at work on another log is offered to follow', async () => {
  put(a, 'l', LOG);
  // The note is what keeps `b` on its log: `receiveLog` follows an unknown log only if the open
  // one has neither notes nor a sync.
  put(b, 'm', { ...LOG, id: 'm', notes: [{ id: 'n' }] });
  await connect();
  await until(() => logOf(a, 'm') && logOf(b, 'l'));
  expect([a.state.openedLog()?.id, b.state.openedLog()?.id]).toEqual(['m', 'm']);
  // The first device had nothing in its log, so it followed. Now it goes back.
  a.state.switchLog('l');
  // The log `l` is sent again although it hasn't changed, because `a` sent `m` after following,
  // and only the last text sent is compared.
  await until(() => b.share.logOnLinkedDevice('m')?.id === 'l');
  b.state.switchLog('l');
  expect(b.share.logOnLinkedDevice('l')).toBeUndefined();
});

test('a take that the linked device has just started isn’t cut by a press that was meant to start it', async () => {
  put(a, 'l', LOG);
  put(b, 'l', LOG);
  await connect();
  await settled();
  // On a busy machine, the press would come too late to be the same one.
  const clock = vi.spyOn(b.page.performance, 'now').mockReturnValue(5);
  a.takes.startTake('l');
  await until(() => b.takes.openTake('l'));
  // `store` remembers a roll only when a merge changes whether a take is running. That happened on
  // `b`; on `a` the take was started locally.
  expect([a, b].map(({ takes }) => takes.isRolledOrCutElsewhere('l'))).toEqual([false, true]);
  clock.mockRestore();
});

test('a log that was deleted here does not come back', async () => {
  put(a, 'l', LOG);
  put(b, 'l', LOG);
  b.deletion.remove('logs', 'l');
  await connect();
  a.logs.pushNote('l', { text: 'Still here' });
  // Messages arrive in order.
  const answered = new Promise(resolve => a.connection.onMessage(resolve));
  const stop = b.connection.onMessage(({ t }) => t === 'echo' && b.connection.send({ t: 'echoed' }));
  // The echo travels behind the log with the new note, so its answer proves that `b` has already
  // dealt with that log. Only then does a missing log mean anything.
  a.connection.send({ t: 'echo' });
  await answered;
  stop();
  expect(logOf(b)).toBeUndefined();
});

test('a locked device takes notes in, and sends its log only once it is unlocked', async () => {
  put(a, 'l', LOG);
  put(b, 'l', { ...LOG, script: newScript('New'), scriptAt: 9 });
  // From here `hidesData()` holds on `b`, so it neither sends its log nor answers `script?`, but
  // still merges what arrives.
  b.cover.locking.emit();
  const received: unknown[] = [];
  const stops = [
    a.connection.onMessage(({ t }) => received.push(t)),
    b.connection.onMessage(({ t }) => t === 'echo' && b.connection.send({ t: 'echoed' })),
  ];
  await connect();
  a.logs.pushNote('l', { text: 'Roll' });
  a.connection.send({ t: 'script?', id: 'l' });
  a.connection.send({ t: 'echo' });
  await until(() => received.length);
  expect([received, logOf(b).notes.length]).toEqual([['echoed'], 1]);
  // Unlocking sends the log with its `scriptRev`; `a` sees a newer script, asks for it and now
  // gets it.
  b.cover.uncovered.emit();
  await until(() => logOf(a).script?.name === 'New');
  stops.forEach(stop => stop());
});

test('a connection that is lost before the script arrives leaves the old one with its old time', async () => {
  put(a, 'l', { ...LOG, script: newScript('New'), scriptAt: 9 });
  put(b, 'l', { ...LOG, script: newScript('Old'), scriptAt: 5 });
  // Cuts the link as soon as the log is announced. The new time 9 is then at most in `awaited`,
  // and the stored log must keep 5.
  const stop = b.connection.onMessage(({ t }) => t === 'log' && b.connection.unlink());
  // `connect` would try again for as long as the link is cut, and so never return.
  await swapCodes();
  await until(() => b.connection.link.status === 'idle');
  stop();
  expect(logOf(b)).toMatchObject({ script: { name: 'Old' }, scriptAt: 5 });
  await until(() => a.connection.link.status === 'idle');
  await connect();
  await until(() => logOf(b).script?.name === 'New');
  expect(logOf(b).scriptAt).toBe(9);
});

test('damaged messages change nothing, and the link stays up', async () => {
  put(a, 'l', LOG);
  put(b, 'l', LOG);
  await connect();
  // This object stays as it was, because `store` puts the merged log in its place instead of
  // changing it.
  const before = logOf(b);
  const script = { t: 'script', id: 'l', script: { name: 'Unasked', paras: [] } };
  // Some entries are well formed but wrong in content: the `c` piece is complete yet joins to an
  // array, and `constructor` would find an inherited function if the receivers were a plain
  // object. The script was never asked for, so `awaited` has no entry for it.
  const wrong = [
    { t: 'log' },
    { t: 'log', log: [] },
    { t: 'log', log: { id: '' } },
    { t: 'log', log: { id: 'l', notes: 'x', dead: 7, scriptAt: 'x' } },
    { t: 'script?', id: {} },
    { t: 'constructor' },
    { t: 'c', k: 'k', i: 0, n: 1, d: '[null]' },
    { t: 'hello', id: 5 },
    { t: 'hello', id: 'x'.repeat(1000), name: 'Long' },
    { t: 'pong', a: null, b: 'x' },
    script,
  ];
  for (const message of wrong) a.connection.send(message);
  a.connection.send([] as never);
  // This valid note is sent last. Its arrival shows that `b` got through the damaged messages and
  // still listens.
  a.logs.pushNote('l', { text: 'x'.repeat(100_000) });
  await until(() => logOf(b).notes.length);
  expect(b.connection.link.peer?.id).toBe(a.clock.me.id);
  expect(canon({ ...logOf(b), notes: [], dead: {} })).toBe(canon({ ...before, notes: [], dead: {} }));
});

test('devices that can’t reach each other say so on the first one', async () => {
  // The answer is never handed back to `a`, so `b` is left showing its code.
  await b.connection.acceptOffer(await a.connection.createOffer());
  for (const { page } of [a, b]) {
    // The browser takes 15 s to give up.
    const { latest } = page as Window & { latest?: RTCPeerConnection };
    // `connectionState` is a read-only getter on the prototype, so a property on the object itself
    // has to cover it before the event is sent by hand.
    Object.defineProperty(latest, 'connectionState', { value: 'failed' });
    latest?.dispatchEvent(new Event('connectionstatechange'));
  }
  expect(a.connection.link).toMatchObject({ status: 'idle', error: expect.stringContaining('same Wi‑Fi') });
  expect(b.connection.link).toMatchObject({ status: 'answering', error: '' });
});

test('the clocks are measured even if the other device is slow to say who it is', async () => {
  // Each iframe has its own `RTCDataChannel`, so only what `b` sends is delayed.
  const { prototype } = (b.page as Window & typeof globalThis).RTCDataChannel;
  const { send } = prototype;
  prototype.send = function (this: RTCDataChannel, text: never) {
    if (String(text).includes('"hello"')) setTimeout(() => send.call(this, text), 4000);
    else send.call(this, text);
  };
  await connect();
  prototype.send = send;
  await until(() => a.connection.link.offset !== null);
  // `a` sees `b` as 90 s ahead. Whole seconds are compared, since the measurement is off by a part
  // of the round trip.
  expect(Math.round((a.connection.link.offset ?? 0) / 1000)).toBe(AHEAD_MS / 1000);
});

test('an erase on one device ends the link on both', async () => {
  await connect();
  const told: string[] = [];
  const stop = b.connection.onChange(({ status, error }) => told.push(`${status} ${error}`));
  a.page.dispatchEvent(new Event('zarn-erased'));
  await until(() => told.length === 2);
  stop();
  expect(told).toEqual(['idle ', expect.stringMatching(/^idle Connection (lost|closed)$/)]);
  expect(a.connection.link.status).toBe('idle');
});

// ---- Random histories ----

const ACTIONS: ((on: Device, pick: number, text: string) => unknown)[] = [
  ({ logs }, pick, text) => logs.pushNote('l', { text, frames: pick }),
  ({ logs }, pick, text) => logs.pushNote('l', { text, frames: pick }),
  (on, pick, text) => {
    const { notes } = logOf(on);
    // With 3 notes, a pick of 7 takes index 1. Without notes, the remainder is NaN, no note is
    // found and the action does nothing.
    const note = notes[pick % notes.length];
    return note && on.logs.changeNote('l', note.id, draft => void (draft.text = text));
  },
  (on, pick) => {
    const { notes } = logOf(on);
    const note = notes[pick % notes.length];
    return note && on.logs.deleteNote('l', note.id);
  },
  ({ changes }, _, text) => changes.changeLog('l', log => void (log.title = text)),
  ({ changes }, pick) => changes.changeLog('l', log => void (log.sync = { frames: pick, ms: pick })),
  ({ takes }) => takes.startTake('l'),
  ({ takes }) => takes.endTake('l'),
  ({ changes }, pick) => changes.changeLog('l', log => void (log.prompt = { focus: `F${pick}` })),
  ({ script }, pick, text) => script.setScript('l', pick % 4 ? newScript(text) : null),
  (on, _, text) => {
    const line = logOf(on).script?.paras[0]?.id;
    return line && on.script.setLine('l', line, text);
  },
];

/**
 * One random edit. `action` is an index into `ACTIONS`, where adding a note stands twice, so that
 * there tend to be notes to change and delete.
 */
const step = fc.record({
  first: fc.boolean(),
  action: fc.nat(ACTIONS.length - 1),
  pick: fc.nat(1000),
  /** Gives the messages time to travel. Otherwise, the next edit crosses them. */
  wait: fc.boolean(),
});
const edits = fc.array(step, { maxLength: 8 });

test('a log is identical again after any edits, apart and linked', { timeout: 300_000 }, async () => {
  // Counts on through all runs, so no two edits write the same text and no two scripts share a
  // `rev`.
  let made = 0;
  const run = async (steps: (typeof step extends fc.Arbitrary<infer Step> ? Step : never)[]) => {
    for (const { first, action, pick, wait } of steps) {
      // A script's version is the time of its last change, so no two changes may share a millisecond.
      const now = Date.now();
      // Spins instead of using a timer, which would give messages time to travel even where `wait`
      // is false.
      while (Date.now() === now);
      ACTIONS[action]?.(first ? a : b, pick, `Text ${made++}`);
      if (wait) await new Promise(resolve => setTimeout(resolve, 5));
    }
  };
  // `cutByFirst` also decides which device makes the offer, so both roles are tried.
  const period = fc.record({ apart: edits, linked: edits, cutByFirst: fc.boolean() });
  await fc.assert(
    fc.asyncProperty(fc.array(period, { minLength: 1, maxLength: 3 }), async periods => {
      put(a, 'l', LOG);
      put(b, 'l', LOG);
      for (const { apart, linked, cutByFirst } of periods) {
        await run(apart);
        await connect(...((cutByFirst ? [a, b] : [b, a]) as [Device, Device]));
        await run(linked);
        // The connection drops while the last messages are on their way.
        (cutByFirst ? a : b).connection.unlink();
        // A device that still counted as connected would try to send the edits that are meant to
        // be made apart.
        await until(() => [a, b].every(({ connection }) => connection.link.status === 'idle'));
      }
      // This link repairs what the cuts lost: on connecting, each device forgets what it last sent
      // and sends its open log afresh.
      await connect();
      await settled();
      // Each device may still answer the other's last log, but they must not go on doing so. A script doesn't count: it
      // is asked for again with each log that crosses the first request, so a second copy can be on its way.
      let sent = 0;
      const stops = [a, b].map(({ connection }) => connection.onMessage(({ t }) => t === 'log' && sent++));
      await new Promise(resolve => setTimeout(resolve, 30));
      stops.forEach(stop => stop());
      expect(sent).toBeLessThanOrEqual(2);
      // The devices must be apart before the next run, or its `put` on one would be sent to the
      // other.
      a.connection.unlink();
      await until(() => b.connection.link.status === 'idle');
    }),
    { numRuns: 15 },
  );
});
