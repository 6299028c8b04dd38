/** Form controls for single-line inputs, text areas and selects. */
import { DAY_LIMITS } from '../../base/dates';
import { h } from '../../base/element';
import { textOf, type MakeControl } from './field';

/**
 * `url` needs an entry because its input is created as plain text, and so doesn't bring up the
 * address keyboard by itself.
 */
const KEYPADS: Record<string, string> = { url: 'url', number: 'decimal' };

export const lineBox: MakeControl<'line' | 'number'> = (field, id, values) => {
  const { key, type = 'text', list } = field;
  const { min, step } = field.type === 'number' ? field : {};
  const listId = list?.length ? `${id}-list` : null;
  const numeric = type === 'number';
  // A number without its own `step` accepts any fraction, unless it has a `min`. Then it counts in
  // whole steps from there, so with `min: 0` the browser rejects 1.5.
  const box = h('input', {
    id,
    'data-key': key,
    // Users rarely type "https://", and `type="url"` would reject the address without it.
    type: type === 'url' ? 'text' : type,
    inputMode: KEYPADS[type],
    required: field.required,
    placeholder: field.placeholder,
    autocomplete: 'off',
    list: listId,
    min: numeric ? min : null,
    step: numeric ? (step ?? (min === undefined ? 'any' : 1)) : null,
    ...(type === 'date' && DAY_LIMITS),
    value: textOf(values[key]),
  });
  return {
    el: box,
    suggestions:
      listId &&
      h(
        'datalist',
        { id: listId },
        list?.map(value => h('option', { value })),
      ),
    // An emptied number stays an empty string, because `Number('')` would store 0.
    read: () => ({ [key]: numeric ? (box.value === '' ? '' : Number(box.value)) : box.value.trim() }),
    // The browser's own `required` check accepts a box that holds only spaces. This one refuses
    // it.
    refused: () => (field.required && !box.value.trim() ? { box, message: 'Fill this in' } : null),
  };
};

export const textArea: MakeControl<'textarea'> = ({ key, placeholder, rows = 3 }, id, values) => {
  const box = h('textarea', { id, 'data-key': key, rows, placeholder, value: textOf(values[key]) });
  return { el: box, read: () => ({ [key]: box.value.trim() }) };
};

export const dropDown: MakeControl<'select'> = ({ key, options, missing }, id, values) => {
  // A plain string is both value and label: 'a' becomes ['a', 'a'].
  const pairs = options.map(option => (typeof option === 'string' ? ([option, option] as const) : option));
  const stored = textOf(values[key]);
  const known = pairs.some(([value]) => value === stored);
  // Keep a stored value that is no longer an option, so that saving the form doesn't change it.
  const shown = known || !stored ? pairs : [...pairs, [stored, missing ?? stored] as const];
  const box = h(
    'select',
    { id, 'data-key': key },
    shown.map(([value, label]) => h('option', { value }, label)),
  );
  // Assigning a value that no option has would leave nothing selected. Without a stored value, the
  // browser's choice of the first option stands, so `read` returns 'a' for the options a and b.
  if (stored || known) box.value = stored;
  return { el: box, read: () => ({ [key]: box.value }) };
};
