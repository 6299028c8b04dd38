/** The app's own payment terms. They follow the due date until the user words them differently. */
import { count } from '../../core/base/text';

const STANDARD = /^Payment (within \d+ days? of the invoice date|on receipt of the invoice)\.$/;

export const isStandardTerms = (terms = ''): boolean => STANDARD.test(terms.trim());

export const standardTerms = (days: number): string =>
  days > 0
    ? `Payment within ${count(days, 'day')} of the invoice date.`
    : 'Payment on receipt of the invoice.';
