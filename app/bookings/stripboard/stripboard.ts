/** The stripboard's lazily loaded chunk. */
export { stripboardPage } from './page';
export { openShotImport } from './shot-import-sheet';
