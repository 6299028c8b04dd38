import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { find, press, texts } from '../../../../test/dom';
import { h } from '../../../core/base/element';
import { changePart, subscribe } from '../../../core/store/database';
import type { Booking, Database } from '../../../core/store/model';
import '../../../styles.css';
import { docFor, job, storeJob } from '../fixtures/job';
import { budgetCsv, fillBudget } from './budget';
import { budgetBlock } from './budget-block';

let stop: () => void;
afterEach(() => {
  stop();
  vi.restoreAllMocks();
});

function show(fields: Partial<Booking>, rest?: Partial<Database>): void {
  const holder = h('div', null, budgetBlock(storeJob(fields, rest)));
  document.body.replaceChildren(holder);
  stop = subscribe(() => holder.replaceChildren(budgetBlock(job())));
}

const LINES = [
  { id: 'a', cat: 'Travel', desc: '=Van', qty: 3, unit: 'person', rate: 0.335 },
  { id: 'b', cat: 'Crew', desc: 'Gaffer', qty: 2, unit: 'day', rate: 300, actual: 700, supplier: 'Ana' },
  { id: 'c', cat: 'Crew', desc: 'Favour', qty: 1, unit: 'half day', rate: 50, actual: 0 },
];

test('actual costs replace estimates in the forecast and the margin, and the spreadsheet agrees', () => {
  show({ budget: { lines: LINES }, quote: docFor(1000, { taxRate: 20 }) });
  expect(texts('dd')).toEqual(['$651.01', '$700.00', '$1.01']);
  expect(texts('.bk-budget > p')).toEqual([
    'Expected total cost, with the actual costs so far: $701.01 ($50.00 over the estimate).',
    'Quoted to the client: $1,000.00 before tax. Left for you after costs: $298.99 (30%).',
  ]);
  expect([texts('.warn').length, texts('.over')]).toEqual([1, ['actual $700.00']]);
  expect(texts('.budget-what small')).toEqual([
    '2 days × $300.00 · Ana',
    '1 half day × $50.00',
    '3 people × $0.34',
  ]);
  expect(budgetCsv(job()).split('\r\n').slice(1)).toEqual([
    '"Crew","Gaffer","2","day","300","600.00","700.00","Ana"',
    '"Crew","Favour","1","half day","50","50.00","0.00",""',
    `"Other","'=Van","3","person","0.335","1.01","",""`,
    '"Total","","","","","651.01","700.00",""',
  ]);
});

test('filling again brings back neither a deleted line nor an edited one, and an edit keeps other changes', async () => {
  show(
    {
      crew: ['ana'],
      hires: [{ id: 'h', name: 'Bo', role: 'Grip', rate: 20, rateUnit: 'hour', days: 2 }],
      rentals: [{ id: 'r', item: 'Dolly', from: 'Grips', cost: '$120' }],
      licences: [{ id: 'l', kind: 'Music', title: 'Theme', cost: 'free' }],
    },
    { crew: [{ id: 'ana', name: 'Ana', rate: 55, rateUnit: 'hour' }] },
  );
  await press(/Fill from booking/);
  expect(job().budget?.lines?.map(({ cat, desc, qty, rate }) => [cat, desc, qty, rate])).toEqual([
    ['Crew', 'Ana — check the hours', 10, 55],
    ['Crew', 'Bo (Grip) — hired, check the hours', 20, 20],
    ['Equipment hire', 'Dolly — Grips', 1, 120],
    ['Music & licences', 'Music: Theme', 1, ''],
  ]);

  find('summary').click();
  await press(/^Ana/);
  await page.getByLabelText('Quantity').fill('');
  changePart('job', 'budget', budget => {
    budget!.lines![0]!.actual = 60;
    return budget!;
  });
  await press('Save');
  expect(job().budget?.lines?.[0]).toMatchObject({ qty: 1, actual: 60, src: 'crew:ana' });

  vi.spyOn(window, 'confirm').mockReturnValue(true);
  await press(/^Bo/);
  await press('Delete');
  await expect.poll(() => job().budget?.lines?.length).toBe(3);
  expect(fillBudget(job())).toBe(0);
});
