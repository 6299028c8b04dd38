/** The sheets that are fetched on first use, because of the readers that they bring along. */
import type { TimecodeLog } from '../core/store/model';
import { onUse } from '../core/ui/load';
import type { View } from './state';

const loadImport = onUse('the script import', () => import('./script/import-sheet'));

/** Opens the Add script sheet. Without a log, the script gets one of its own. */
export const importScript = async (
  log: TimecodeLog | null,
  file?: File | null,
  options?: { view?: View },
): Promise<void> => (await loadImport())?.openImport(log, file, options);
