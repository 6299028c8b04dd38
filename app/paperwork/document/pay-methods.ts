/** The user's ways to get paid, and the plain payment instructions they put on an invoice. */
import { joinWithDots } from '../../core/base/text';
import type { LegacyPayFields, PayMethod } from '../../core/store/model';
import type { InstructionPayId } from './pay-types';

/** Either the billing settings (`payMethods`) or a snapshot's `pay` (`methods`). */
export interface PayRecord extends LegacyPayFields {
  methods?: readonly PayMethod[];
  payMethods?: readonly PayMethod[] | null;
  /** The user's own words on how to pay. */
  payment?: string;
}

export const trimmed = (value: string | undefined): string => (value ?? '').trim();

/** Returns the payment methods. Older records have one field per method, used only if no list was ever stored. */
export function methodsOf(pay: PayRecord): readonly PayMethod[] {
  const list = pay.methods ?? pay.payMethods;
  if (list) return list;
  const { accountName = '', iban = '', bic = '' } = pay;
  const methods: PayMethod[] = [
    { type: 'paypal', value: pay.paypalMe },
    { type: 'venmo', value: pay.venmo },
    { type: 'cashapp', value: pay.cashtag },
    { type: 'link', value: pay.payLink, label: pay.payLinkLabel ?? '' },
    { type: 'upi', value: pay.upi },
  ].filter(({ value }) => trimmed(value));
  if (trimmed(accountName + iban + bic)) methods.push({ type: 'bank', accountName, iban, bic });
  return methods;
}

/** One line for the settings list. */
export const summaryOf = ({ type, accountName, iban, bic, label, value }: PayMethod): string =>
  joinWithDots(...(type === 'bank' ? [accountName, iban, bic] : [label, value]).map(trimmed));

/** Instructions for the methods that have no link, then the user's free text. */
export const payTexts = (pay: PayRecord): string[] =>
  [
    ...methodsOf(pay).flatMap(method => INSTRUCTIONS.get(method.type ?? '')?.(method) ?? []),
    trimmed(pay.payment),
  ].filter(Boolean);

const line = (caption: string, value: string | undefined): string =>
  trimmed(value) && caption + trimmed(value);

const INSTRUCTIONS = new Map(
  Object.entries({
    zelle: ({ value }) => [line('Zelle: ', value)],
    interac: ({ value }) => [line('Interac e-Transfer to ', value)],
    other: ({ value }) => [trimmed(value)],
    bank: ({ accountName, iban, bic }) => [
      line('Account name: ', accountName),
      line('IBAN / account: ', iban),
      line('BIC / SWIFT / sort code: ', bic),
    ],
  } satisfies Record<InstructionPayId, (method: PayMethod) => string[]>),
);
