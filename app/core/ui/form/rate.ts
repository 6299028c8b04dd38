/** What a person charges, in a form: an amount, and what it is for. */
import { typedRateHint, type Rated } from '../../base/rates';
import type { Field } from './field';

/**
 * @param hint what the rate is used for, told under the amount
 */
export const rateFields = (record: Rated | undefined, hint: string): Field<'rate' | 'rateUnit'>[] => [
  {
    key: 'rate',
    label: 'Rate',
    type: 'number',
    min: 0,
    step: 'any',
    placeholder: 'e.g. 450',
    hint: typedRateHint(record) + hint,
  },
  {
    key: 'rateUnit',
    label: 'Per',
    type: 'select',
    options: [
      ['day', 'Day'],
      ['hour', 'Hour'],
    ],
  },
];
