/** The switches for the calendar feed file, for the calendar panel to call. */
import { cloud } from '../core/store/cloud';
import { changeSetting, emit } from '../core/store/database';
import { lsSet } from '../core/store/device';
import { FEED_NAME } from './adapter';
import { sync } from './engine';
import { isFile } from './file';
import { keepFile } from './kept-files';
import { linkedAdapter, stillLinked } from './linked';
import { pickNewFeed } from './pickers';
import { writeFeed } from './side-files';

/** The switch is part of the database, so it reaches every device. Switching off leaves the written file in place. */
export async function setFeed(on: boolean): Promise<void> {
  if (on) await linkedAdapter()?.enableFeed?.();
  changeSetting('calSync', link => void (link.feed = on));
  if (on) await sync();
}

/** Lets the user pick a feed file beside the linked local file. */
export async function createFeedFile(): Promise<void> {
  const adapter = linkedAdapter();
  if (!isFile(adapter)) return;
  const handle = await pickNewFeed();
  await keepFile('auxHandle', handle);
  adapter.aux = handle;
  cloud.auxName = handle.name;
  await sync();
  await writeFeed(adapter);
}

/** Shares the feed file, and returns the address that calendar apps can subscribe to. */
export async function feedLink(): Promise<string> {
  const adapter = linkedAdapter();
  if (!adapter?.shareLink) throw new Error('No link for this storage');
  await sync();
  await writeFeed(adapter);
  const address = await adapter.shareLink(FEED_NAME);
  if (stillLinked(adapter)) {
    cloud.feedUrl = address;
    lsSet('huvo-feed-url', address);
    emit();
  }
  return address;
}
