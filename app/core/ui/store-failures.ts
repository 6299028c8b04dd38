import { onStoreFailure } from '../store/failures';
import { announce, toast } from './messages';

/** Shows the store's failures as toasts. Returns a function that stops it. */
export const showStoreFailures = (): (() => void) =>
  onStoreFailure(({ code, message }) => {
    toast(message);
    if (code === 'unsaved') announce(message);
  });
