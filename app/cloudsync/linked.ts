/** The linked storage, with the full adapter type that core doesn't know. */
import { cloud } from '../core/store/cloud';
import type { StorageAdapter } from './adapter';

export const linkedAdapter = (): StorageAdapter | null => cloud.adapter as StorageAdapter | null;

/** The user can unlink while a request is in flight. Check this after every await, and drop the response if it is false. */
export const stillLinked = (adapter: StorageAdapter): boolean => cloud.adapter === adapter;
