/** A database file that the user picked in a folder which another program syncs. */
import { parse, UnreadCopy, type StorageAdapter } from './adapter';

/** The permission methods of the File System Access API, which TypeScript's DOM types lack. */
export interface PickedFile extends FileSystemFileHandle {
  queryPermission(options: { mode: 'readwrite' }): Promise<PermissionState>;
  requestPermission(options: { mode: 'readwrite' }): Promise<PermissionState>;
}

interface FileAdapter extends StorageAdapter {
  id: 'file';
  handle: PickedFile;
  /** The calendar feed file. It is replaced when the user picks one later. */
  aux: PickedFile | null;
}

const READ_WRITE = { mode: 'readwrite' } as const;

export const isFile = (adapter: { id: string } | null): adapter is FileAdapter => adapter?.id === 'file';

const WRONG_FILE = 'Tap Disconnect, then open the right file or create a new one';

export function fileAdapter(handle: PickedFile, aux: PickedFile | null = null): FileAdapter {
  /** The file as it was read or written last. Another program may replace it at any time. */
  let seen: File | undefined;

  const adapter: FileAdapter = {
    id: 'file',
    label: handle.name,
    kind: 'a file on this device',
    ready: async ask =>
      (await isGranted(handle)) || (ask && (await handle.requestPermission(READ_WRITE)) === 'granted'),
    async read() {
      seen = await handle.getFile();
      return parse(await seen.text(), WRONG_FILE);
    },
    async write(text) {
      if (seen && !isSame(seen, await handle.getFile())) throw new UnreadCopy();
      await writeFile(handle, text);
      seen = await handle.getFile();
    },
    async writeAux({ text }) {
      // A sync runs without a user gesture, so it can't ask for a lapsed permission.
      if (adapter.aux && (await isGranted(adapter.aux))) await writeFile(adapter.aux, text);
    },
    handle,
    aux,
  };
  return adapter;
}

const isSame = (a: File, b: File): boolean => a.lastModified === b.lastModified && a.size === b.size;

/** The browser replaces the file only when the stream closes, so an interrupted write leaves the old content. */
export async function writeFile(handle: FileSystemFileHandle, text: string): Promise<void> {
  const stream = await handle.createWritable();
  await stream.write(text);
  await stream.close();
}

const isGranted = async (handle: PickedFile): Promise<boolean> =>
  (await handle.queryPermission(READ_WRITE)) === 'granted';
