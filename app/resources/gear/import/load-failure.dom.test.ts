import { expect, onTestFinished, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { button, press, toasts } from '../../../../test/dom';
import { db } from '../../../core/store/database';
import { openGearImport } from './sheet';

test('when the Equipment page fails to load, nothing is added and the user is told', async () => {
  const block = async (...urls: string[]): Promise<void> => {
    await cdp().send('Network.setBlockedURLs', { urls });
  };
  await cdp().send('Network.enable');
  await block('*/gear/section.ts*');
  onTestFinished(() => block());

  await openGearImport({ file: new File(['Tripod'], 'kit.txt') });
  await press('Add 1 item to my Equipment');
  await expect
    .poll(toasts)
    .toEqual(['The Equipment page could not be loaded. Check the connection and try again.']);
  await expect.element(button('Add 1 item to my Equipment')).toBeEnabled();
  expect(db.gear).toEqual([]);
});
