/** The one way the app hands a finished file to the person. */
import { h } from '../base/element';
import { reason } from '../base/text';
import { files, isApp, type FileData } from '../native';
import { toast } from './messages';

/** The browser reads a download some time after it was asked for. */
const READ_BY = 60_000;

export function download(file: File): void {
  const href = URL.createObjectURL(file);
  h('a', { href, download: file.name }).click();
  setTimeout(() => URL.revokeObjectURL(href), READ_BY);
}

/** Gives whether the file was saved, shared or downloaded: false when the person closed the sheet, or was told why not. */
export async function saveOrShare(data: FileData, name: string, type: string): Promise<boolean> {
  if (isApp)
    try {
      return await files.save(name, data, type);
    } catch (failure) {
      toast(`Could not save: ${reason(failure)}`);
      return false;
    }
  const file = new File([data], name, { type });
  if (navigator.canShare?.({ files: [file] }))
    try {
      await navigator.share({ files: [file], title: name });
      return true;
    } catch (failure) {
      if ((failure as Error).name === 'AbortError') return false;
      // Offered and refused all the same, as for a kind of file that no app here takes.
    }
  download(file);
  return true;
}
