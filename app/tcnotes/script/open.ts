/** The entry point to the script import, which loads lazily because the script readers are large. */
import type { TimecodeLog } from '../../core/store/model';
import { onUse } from '../../core/ui/load';
import type { LogView } from '../state';

const loadSheet = onUse('the script import', () => import('./import-sheet'));

/**
 * @param log without one, the script gets a log of its own
 * @param file a file to read at once
 * @param options.view the view that the log then shows
 */
export const importScript = async (
  log: TimecodeLog | null,
  file?: File | null,
  options?: { view?: LogView },
): Promise<void> => (await loadSheet())?.openImport(log, file, options);
