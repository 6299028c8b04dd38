/**
 * The shared edit form. It is described as data, opens in a sheet, and calls `onSave` only when every field is valid.
 * It never writes to the store: use `openRecordForm` for a stored record.
 */
import { h } from '../../base/element';
import { joinWithDots } from '../../base/text';
import { applyEdits } from '../../store/overlay';
import { button } from '../components';
import { keepLostText } from '../lost-text';
import { ask, toast } from '../messages';
import { sheet, sheetFoot } from '../sheet';
import { dropDown, lineBox, textArea } from './boxes';
import { checks } from './checks';
import {
  textOf,
  type InputBox,
  type Control,
  type Field,
  type FormState,
  type FieldNotes,
  type Values,
} from './field';
import { placeControl } from './place';
import { role } from './role';
import { matrixControl, rows } from './rows';

export interface FormOptions<T extends object> {
  title: string;
  /** Entries that are false are skipped. */
  fields: (Field | false)[];
  /** The record being edited. The form never changes it. */
  values?: Partial<T>;
  /** Whether the user typed these values in another form, which couldn't save them. */
  unsaved?: boolean;
  /**
   * @param values the record's initial values with those of the form. Keys without a field in the form pass through.
   * @param lay applies only the user's changes to a record as it is stored now
   * @returns false if the record is gone, so that what the user typed is kept for them
   */
  onSave: (values: T, lay: (record: T) => T) => unknown;
  onDelete?: () => void;
  saveLabel?: string;
  validate?: (values: T) => { key: string; message: string } | null | undefined | false;
  /** Returns a question to ask before valid but unlikely values are saved. If the answer is no, the form stays open. */
  question?: (values: T) => string | false;
  /** Returns the warnings to show for the current values. Called after every change in the form. */
  notes?: (values: T) => FieldNotes;
  /** A line above the buttons, such as a running total. It is updated as the user types. */
  summary?: (values: T) => string;
  /** An extra class for the form. */
  className?: string;
}

function makeControl(field: Field, id: string, values: Values, state: FormState): Control {
  switch (field.type) {
    case 'textarea':
      return textArea(field, id, values, state);
    case 'select':
      return dropDown(field, id, values, state);
    case 'checks':
      return checks(field, id, values, state);
    case 'rows':
      return rows(field, id, values, state);
    case 'matrix':
      return matrixControl(field, id, values, state);
    case 'place':
      return placeControl(field, id, values, state);
    case 'role':
      return role(field, id, values, state);
    default:
      return lineBox(field, id, values, state);
  }
}

const block = (field: Field, id: string, control: Control): HTMLElement => {
  const star = field.required && h('span', { 'aria-hidden': true }, ' *');
  const label = control.wide
    ? h('span', { class: 'field-label', id: `${id}-label` }, field.label)
    : h('label', { class: 'field-label', for: id }, field.label, star);
  if (control.wide) {
    control.el.setAttribute('role', 'group');
    control.el.setAttribute('aria-labelledby', label.id);
  }
  if (field.hint) control.el.setAttribute('aria-describedby', `${id}-hint`);
  const hint = field.hint && h('p', { class: 'hint', id: `${id}-hint` }, field.hint);
  // A list can be longer than the screen, so its hint comes first.
  if (control.wide) return h('div', { class: 'field wide field-group' }, label, hint, control.el);
  return h(
    'div',
    { class: field.wide || field.type === 'textarea' ? 'field wide' : field.half ? 'field half' : 'field' },
    label,
    control.el,
    control.suggestions,
    hint,
  );
};

/** Returns the text of a form, with one line for each filled field. What was only ticked or chosen is left out. */
function typedText(fields: FormOptions<object>['fields'], values: Values): string {
  const lines = fields.map(field => {
    if (!field || field.type === 'select') return '';
    const value = values[field.key];
    const text =
      field.type === 'rows'
        ? (value as Values[])
            .map(row => joinWithDots(...field.columns.map(({ key }) => textOf(row[key]))))
            .join('\n')
        : textOf(value);
    return text.trim() && `${field.label}: ${text}`;
  });
  return lines.filter(Boolean).join('\n');
}

export function openForm<T extends object>(options: FormOptions<T>): void {
  const {
    title,
    fields,
    onSave,
    onDelete,
    saveLabel = 'Save',
    validate,
    question,
    notes,
    summary,
    className = '',
  } = options;
  const values = (options.values ?? {}) as Values;
  const form = h('form', { class: `form ${className}`.trim(), autocomplete: 'off' });
  const state: FormState = { form, boxes: new Map(), steppers: new Map(), noted: new Map() };
  const controls: Control[] = [];
  const blocks = fields
    .filter(field => field !== false)
    .map((field, at) => {
      const id = `f-${at}-${field.key}`;
      const control = makeControl(field, id, values, state);
      controls.push(control);
      const drawn = block(field, id, control);
      state.noted.set(field.key, drawn);
      return drawn;
    });
  const read = (): Values => Object.assign({}, ...controls.map(control => control.read())) as Values;

  if (notes) {
    let told: HTMLElement[] = [];
    const tell = (): void => {
      for (const note of told) note.remove();
      told = [...notes({ ...values, ...read() } as T)].map(([key, text]) => {
        const note = h('small', { class: 'note' }, text);
        state.noted.get(key)?.append(note);
        return note;
      });
    };
    tell();
    form.addEventListener('change', tell);
  }

  const summaryLine = summary && h('p', { class: 'form-summary' });
  if (summaryLine) {
    const sumUp = (): void => void (summaryLine.textContent = summary({ ...values, ...read() } as T));
    sumUp();
    // Removing a row of a list fires no input event, only a click.
    for (const type of ['input', 'click']) form.addEventListener(type, sumUp);
  }

  const refused = new Set<InputBox>();
  const clearRefused = (): void => {
    for (const box of refused) box.setCustomValidity('');
    refused.clear();
  };
  const refuse = (box: InputBox, message: string): void => {
    box.setCustomValidity(message);
    refused.add(box);
    box.reportValidity();
  };

  const save = h('button', { type: 'submit', class: 'btn primary', onclick: clearRefused }, saveLabel);
  form.append(
    h('div', { class: 'fields' }, blocks),
    sheetFoot(
      summaryLine,
      onDelete &&
        button(
          'Delete',
          async () => {
            // After a double tap, the other question may already have closed the form.
            if (!(await ask('Delete this permanently?')) || !form.isConnected) return;
            close();
            onDelete();
          },
          'ghost danger',
        ),
      button('Cancel', () => close()),
      save,
    ),
  );
  form.addEventListener('input', clearRefused);
  form.addEventListener('change', clearRefused);
  form.addEventListener('submit', event => {
    event.preventDefault();
    for (const control of controls) {
      const problem = control.refused?.();
      if (problem) return refuse(problem.box, problem.message);
    }
    const now = read();
    const result = { ...values, ...now } as T;
    const problem = validate?.(result);
    if (problem) {
      const box = form.querySelector<InputBox>(`[data-key="${CSS.escape(problem.key)}"]`);
      // Only an input that takes part in validation can display the message itself.
      return box?.willValidate ? refuse(box, problem.message) : toast(problem.message);
    }
    const doubt = question?.(result);
    if (!doubt) return store(result, now);
    void ask(doubt).then(yes => {
      if (yes && form.isConnected) store(result, now);
    });
  });
  const store = (result: T, now: Values): void => {
    close();
    const saved = onSave(result, record => {
      const laid = record as Values;
      for (const key of unset) laid[key] ??= now[key];
      return applyEdits(record, shown as Partial<T>, now as Partial<T>);
    });
    if (saved === false) keepLostText(typedText(fields, now), title);
    for (const control of controls) control.saved?.();
  };

  const shown = read();
  /** Fields that had no value take what the form shows, such as a select's first option. */
  const unset = Object.keys(shown).filter(key => values[key] === undefined);
  const { close } = sheet(title, form, { dismissOnBackdrop: false });
  // Closing the form then asks first, as after typing in it.
  if (options.unsaved) form.dispatchEvent(new Event('input', { bubbles: true }));
  setTimeout(() => {
    if (!form.contains(document.activeElement))
      form.querySelector<HTMLElement>('.fields :is(input, select, textarea)')?.focus();
  }, 50);
}
