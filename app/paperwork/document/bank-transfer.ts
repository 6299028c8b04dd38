/** The text of the QR code that European banking apps scan to fill in a SEPA transfer (EPC069-12, version 002). */
import { amountStr, type PayContext } from './pay-links';
import { methodsOf, trimmed, type PayRecord } from './pay-methods';

/** Checks the form and the ISO 13616 check digits. Spaces and case don't matter. */
export function isIban(text: string | undefined): boolean {
  const iban = compact(text);
  if (!/^[A-Z]{2}\d{2}[A-Z\d]{11,30}$/.test(iban)) return false;
  const digits = (iban.slice(4) + iban.slice(0, 4)).replace(/[A-Z]/g, letter => String(parseInt(letter, 36)));
  return BigInt(digits) % 97n === 1n;
}

/** Returns "" unless the first bank account is an IBAN: no banking app could use a code for any other number. */
export function epcPayload(pay: PayRecord, { amount = 0, code, reference }: PayContext): string {
  const bank = methodsOf(pay).find(({ type }) => type === 'bank') ?? pay;
  if (!isIban(bank.iban)) return '';
  const bic = compact(bank.bic);
  return [
    'BCD',
    '002',
    '1', // UTF-8
    'SCT',
    /^([A-Z\d]{8}|[A-Z\d]{11})$/.test(bic) ? bic : '',
    field(bank.accountName, 70) || 'Payee',
    compact(bank.iban),
    // The format knows only euros. Without an amount, the banking app asks for one.
    code === 'EUR' && amount > 0 ? `EUR${amountStr(amount)}` : '',
    '', // purpose
    '', // structured reference
    field(reference, 140),
  ].join('\n');
}

const compact = (text: string | undefined): string => (text ?? '').replace(/\s/g, '').toUpperCase();

/** Fields are identified by line number, so a line break in a name would put other text in the IBAN's place. */
const field = (text: string | undefined, maxLength: number): string =>
  trimmed(text)
    .replace(/[\r\n]+/g, ' ')
    .slice(0, maxLength)
    .replace(/\p{Surrogate}/gu, '');
