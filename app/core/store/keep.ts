/** Asks the browser not to delete the data when the device runs out of space. */
import { PERSISTENCE_ASKED } from '../keys';
import { isApp } from '../native';
import { displayMode, inWebKit } from '../platform';
import { db, subscribe } from './database';
import { lsGet, lsSet } from './device';

/**
 * Whether the browser deletes the data of a website that wasn't visited on seven days of use. Safari does. An app on
 * the Home Screen or in the Dock keeps its data.
 */
export const deletesUnvisited = (): boolean => inWebKit() && !isApp && displayMode() === 'browser';

const hasData = (): boolean => Object.values(db).some(value => Array.isArray(value) && value.length > 0);

/** Firefox shows the user a question, so it is asked only once. Other browsers decide by how much the app is used. */
const showsQuestion = (): boolean => CSS.supports('-moz-appearance', 'none');

async function ask(): Promise<void> {
  // `navigator.storage` is undefined on plain http and in old web views.
  if (!navigator.storage?.persist || (await navigator.storage.persisted())) return;
  if (showsQuestion() && lsGet(PERSISTENCE_ASKED)) return;
  if (showsQuestion()) lsSet(PERSISTENCE_ASKED, '1');
  await navigator.storage.persist();
}

/** Asks as soon as the database holds any records. */
export function keepData(): void {
  if (hasData()) return void ask().catch(console.warn);
  const stop = subscribe(() => {
    if (!hasData()) return;
    stop();
    void ask().catch(console.warn);
  });
}
