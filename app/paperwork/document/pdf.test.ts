/*
 * Makes a real PDF from the invoice fixture and reads it back with `pdfinfo`, so the links are
 * checked as a PDF reader finds them.
 */
import { expect, test } from 'vitest';
import { pdfPages, runOnPdf } from '../../../test/pdf';
import { makePdf } from '../../formats/pdf/make';
import { INVOICE } from './fixtures/invoice';
import { pdfDocument } from './pdf';

test('every line of a Pay address opens the whole address', () => {
  const page = `https://pay.example/${'x'.repeat(120)}`;
  // The last address is over 4,000 characters long. It may neither add a page nor appear among the
  // links expected below.
  const methods = [
    { type: 'paypal', value: 'zoe' },
    { type: 'link', value: `${page}/(é)?sum={amount}&ref={reference}` },
    { type: 'link', value: `https://pay.example/${'{reference}'.repeat(400)}` },
  ];
  const pdf = makePdf(pdfDocument({ ...INVOICE, pay: { methods } }));
  expect(pdfPages(pdf)).toHaveLength(1);
  const wrapped = `${page}/(%c3%a9)?sum=1539.00&ref=INV%2F0007`;
  expect(runOnPdf(pdf, 'pdfinfo', file => ['-url', file]).match(/https:\S+/g)).toEqual([
    'https://paypal.me/zoe/1539.00GBP',
    // The label, then the address on two lines.
    ...Array<string>(3).fill(wrapped),
  ]);
});
