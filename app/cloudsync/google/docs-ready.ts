/** Kept apart from the picker, so that a caller can decide whether to offer it without loading it. */
import { isApp } from '../../core/native';
import { CLOUD_APPS } from '../../core/settings';

/** In the two shells, Google's sign-in runs outside the page that would hold the picker. */
export const googleDocsReady = (): boolean =>
  !!CLOUD_APPS.google && !!CLOUD_APPS.googlePickerKey && !globalThis.zarnDesktop && !isApp;
