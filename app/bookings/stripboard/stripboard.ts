/** Everything of the stripboard that is fetched on first use, in one piece. */
export { stripboardPage } from './page';
export { openShotImport } from './shot-import-sheet';
