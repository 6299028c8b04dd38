/*
 * Checks how rates are read from free text, shown, and saved again. The parsing tables come first,
 * since the record functions fall back on the parser when a rate has no usable unit. The last
 * group follows a typed rate through saving the form, where its text must survive either as the
 * rate itself or as a line in the notes.
 */
import { describe, expect, test } from 'vitest';
import { effort } from '../../../test/effort';
import {
  hasUnit,
  keepTypedRate,
  money,
  parseRate,
  personRate,
  rateText,
  typedRate,
  typedRateHint,
} from './rates';

// The optional non-digit allows for the grouping mark of whichever locale runs the test. An empty
// string counts as zero, but null and undefined show a dash.
test.each([
  [1234.5, /^\$1\D?235$/],
  ['', /^\$0$/],
  [-40, /^\$-40$/],
  [-0.2, /^\$0$/],
  [undefined, /^—$/],
  [null, /^—$/],
  ['four', /^—$/],
])('%j is shown as money', (amount, text) => expect(money(amount)).toMatch(text));

describe('a rate typed as free text', () => {
  test.each([
    ['450', 450],
    ['$500/day, OT $60/hr', 500],
    ['OT $60/hr, $500 per day', 500],
    ['$60/hr, then 500', 500],
    ['1.200,50 €', 1200.5],
    ['1,200 a day', 1200],
    ['12 345.5', 12345.5],
    ['12.345', 12345],
    ['12.5', 12.5],
    ['$1k/day', 1000],
    ['1.5K', 1500],
    ['2 days at 450', 450],
    ['3 people at 200/day', 200],
    ['450 daily', 450],
    ['£1,500/wk or £400/d', 400],
  ])('%s', (text, amount) => expect(parseRate(text)).toEqual({ amount, hourly: false }));

  test.each([
    ['£55 an hour', 55],
    ['$60/hr', 60],
    ['60 hourly', 60],
    ['55 €/hour', 55],
    ['1 200 kr per hour', 1200],
  ])('%s', (text, amount) => expect(parseRate(text)).toEqual({ amount, hourly: true }));

  // A weekly price is recognised but not converted, a bare "5 days" is a count, and 400 nines
  // overflow to Infinity, which is refused.
  test.each(['', 'ask', '10hr day', '1,200 per week', '1,200 € per week', '5 days', '9'.repeat(400)])(
    '%s says no amount',
    text => expect(parseRate(text)).toEqual({ amount: '', hourly: false }),
  );

  // These pieces repeat what the number and unit patterns look for, which would expose matching
  // time that grows too fast with length.
  test.each(['1 ', '1,000', '9', '1k ', ' per '])('"%s" over and over is read at once', async piece => {
    expect(await effort(() => parseRate(piece.repeat(20_000)))).toBeLessThan(1000);
  });
});

// An empty rate keeps its chosen unit, so the fourth row is still hourly. A number without a unit
// is read as text and gets no currency sign.
test.each([
  [{ rate: 450, rateUnit: 'day' }, '$450/day', 450, false],
  [{ rate: 55.5, rateUnit: 'hour' }, '$55.50/hour', 55.5, true],
  [{ rate: '450', rateUnit: 'day' }, '$450/day', 450, false],
  [{ rate: '', rateUnit: 'hour' }, '', '', true],
  [{ rate: ' $60/hr + travel ' }, '$60/hr + travel', 60, true],
  [{ rate: 300 }, '300', 300, false],
  [{}, '', '', false],
  ['£55 an hour', '£55 an hour', 55, true],
  [null, '', '', false],
] as const)('%j reads as %j', (record, text, amount, hourly) => {
  expect(rateText(record)).toBe(text);
  expect(personRate(record)).toEqual({ amount, hourly });
});

test('only a rate without a unit counts as typed', () => {
  expect(hasUnit({ rate: 0, rateUnit: 'day' })).toBe(true);
  expect(hasUnit({ rate: 9, rateUnit: 'week' })).toBe(false);
  expect(typedRate({ rate: '450', rateUnit: 'day' })).toBe('');
  expect(typedRateHint({ rate: 450, rateUnit: 'day' })).toBe('');
  expect(typedRateHint({ rate: 'ask' })).toBe(
    'Typed before: “ask”. It stays as it is until an amount replaces it. ',
  );
  expect(typedRateHint({ rate: '$450' })).toContain('The amount and unit read from it are filled in;');
});

describe('saving the form of a person with a typed rate', () => {
  const typed = '$500/day, OT $60/hr';
  const line = `Rate as typed: ${typed}`;

  test('keeps in the notes, once, what an amount can’t say', () => {
    const saved = keepTypedRate({ rate: typed }, { rate: 500, rateUnit: 'day', notes: 'Early riser' });
    expect(saved).toEqual({ rate: 500, rateUnit: 'day', notes: `Early riser\n${line}` });
    // The second save finds the typed text already in the notes and must not add it again.
    expect(keepTypedRate({ rate: typed }, { ...saved, rate: 510 }).notes).toBe(saved.notes);
    expect(keepTypedRate({ rate: typed }, { rate: 500, rateUnit: 'day' })).toMatchObject({ notes: line });
  });

  test('keeps the typed text while no amount replaces it', () => {
    // The unit from the form is absent from the result, so the text still counts as typed.
    expect(keepTypedRate({ rate: typed }, { rate: '', rateUnit: 'day', notes: 'x' })).toEqual({
      rate: typed,
      notes: 'x',
    });
  });

  test.each(['450', '$450/day', 'US$1,200 per day.', '£55 an hour', '1k'])('adds no note for %s', plain => {
    const values = { rate: 1, rateUnit: 'day' };
    // `toBe` checks that the very same object comes back, not a copy.
    expect(keepTypedRate({ rate: plain }, values)).toBe(values);
  });

  // Clearing an amount that has a unit is a real change, so the old one must not return.
  test('leaves a rate with a unit alone', () => {
    const values = { rate: '' };
    expect(keepTypedRate({ rate: 400, rateUnit: 'day' }, values)).toBe(values);
  });
});
