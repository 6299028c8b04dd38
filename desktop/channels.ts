/** Answers the page bridge's requests, if they come from a page of the app. */
import type { Addresses } from './addresses';
import type { ElectronParts } from './runtime';

/** @param refusal What a foreign page gets. Without it, the request fails. */
export type HandleRequest = (
  channel: string,
  work: (argument: unknown) => unknown,
  refusal?: unknown,
) => void;

export const channels =
  ({ ipcMain }: Pick<ElectronParts, 'ipcMain'>, { isOurs }: Addresses): HandleRequest =>
  (channel, work, refusal) =>
    ipcMain.handle(channel, ({ senderFrame }, argument: unknown) => {
      // The frame is null if it has navigated away since.
      if (isOurs(senderFrame?.url)) return work(argument);
      if (refusal === undefined) throw new Error('This page may not use the desktop app');
      return refusal;
    });
