/** The catalogue of ways to get paid, with the wording of their settings forms. */
import { PAY_LINK_EXAMPLES } from '../../core/settings';

/** Ways that put a Pay button on the invoice. One that isn't a known service opens the link that the user has typed. */
export type ButtonPayId =
  'paypal' | 'venmo' | 'cashapp' | 'revolut' | 'monzo' | 'upi' | 'stripe' | 'square' | 'wise' | 'link';
/** Ways that put payment instructions on the invoice instead. */
export type InstructionPayId = 'zelle' | 'interac' | 'bank' | 'other';

export interface PayType {
  id: ButtonPayId | InstructionPayId;
  name: string;
  /** The label of the input for the method's `value`. */
  ask?: string;
  placeholder?: string;
  /** Shown when choosing a type, and as the input's hint. */
  blurb: string;
  /** The user can set the Pay button's label. */
  label?: true;
  /** The form asks for the three bank fields instead of a value. */
  fields?: true;
  /** The value is free text of several lines. */
  text?: true;
}

const OTHER: PayType = {
  id: 'other',
  name: 'Other instructions',
  ask: 'What the client should do',
  blurb: 'Cheque, cash, crypto, anything else: plain words on the invoice.',
  text: true,
};

export const PAY_TYPES: readonly PayType[] = [
  {
    id: 'paypal',
    name: 'PayPal',
    ask: 'PayPal.Me username',
    placeholder: 'yourname',
    blurb: 'A Pay button that opens PayPal with the amount filled in.',
  },
  {
    id: 'venmo',
    name: 'Venmo',
    ask: 'Venmo username',
    placeholder: 'yourname',
    blurb: 'A Pay button that opens Venmo with the amount and the invoice number.',
  },
  {
    id: 'cashapp',
    name: 'Cash App',
    ask: '$cashtag',
    placeholder: 'yourname',
    blurb: 'A Pay button that opens Cash App with the amount filled in.',
  },
  {
    id: 'zelle',
    name: 'Zelle',
    ask: 'The email or mobile number enrolled with Zelle',
    blurb: 'Zelle has no payment links, so the invoice says what to send to.',
  },
  {
    id: 'stripe',
    name: 'Stripe payment link',
    ask: 'Payment link',
    placeholder: PAY_LINK_EXAMPLES.stripe,
    blurb:
      'A card payment page from your Stripe dashboard. Let the customer choose the amount, or put {amount} in the link.',
    label: true,
  },
  {
    id: 'square',
    name: 'Square checkout link',
    ask: 'Checkout link',
    placeholder: PAY_LINK_EXAMPLES.square,
    blurb: 'A card payment page from your Square dashboard.',
    label: true,
  },
  {
    id: 'wise',
    name: 'Wise',
    ask: 'Wise payment link',
    placeholder: PAY_LINK_EXAMPLES.wise,
    blurb: 'Your Wise "pay me" link.',
    label: true,
  },
  {
    id: 'revolut',
    name: 'Revolut',
    ask: 'Revolut.me username',
    placeholder: 'yourname',
    blurb: 'A Pay button that opens your Revolut.me page.',
  },
  {
    id: 'monzo',
    name: 'Monzo',
    ask: 'Monzo.me username',
    placeholder: 'yourname',
    blurb: 'A Pay button that opens Monzo.me with the amount and the invoice number.',
  },
  {
    id: 'interac',
    name: 'Interac e-Transfer',
    ask: 'The email or mobile number for e-Transfers',
    blurb: 'Canada. The invoice says what to send to.',
  },
  {
    id: 'upi',
    name: 'UPI',
    ask: 'UPI ID',
    placeholder: 'name@bank',
    blurb: 'India. A Pay button for UPI apps and a QR code with the amount.',
  },
  {
    id: 'bank',
    name: 'Bank transfer',
    blurb:
      'Your account details on the invoice, and a QR code that European banking apps scan to fill in the transfer.',
    fields: true,
  },
  {
    id: 'link',
    name: 'Any other payment page',
    ask: 'Link',
    placeholder: 'https://…',
    blurb: 'Any payment page you have. {amount} and {reference} in the link are filled in.',
    label: true,
  },
  OTHER,
];

/** A type from a newer build is shown as "Other instructions". */
export const typeOf = (id: string | undefined): PayType => PAY_TYPES.find(type => type.id === id) ?? OTHER;
