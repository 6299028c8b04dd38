/** The handles of a linked local file and its feed file. IndexedDB keeps them across restarts. */
import { cloud } from '../core/store/cloud';
import { kv } from '../core/store/device';
import type { PickedFile } from './file';

type HandleKey = 'fileHandle' | 'auxHandle';

export const keptFile = async (key: HandleKey): Promise<PickedFile | undefined> =>
  cloud.supported ? kv<PickedFile>('readonly', store => store.get(key)) : undefined;

export async function keepFile(key: HandleKey, handle: PickedFile): Promise<void> {
  await kv('readwrite', store => store.put(handle, key));
}

export async function forgetFiles(): Promise<void> {
  if (!cloud.supported) return;
  await kv('readwrite', store => {
    store.delete('auxHandle');
    store.delete('fileHandle');
  });
}
