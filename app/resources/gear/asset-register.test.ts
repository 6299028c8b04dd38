/*
 * Checks the equipment register as CSV text: its columns, row order, sums and quoting. `rows`
 * verifies the byte order mark at the start and then splits the text into lines, so the
 * expectations are whole rows, with the headings first and the total last.
 */
import { expect, test } from 'vitest';
import { blank, type GearItem } from '../../core/store/model';
import { assetRegister } from './asset-register';

const { profile } = blank();
const HEADINGS =
  '"Item","Category","Serial number","Where","Quantity","Value each ($)","Total ($)","Purchased","Warranty until","Firmware","Last service","Notes"';

/**
 * Rows end in CRLF, so a bare line feed within a note doesn't split its row.
 */
const rows = (gear: readonly GearItem[], of = profile): string[] => {
  const text = assetRegister(gear, of);
  expect(text.startsWith('\uFEFF')).toBe(true);
  return text.slice(1).split('\r\n');
};

// An item without a category comes first, and a blank quantity counts as 1. The last service is
// the newest check or service, here 2026-03-01; the later repair is ignored. Three times 0.1 must
// appear as 0.3, without the floating-point remainder.
test('items are sorted by category and name, with their value and last service date', () => {
  const [headings, ...items] = rows([
    {
      id: 'c',
      name: 'Rode "NTG"',
      category: 'Audio',
      qty: 3,
      value: 0.1,
      notes: 'In the\nblue bag',
      log: [
        { id: '1', date: '2026-03-01', kind: 'check' },
        { id: '2', date: '2025-11-30', kind: 'service' },
        { id: '3', date: '2026-05-01', kind: 'repair' },
      ],
    },
    { id: 'a', name: 'Mixer', category: 'Audio', value: 0.2, serial: 'MX-1', purchased: '2024-01-02' },
    { id: 'b', name: 'Spare', value: '', qty: '' },
  ]);
  expect(headings).toBe(HEADINGS);
  expect(items.slice(0, 3)).toEqual([
    '"Spare","","","","1","","","","","","",""',
    '"Mixer","Audio","MX-1","","1","0.2","0.2","2024-01-02","","","",""',
    '"Rode ""NTG""","Audio","","","3","0.1","0.3","","","","2026-03-01","In the\nblue bag"',
  ]);
  expect(items[3]).toMatch(/^"","","","","","Total","0\.5","","","","","Zarn asset register, [^,"]+"$/);
});

// Cells starting with =, @, + or - get a leading apostrophe, and that includes negative numbers
// such as -5. Quotes inside a cell are doubled as well.
test('no cell can run as a spreadsheet formula', () => {
  const [headings, item, total] = rows(
    [{ id: 'a', name: '=HYPERLINK("http://x")', serial: '@1', location: '+44', value: -5 }],
    { ...profile, currency: '€', business: 'Harbour Films' },
  );
  expect(headings).toContain('"Value each (€)","Total (€)"');
  expect(item).toBe(`"'=HYPERLINK(""http://x"")","","'@1","'+44","1","'-5","'-5","","","","",""`);
  expect(total).toMatch(/, Harbour Films"$/);
});

test('without equipment there are the headings and a total of 0', () => {
  const all = rows([]);
  expect(all).toHaveLength(2);
  expect(all[1]).toContain('"Total","0"');
});
