/** The browser's file pickers. They exist only where `cloud.supported` is true, and reject with AbortError when cancelled. */
import { COPY_NAME, FEED_NAME } from './adapter';
import type { PickedFile } from './file';

interface FileType {
  description: string;
  accept: Record<string, string[]>;
}

declare global {
  // TypeScript's DOM types lack these, because only Chromium has them.
  function showSaveFilePicker(options: { suggestedName: string; types: FileType[] }): Promise<PickedFile>;
  function showOpenFilePicker(options: { multiple: false; types: FileType[] }): Promise<[PickedFile]>;
}

const DATABASE_TYPE = { description: 'Zarn database', accept: { 'application/json': ['.json'] } };
const FEED_TYPE = { description: 'Calendar feed', accept: { 'text/calendar': ['.ics'] } };

export const pickNewDatabase = (): Promise<PickedFile> =>
  showSaveFilePicker({ suggestedName: COPY_NAME, types: [DATABASE_TYPE] });

export const pickExistingDatabase = async (): Promise<PickedFile> =>
  (await showOpenFilePicker({ multiple: false, types: [DATABASE_TYPE] }))[0];

export const pickNewFeed = (): Promise<PickedFile> =>
  showSaveFilePicker({ suggestedName: FEED_NAME, types: [FEED_TYPE] });
