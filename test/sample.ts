/** The app's sample data, for a journey's device to start with. */
import { loadSample } from '../app/backups/sample/load';
import { db, replace, setSealed } from '../app/core/store/database';
import { blank } from '../app/core/store/model';

export function sampleData(): typeof db {
  // Node has no localStorage, and a sealed store doesn't write to it.
  setSealed(true);
  replace(blank());
  loadSample();
  return db;
}
