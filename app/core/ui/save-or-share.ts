/** Delivers a finished file to the user by saving, sharing or downloading it. */
import { download } from '../base/download';
import { reason } from '../base/text';
import { files, isApp, type FileData } from '../native';
import { toast } from './messages';

/** The outcome of sharing a file. "stopped" means that the user closed the share sheet, or was shown why sharing failed. */
export type ShareResult = 'shared' | 'downloaded' | 'stopped';

/** Returns false if the user cancelled, or if it failed and an error was shown. */
export async function saveOrShare(data: FileData, name: string, type: string): Promise<boolean> {
  if (isApp)
    try {
      return await files.save(name, data, type);
    } catch (failure) {
      toast(`Could not save: ${reason(failure)}`);
      return false;
    }
  return (await shareInBrowser(new File([data], name, { type }), { title: name })) !== 'stopped';
}

/**
 * Offers a file to the share sheet, and downloads it where there is none. Unlike `saveOrShare`, it uses the share sheet in
 * the phone shell too: it is for files that are meant for another app or person.
 * @param saved the toast after a download, which is otherwise easy to miss
 */
export async function shareOrDownload(
  file: File,
  { title = file.name, text, saved }: { title?: string; text?: string; saved?: string } = {},
): Promise<ShareResult> {
  if (files.canShareFiles())
    try {
      return (await files.share(file.name, file, file.type, { title, text })) ? 'shared' : 'stopped';
    } catch (failure) {
      toast(`Could not share: ${reason(failure)}`);
      return 'stopped';
    }
  const result = await shareInBrowser(file, { title, ...(text && { text }) });
  if (result === 'downloaded' && saved) toast(saved);
  return result;
}

async function shareInBrowser(file: File, details: ShareData): Promise<ShareResult> {
  if (navigator.canShare?.({ files: [file] }))
    try {
      await navigator.share({ files: [file], ...details });
      return 'shared';
    } catch (failure) {
      if ((failure as Error).name === 'AbortError') return 'stopped';
      // `canShare` can say yes to a file type that `share` then refuses, so fall back to a download.
    }
  download(file);
  return 'downloaded';
}
