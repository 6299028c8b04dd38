/** Hands text to other apps, through the clipboard or the share sheet. */
import { toast } from './messages';

/** Writes to the clipboard and shows one of the two toasts. Returns false if the clipboard is missing or refuses. */
export async function copyText(
  text: string,
  copied = 'Copied',
  refused = 'Select the text and copy it',
): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    toast(copied);
    return true;
  } catch {
    toast(refused);
    return false;
  }
}

/**
 * Opens the share sheet, and calls `copy` where there is none or it fails. Returns false if the user closed the sheet,
 * else whether the text was shared or copied.
 */
export async function shareOrCopy(data: ShareData, copy: () => Promise<boolean>): Promise<boolean> {
  try {
    await navigator.share(data);
    return true;
  } catch (failure) {
    return (failure as Error).name !== 'AbortError' && copy();
  }
}
