/** The names for how a payment arrived. */
import { typeOf } from '../document/pay-types';
import { payMethods } from './billing';

/** Older payments have one of these codes instead of a name. */
const OLD_CODES = new Map(
  Object.entries({
    transfer: 'Bank transfer',
    paypal: 'PayPal',
    venmo: 'Venmo',
    cashapp: 'Cash App',
    link: 'Online payment',
    upi: 'UPI',
    card: 'Card',
    cash: 'Cash',
    cheque: 'Cheque',
    other: 'Other',
  }),
);

export const methodLabel = (method = ''): string => OLD_CODES.get(method) ?? method;

/** The user's own ways to get paid come first. */
export const methodNames = (): string[] => [
  ...new Set([
    ...payMethods().map(({ type }) => typeOf(type).name),
    'Bank transfer',
    'Card',
    'Cash',
    'Cheque',
    'Other',
  ]),
];
