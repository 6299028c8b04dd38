/** Keeps the copy in the user's private CloudKit database. That has no public links, so there is no calendar feed. */
import { setWho } from '../account';
import { COPY_NAME, parse, type StorageAdapter } from '../adapter';
import { icloudSignIn } from './auth';
import { ckGet, ckPut } from './files';
import { ckZone } from './records';
import { serialQueue } from './request';
import { endSession, hasSession } from './session';

/** An operation takes several requests. Without this queue, a read could meet pieces that a write has just deleted. */
const ckSerial = serialQueue();

export const icloudAdapter = (): StorageAdapter => ({
  id: 'icloud',
  label: 'iCloud',
  where: 'a private Zarn space in your iCloud (not a file in iCloud Drive)',
  async ready(ask) {
    if (ask && !hasSession()) await icloudSignIn();
    return hasSession();
  },
  read: async () => parse(await ckSerial(() => ckGet(COPY_NAME))),
  write: text => ckSerial(() => ckPut(COPY_NAME, text)),
  writeExtra: (name, text) => ckSerial(() => ckPut(name, text)),
  readExtra: name => ckSerial(() => ckGet(name)),
  erase: () => ckSerial(() => ckZone('delete')),
  signOut() {
    endSession();
    setWho('');
  },
});
