import { linkOrUndo } from '../linking';
import type { StorageProvider } from '../provider';
import { signIn } from '../registrations';
import { icloudAdapter } from './adapter';
import { icloudFinish } from './auth';

const ICLOUD_SUB =
  'Sign in with your Apple ID and tick “Keep me signed in”: Apple then asks again about every two weeks. Uses a little of your iCloud storage.';

export const connectIcloud = (): Promise<void> => linkOrUndo(icloudAdapter());

export const icloud: StorageProvider = {
  id: 'icloud',
  name: 'iCloud',
  icon: '☁️',
  createAdapter: icloudAdapter,
  signIn: {
    line: ICLOUD_SUB,
    isAvailable: () => signIn.available('icloud'),
    connect: connectIcloud,
    finish: icloudFinish,
  },
};
