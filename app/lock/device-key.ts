/** For authenticators without PRF: a key in IndexedDB that the app can use, but whose bytes it can't read. */
import { generateDeviceKey } from '../core/base/crypto';
import { kv } from '../core/store/device';

const NAME = 'lockDeviceKey';

/** Returns null if the key is missing or unreadable and `create` is false. */
export async function deviceKey(create: true): Promise<CryptoKey>;
export async function deviceKey(create?: false): Promise<CryptoKey | null>;
export async function deviceKey(create = false): Promise<CryptoKey | null> {
  const stored = await kv<unknown>('readonly', store => store.get(NAME)).catch(() => null);
  if (stored instanceof CryptoKey) return stored;
  if (!create) return null;
  const key = await generateDeviceKey();
  await kv('readwrite', store => store.put(key, NAME));
  return key;
}

export async function forgetDeviceKey(): Promise<void> {
  try {
    await kv('readwrite', store => store.delete(NAME));
  } catch {
    // The key is useless once the settings no longer hold the copy that it wraps.
  }
}
