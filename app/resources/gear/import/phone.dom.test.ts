import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { button, press } from '../../../../test/dom';
import { openGearImport } from './sheet';

// The shell puts its bridge on the page before any script runs.
const { picker } = await vi.hoisted(async () => {
  const { standInPhone } = await import('../../../core/fixtures/phone-shell');
  const phone = standInPhone();
  Object.assign(globalThis, { zarnPhone: phone.shell });
  return { picker: phone.services.DocumentPicker };
});

test('in the phone shell, the file comes from the phone’s picker', async () => {
  await openGearImport();
  picker.open.mockRejectedValueOnce(new Error('No access'));
  await press('📄 Choose a file');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not open the file: No access');

  picker.open.mockResolvedValueOnce({ name: 'kit.csv', data: btoa('Item,Qty\nStand,2') });
  await press('📄 Choose a file');
  await expect.element(button('Add 1 item to my Equipment')).toBeEnabled();
  expect(picker.open).toHaveBeenLastCalledWith({ types: ['csv', 'xlsx', 'tsv', 'txt', 'xls'] });
});
