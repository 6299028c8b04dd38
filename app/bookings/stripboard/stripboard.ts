/** Everything of the stripboard that is fetched on first use, in one piece. */
export { openShotImport } from './shot-import-sheet';
