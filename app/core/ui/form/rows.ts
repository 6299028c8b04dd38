/** Form controls for a list of rows with one input per column, and for a list of questions. */
import { DAY_LIMITS } from '../../base/dates';
import { h } from '../../base/element';
import { isObject } from '../../base/value';
import { button } from '../components';
import { removeIcon } from '../remove-icon';
import { guardDoubleTap } from '../tap-guard';
import { textOf, type MakeControl, type Values } from './field';

export const rows: MakeControl<'rows'> = ({ key, columns }, id, values) => {
  const stored = Array.isArray(values[key]) ? (values[key] as unknown[]).filter(isObject) : [];
  // Copy whole rows, so that keys without a column, such as the id, are kept.
  let lines: Values[] = stored.map(row => ({ ...row }));
  const list = h('ul', { class: 'rows-list' });

  const draw = (line: Values): HTMLElement => {
    const boxes = columns.map(column => {
      const box: HTMLInputElement = h('input', {
        type: column.type ?? 'text',
        inputMode: column.type === 'number' && !column.signed ? 'decimal' : null,
        step: column.type === 'number' ? (column.step ?? 'any') : null,
        ...(column.type === 'date' && DAY_LIMITS),
        placeholder: column.label,
        'aria-label': column.label,
        autocomplete: 'off',
        value: textOf(line[column.key]),
        oninput: () => (line[column.key] = box.value),
      });
      // Date, time and number inputs need a visible caption, because their content doesn't say what they are.
      return column.captioned || /^(date|time|number)$/.test(box.type)
        ? h('label', null, h('small', null, column.label), box)
        : box;
    });
    const remove = (): void => {
      lines = lines.filter(its => its !== line);
      row.remove();
      if (!list.contains(document.activeElement)) el.focus({ preventScroll: true });
    };
    const what = (): string | undefined => columns.map(column => textOf(line[column.key])).find(Boolean);
    const four = boxes.filter(box => box.matches('input')).length === 4;
    const row = h(
      'li',
      { class: four ? 'row-line four' : 'row-line' },
      boxes,
      removeIcon('Remove row', remove, { list: key, what }),
    );
    return row;
  };
  const addRow = (): void => {
    const line = {};
    lines.push(line);
    const row = draw(line);
    list.append(row);
    row.querySelector('input')?.focus();
  };
  const add = guardDoubleTap(button('+ Add', addRow, 'small'));
  list.append(...lines.map(draw));
  const filled = (line: Values): boolean => columns.some(column => textOf(line[column.key]).trim());
  // It gets the focus after a row was removed. On an input or a button, the next key would do something.
  const el = h('div', { id, class: 'rows', tabIndex: -1 }, list, add);
  return {
    el,
    wide: true,
    read: () => ({ [key]: lines.filter(filled).map(line => ({ ...line })) }),
  };
};

const ANSWERS = [
  ['', 'Not set'],
  ['allowed', '✓ Allowed'],
  ['ask', '? Needs approval'],
  ['no', '✕ Not allowed'],
] as const;

export const matrixControl: MakeControl<'matrix'> = ({ key, items }, id, values) => {
  const stored = isObject(values[key]) ? values[key] : {};
  const boxes = items.map(([item, label]) => {
    const box = h(
      'select',
      null,
      ANSWERS.map(([value, words]) => h('option', { value }, words)),
    );
    box.value = Object.hasOwn(stored, item) ? textOf(stored[item]) : '';
    if (!box.value) box.value = '';
    return { item, box, el: h('label', { class: 'matrix-row' }, h('span', null, label), box) };
  });
  return {
    el: h(
      'div',
      { id, class: 'matrix' },
      boxes.map(({ el }) => el),
    ),
    wide: true,
    read: () => ({
      [key]: Object.fromEntries(
        boxes.filter(({ box }) => box.value).map(({ item, box }) => [item, box.value]),
      ),
    }),
  };
};
