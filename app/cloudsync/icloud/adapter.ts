/** Keeps the copy in the user's private CloudKit database. That has no public links, so there is no calendar feed. */
import { setWho } from '../account';
import { COPY_NAME, parse, type StorageAdapter } from '../adapter';
import { icloudSignIn } from './auth';
import { ckGet, ckPut, ckVersion } from './files';
import { ckZone } from './records';
import { serialQueue } from './request';
import { endSession, hasSession } from './session';

/** An operation takes several requests. Without this queue, a read could meet pieces that a write has just deleted. */
const ckSerial = serialQueue();

export function icloudAdapter(): StorageAdapter {
  /** The version that was read or written last. Null if there was no copy, undefined if that is unknown. */
  let version: string | null | undefined;

  return {
    id: 'icloud',
    label: 'iCloud',
    kind: 'iCloud',
    where: 'a private Zarn space in your iCloud (not a file in iCloud Drive)',
    async ready(ask) {
      if (ask && !hasSession()) await icloudSignIn();
      return hasSession();
    },
    signInIsUnproven: true,
    async read() {
      const file = await ckSerial(() => ckGet(COPY_NAME));
      version = file && file.version;
      return parse(file?.text);
    },
    async write(text) {
      version = await ckSerial(() => ckPut(COPY_NAME, text, version));
    },
    hasChanged: async () => !version || (await ckSerial(() => ckVersion(COPY_NAME))) !== version,
    async writeExtra(name, text) {
      await ckSerial(() => ckPut(name, text));
    },
    readExtra: async name => (await ckSerial(() => ckGet(name)))?.text ?? null,
    erase: () => ckSerial(() => ckZone('delete')),
    signOut() {
      endSession();
      setWho('');
    },
  };
}
