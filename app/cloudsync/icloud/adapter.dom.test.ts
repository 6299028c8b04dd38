/*
 * Runs the iCloud adapter and its file and request layers against a faked CloudKit server. The
 * first group follows the session, which each response may replace, through failures, sign-outs
 * and changes by other windows. The second stores long texts as several records and interrupts,
 * overlaps or damages them. The last test checks the words shown for a refused save. `network`
 * installs the server and returns the list of requests sent, which many assertions read.
 */
import fc from 'fast-check';
import { beforeEach, describe, expect, test } from 'vitest';
import '../../../test/seed';
import { lsGet, lsSet } from '../../core/store/device';
import {
  cutShort,
  json,
  network,
  offline,
  useNewDevice,
  type SentRequest,
  type Server,
} from '../signin/fixtures/hosts';
import { icloudAdapter } from './adapter';
import { CK_PART, ckGet, ckPut, splitBytes } from './files';
import { ckRequest } from './request';
import { endSession, startSession } from './session';

useNewDevice();
// Puts "s0" both in memory and in storage, so the first request of a test sends it.
beforeEach(() => void startSession('s0'));

const KEY = 'huvo-icloud-session';
const nextSession = (session: string) => ({ 'x-apple-cloudkit-web-auth-token': session });
const sessionOf = ({ url }: SentRequest): string | null => url.searchParams.get('ckWebAuthToken');
const ask = (): Promise<unknown> => ckRequest('private', 'records/lookup', { body: {} });

describe('the rotating session', () => {
  /** Answers session "s1" with "s2", and so on. */
  const rotate: Server = request =>
    json({}, 200, nextSession(`s${Number(sessionOf(request)?.slice(1)) + 1}`));

  /** Sends one request, and makes a change while it is in flight. */
  function askWhile(change: () => unknown, server = rotate): Promise<unknown> {
    // The change runs inside the server, after the request has picked its session and before the
    // answer arrives. That is the moment when another window or a sign-out can interfere.
    network(request => {
      change();
      return server(request);
    });
    return ask();
  }

  test('passes from each response to the next request, also after a failure', async () => {
    const sent = network(request =>
      sessionOf(request) === 's1' ? json({}, 503, nextSession('s2')) : rotate(request),
    );
    // Started together, yet each request sends the session from the response before it, so they
    // must run one after another. The second fails with 503, and its "s2" still counts.
    await Promise.allSettled([ask(), ask(), ask()]);
    expect(sent.map(sessionOf)).toEqual(['s0', 's1', 's2']);
    expect(lsGet(KEY)).toBe('s3');
  });

  test('carries on in memory while the stored one is away', async () => {
    await askWhile(() => lsSet(KEY, null));
    const sent = network(rotate);
    await ask();
    expect(lsGet(KEY)).toBeNull();
    // Storage returns with "s0", which has been used up. The next request must still send "s2"
    // from memory, and its answer "s3" then replaces the stale value.
    lsSet(KEY, 's0');
    await ask();
    expect(sent.map(sessionOf)).toEqual(['s1', 's2']);
    expect(lsGet(KEY)).toBe('s3');
  });

  test('is stored again after another window, sending the same one, was refused and removed it', async () => {
    // This setting makes the difference from the test above: with iCloud as the chosen provider,
    // the new session is written back although the stored one is gone.
    lsSet('huvo-provider', 'icloud');
    await askWhile(() => lsSet(KEY, null));
    expect(lsGet(KEY)).toBe('s1');
  });

  test('is discarded after a sign-out', async () => {
    await askWhile(endSession);
    const sent = network(rotate);
    // Sends no session, so `rotate` answers with "sNaN". That must not be stored either: a
    // signed-out device stays signed out.
    await ask();
    expect([sent.map(sessionOf), lsGet(KEY)]).toEqual([[null], null]);
  });

  test('never replaces or removes one that another window stored', async () => {
    await askWhile(() => lsSet(KEY, 'theirs'));
    expect(lsGet(KEY)).toBe('theirs');
    const signedOut: Server = () => json({ serverErrorCode: 'AUTHENTICATION_REQUIRED' }, 401);
    const refuseTheirs: Server = request => (sessionOf(request) === 's7' ? rotate : signedOut)(request);
    // The first request is refused while another window stores "s7". The refusal must lead to a
    // second try with "s7", which is answered with "s8", and must not remove the other window's
    // session.
    await askWhile(() => lsSet(KEY, 's7'), refuseTheirs);
    expect(lsGet(KEY)).toBe('s8');
    // Nobody has stored a newer session this time, so the refusal is final and the stored one is
    // removed.
    await expect(askWhile(() => {}, signedOut)).rejects.toMatchObject({ name: 'NotAllowedError' });
    expect(lsGet(KEY)).toBeNull();
  });

  test('survives a response that is cut short, which is not mistaken for an empty storage', async () => {
    // The headers arrive and only the body breaks off. "s1" has to be kept all the same, while the
    // read must fail and not report that there is no copy.
    network(() => cutShort(nextSession('s1')));
    await expect(icloudAdapter().read()).rejects.toThrow('Could not reach iCloud.');
    expect(lsGet(KEY)).toBe('s1');
  });
});

describe('a file in pieces', () => {
  interface StoredRecord {
    recordName: string;
    fields?: object;
  }

  const records = new Map<string, StoredRecord>();

  /** Keeps the records of a zone that already exists. */
  const zone: Server = ({ body }) => {
    const request = JSON.parse(body) as { records?: StoredRecord[]; operations?: { record: StoredRecord }[] };
    // An operation without fields is a deletion.
    for (const { record } of request.operations ?? [])
      if (record.fields) records.set(record.recordName, record);
      else records.delete(record.recordName);
    // As in CloudKit, a missing record is an error entry inside a successful response.
    const found = request.records?.map(
      ({ recordName }) => records.get(recordName) ?? { serverErrorCode: 'NOT_FOUND' },
    );
    return json({ records: found ?? [] });
  };

  // 1,400,001 bytes: two full pieces and a third of one byte.
  const threePieces = (letter: string): string => letter.repeat(CK_PART * 2 + 1);

  beforeEach(() => {
    records.clear();
    network(zone);
  });

  test('needs a second record only above the limit, and leaves no old pieces behind', async () => {
    const counts = [];
    for (const text of [
      threePieces('a'),
      threePieces('b'),
      'é'.repeat(CK_PART / 2 + 1),
      'c'.repeat(CK_PART),
      '',
    ]) {
      await ckPut('file', text);
      // Comparing to a boolean keeps texts of over a megabyte out of a failure message.
      expect((await ckGet('file'))?.text === text).toBe(true);
      counts.push(records.size);
    }
    // The second text replaces the pieces of the first, so the count stays at 3. 350,001 "é" take
    // 700,002 bytes and need 2 records, exactly 700,000 bytes fit in 1, and an empty text still
    // has its main record.
    expect(counts).toEqual([3, 3, 2, 1, 1]);
  });

  test.each([
    [1, 'old'],
    [2, 'old'],
    [3, 'old'],
    [4, 'old'],
    [5, 'new'],
  ])('is whole after the connection is cut at request %i of a write', async (cutAt, expected) => {
    await ckPut('file', threePieces('o'));
    // The requests are the lookup (1), two pieces (2 and 3), the main record (4) and the deletion
    // of old pieces (5). Up to 4 the old file stays in force. At 5 the new one is already saved,
    // and the failed clean-up is ignored.
    const sent = network(request => (sent.length >= cutAt ? offline() : zone(request)));
    const saved = await ckPut('file', threePieces('n')).then(
      () => 'new',
      () => 'old',
    );
    expect(saved).toBe(expected);
    network(zone);
    expect((await ckGet('file'))?.text === threePieces(expected.charAt(0))).toBe(true);
  });

  test('is not read while this device writes it', async () => {
    const adapter = icloudAdapter();
    await adapter.writeExtra?.('file', threePieces('o'));
    // Both start at once. Without the adapter's queue, the read could fetch the old main record
    // and then look for pieces that the write has deleted.
    const [, read] = await Promise.all([adapter.writeExtra?.('file', 'new'), adapter.readExtra?.('file')]);
    expect(read?.slice(0, 9)).toBe('new');
  });

  test('is reported, not shortened, when a piece is missing', async () => {
    await ckPut('file', threePieces('a'));
    // The last piece is a single character, so a text without it would look almost right.
    records.delete([...records.keys()].find(name => name.endsWith('~2')) ?? '');
    await expect(ckGet('file')).rejects.toThrow('Part of the iCloud copy is missing.');
  });

  test('is never split inside a character', () => {
    const texts = fc.string({ unit: fc.constantFrom('a', 'é', '€', '🎬') });
    // The characters take 1 to 4 bytes. The limit starts at 4 because a smaller one could never
    // fit "🎬", and `splitBytes` would loop forever.
    fc.assert(
      fc.property(texts, fc.integer({ min: 4, max: 9 }), (text, max) => {
        const encoded = splitBytes(text, max).map(piece => new TextEncoder().encode(piece));
        expect(encoded.filter(piece => piece.length > max)).toEqual([]);
        // Decodes each piece by itself: a character cut in half would come back as replacement
        // characters.
        expect(encoded.map(piece => new TextDecoder().decode(piece)).join('')).toBe(text);
      }),
    );
  });
});

// The first row is an error inside a response with status 200. The last has neither an error nor
// any records, and must not pass for a successful save.
test.each<[object, number, string]>([
  [{ records: [{ serverErrorCode: 'QUOTA_EXCEEDED' }] }, 200, 'Your iCloud storage is full.'],
  [{ serverErrorCode: 'ZONE_NOT_FOUND' }, 404, 'iCloud isn’t set up for this Apple ID yet.'],
  [{ serverErrorCode: 'BAD_REQUEST', reason: 'No such type' }, 400, 'iCloud said: No such type'],
  [{}, 502, 'iCloud said: error 502'],
  [{}, 200, 'iCloud is not answering right now.'],
])('a save refused with %j (%i)', async (body, status, message) => {
  // Only the save is refused. The lookup before it finds nothing, so the write gets as far as the
  // main record.
  network(({ url }) =>
    url.pathname.endsWith('/records/modify') ? json(body, status) : json({ records: [] }),
  );
  await expect(icloudAdapter().write('{}')).rejects.toThrow(message);
});
