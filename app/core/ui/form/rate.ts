/** What a person charges, in a form: an amount, and what it is for. */
import { hasUnit, keepTypedRate, rateValues, typedRateHint, type Rated } from '../../base/rates';
import type { Field } from './field';

/**
 * @param hint what the rate is used for, shown under the pair
 */
export const rateFields = (record: Rated | undefined, hint: string): Field<'rate' | 'rateUnit'>[] => [
  {
    key: 'rate',
    label: 'Rate',
    type: 'number',
    min: 0,
    step: 'any',
    placeholder: 'e.g. 450',
    half: true,
  },
  {
    key: 'rateUnit',
    label: 'Per',
    type: 'select',
    half: true,
    options: [
      ['day', 'Day'],
      ['hour', 'Hour'],
    ],
    hint: typedRateHint(record) + hint,
  },
];

/**
 * Goes with those fields: a rate that was typed before rates had a unit counts as it was read from now on.
 * @param before the record as it was stored: what the person left alone is read from there, not from the form, which may
 * have been open while it changed
 */
export function tidyRate(record: Rated, before: Rated = {}): void {
  if (hasUnit(before)) return;
  const read = rateValues(before);
  const rate = record.rate === before.rate ? read.rate : record.rate;
  const rateUnit = record.rateUnit === before.rateUnit ? read.rateUnit : record.rateUnit;
  delete record.rateUnit;
  Object.assign(record, keepTypedRate(before, { ...record, rate, rateUnit }));
}
