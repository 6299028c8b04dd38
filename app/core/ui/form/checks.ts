/** A list of checkboxes under group headings, with a quantity for items of which several are owned. */
import { h } from '../../base/element';
import { groupBy } from '../../base/text';
import { isObject } from '../../base/value';
import { iconButton } from '../components';
import type { CheckOption, MakeControl } from './field';
import { longChecks, type CheckRow } from './long-checks';

/** With more options than this, only the ticked ones are shown at first. */
const MANY = 100;

/**
 * The part of a quantity input that the checklist uses. `read` returns a whole number within range
 * whatever was typed, and `raise` never lowers the quantity.
 */
interface Stepper {
  el: HTMLElement;
  read: () => number;
  raise: (atLeast: number) => void;
}

/** @param tick ticks the item; called when the user raises its quantity */
function stepper({ label, qtyMax = 1 }: CheckOption, start: number, tick: () => void): Stepper {
  // Zero, an empty box and text that is no number all become 1. With 6 owned, 2.7 gives 2 and 9
  // gives 6.
  const clamp = (value: unknown): number => Math.min(qtyMax, Math.max(1, Math.floor(Number(value)) || 1));
  const box = h('input', {
    type: 'number',
    class: 'qty',
    min: 1,
    max: qtyMax,
    step: 1,
    value: clamp(start),
    'aria-label': `Quantity of ${label} (you own ${qtyMax})`,
    // Corrects the box only once the change is complete, so that a half-typed number is left
    // alone.
    onchange: () => void (box.value = String(clamp(box.value))),
    oninput: () => {
      if (Number(box.value) > 1) tick();
    },
  });
  // The inner clamp makes an empty box count as 1 before the step is added, and the outer one
  // keeps the sum in range. Setting a value from script fires no event, so listeners further up
  // need this one.
  const by = (step: number): void => {
    box.value = String(clamp(clamp(box.value) + step));
    box.dispatchEvent(new Event('change', { bubbles: true }));
  };
  const button = (mark: string, words: string, onclick: () => void): HTMLElement =>
    iconButton(mark, `${words} ${label}`, onclick, { class: 'btn icon' });
  return {
    el: h(
      'span',
      { class: 'stepper', 'data-repeats': true },
      button('−', 'One fewer', () => by(-1)),
      box,
      button('+', 'One more', () => {
        // Tick first: the change event that `by` sends must find the item ticked already.
        tick();
        by(1);
      }),
    ),
    read: () => clamp(box.value),
    // With 6 owned, raising 2 to at least 4 gives 4, 5 stays 5, and asking for 8 gives 6.
    raise: atLeast => void (box.value = String(clamp(Math.max(clamp(box.value), atLeast)))),
  };
}

export const checks: MakeControl<'checks'> = (field, id, values, state) => {
  const { key, qtyKey, checks: options } = field;
  // A stored value without an option gets no checkbox, so the next save drops it.
  const stored = Array.isArray(values[key]) ? (values[key] as string[]) : [];
  const amounts = qtyKey && isObject(values[qtyKey]) ? values[qtyKey] : {};
  const boxes = new Map<string, HTMLInputElement>();
  const rows: CheckRow[] = [];
  const steppers = new Map<string, Stepper>();

  /** Ticking a kit ticks its equipment in the kit's quantities. Unticking it changes nothing else. */
  const bringAlong = ({ adds = {}, addsQty = {} }: CheckOption): void => {
    for (const [other, wanted] of Object.entries(adds))
      for (const value of wanted) {
        // Looked up on each tick and not while building, because the other field may be created
        // after this one. Setting `checked` from script fires no change event, so an option ticked
        // here doesn't bring along its own additions.
        const box = state.boxes.get(other)?.get(value);
        if (box) box.checked = true;
      }
    // Items without a stepper are skipped, so they keep an implied quantity of 1.
    for (const [item, atLeast] of Object.entries(addsQty)) state.steppers.get('gear')?.get(item)?.(atLeast);
  };

  const row = (option: CheckOption): HTMLElement => {
    const box = h('input', {
      type: 'checkbox',
      checked: stored.includes(option.value),
      onchange: () => {
        if (box.checked) bringAlong(option);
      },
    });
    boxes.set(option.value, box);
    const { label, hint, group } = option;
    const words = h('span', null, label, hint && [' ', h('em', null, hint)]);
    state.noted.set(`${key}:${option.value}`, words);
    const el = h('div', { class: 'check-row' }, h('label', { class: 'check' }, box, words));
    rows.push({ el, box, words: [label, hint, group].join(' ') });
    if (qtyKey && (option.qtyMax ?? 1) > 1) {
      // The own-property check keeps an item whose id is, say, "constructor" from reading a member
      // that the object inherits.
      const start = Object.hasOwn(amounts, option.value) ? Number(amounts[option.value]) : 1;
      const amount = stepper(option, start, () => (box.checked = true));
      steppers.set(option.value, amount);
      el.append(amount.el);
    }
    return el;
  };

  // Drawing the groups fills `boxes`, `rows` and `steppers`, so it must come before the code below
  // that copies or counts them.
  const groups = [...groupBy(options, option => option.group ?? '')].map(([name, group]) =>
    h('div', { class: 'check-group' }, name && h('h3', null, name), group.map(row)),
  );
  state.boxes.set(key, boxes);
  state.steppers.set(key, new Map([...steppers].map(([value, amount]) => [value, amount.raise])));

  // Values come in the order in which the rows were drawn, group by group, not in the order of
  // ticking.
  const ticked = (): string[] => [...boxes].filter(([, box]) => box.checked).map(([value]) => value);
  return {
    el: h(
      'div',
      { id, class: 'checks' },
      rows.length > MANY && longChecks(rows, state.form),
      groups.length ? groups : h('p', { class: 'muted small' }, field.empty ?? 'Nothing to pick yet.'),
    ),
    wide: true,
    read: () => {
      const picked = ticked();
      if (!qtyKey) return { [key]: picked };
      // Only ticked items keep a quantity, and 1 is left out: a camera and four batteries give {
      // bat: 4 }.
      const many = picked
        .map(value => [value, steppers.get(value)?.read() ?? 1] as const)
        .filter(([, amount]) => amount > 1);
      return { [key]: picked, [qtyKey]: Object.fromEntries(many) };
    },
  };
};
