/** The form fields for a rate: an amount and its unit. */
import type { Child } from '../../base/element';
import { hasUnit, keepTypedRate, rateValues, typedRateHint, type Rated } from '../../base/rates';
import type { Field } from './field';

/**
 * @param hint what the rate is used for, shown under the pair
 */
export const rateFields = (record: Rated | undefined, hint: Child): Field<'rate' | 'rateUnit'>[] => [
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
    hint: [typedRateHint(record), hint],
  },
];

/**
 * Converts an old free-text rate to an amount and a unit when the form is saved.
 * @param before the stored record; fields that the user didn't edit are read from it, because the form may be stale
 */
export function tidyRate(record: Rated, before: Rated = {}): void {
  if (hasUnit(before)) return;
  const read = rateValues(before);
  const rate = record.rate === before.rate ? read.rate : record.rate;
  const rateUnit = record.rateUnit === before.rateUnit ? read.rateUnit : record.rateUnit;
  delete record.rateUnit;
  Object.assign(record, keepTypedRate(before, { ...record, rate, rateUnit }));
}
