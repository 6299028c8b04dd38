/** The user's ways to get paid, and the forms that add and edit them. */
import { h } from '../../../core/base/element';
import { uid } from '../../../core/base/text';
import { same } from '../../../core/store/compare';
import type { PayMethod } from '../../../core/store/model';
import { blockCard, rowButton, rowList } from '../../../core/ui/block';
import { button, nameFor } from '../../../core/ui/components';
import { facts } from '../../../core/ui/facts';
import type { Field } from '../../../core/ui/form/field';
import { openForm } from '../../../core/ui/form/form';
import { toast } from '../../../core/ui/messages';
import { sheet } from '../../../core/ui/sheet';
import { removeIcon } from '../../../core/ui/remove-icon';
import { hasButton, linkFor } from '../../document/pay-links';
import { summaryOf } from '../../document/pay-methods';
import { PAY_TYPES, typeOf, type PayType } from '../../document/pay-types';
import { payMethods, setBilling } from '../billing';

const BLANK = { value: '', label: '', accountName: '', iban: '', bic: '' };

export function payMethodsList(): HTMLElement {
  const rows = rowList(payMethods().map(methodRow));
  return h(
    'div',
    { class: 'stack pay-methods' },
    rows ??
      h(
        'p',
        { class: 'muted' },
        'No ways to pay yet: invoices show only the free text below until you add one.',
      ),
    h('div', null, button('+ Add a way to pay', chooseType, 'primary', { 'data-fk': 'pay-method:add' })),
  );
}

function methodRow(method: PayMethod, index: number): HTMLElement {
  const type = typeOf(method.type);
  return h(
    'div',
    { class: 'money-row' },
    h(
      'div',
      null,
      h('b', null, type.name),
      h(
        'p',
        { class: 'muted small' },
        facts(summaryOf(method) || '—', lacksLink(method) && 'makes no Pay button'),
      ),
    ),
    button('Edit', () => editMethod(type, method), 'ghost small', {
      'data-fk': `pay-method:${index}`,
      'aria-label': nameFor('Edit', type.name),
    }),
    removeIcon(
      `Remove ${type.name}`,
      () => {
        replaceMethod(method);
        toast('Removed');
      },
      { list: 'pay methods', question: 'Remove this way to pay?' },
    ),
  );
}

function chooseType(): void {
  const choose = (type: PayType): void => {
    close();
    editMethod(type);
  };
  const rows = PAY_TYPES.map(type =>
    rowButton(
      `pay-type:${type.id}`,
      () => choose(type),
      h('b', null, type.name),
      h('span', { class: 'muted' }, type.blurb),
    ),
  );
  const { close } = sheet(
    'Add a way to pay',
    h(
      'div',
      { class: 'stack' },
      h('p', { class: 'muted' }, 'Pick one. You can add as many as you like, and edit or remove them later.'),
      blockCard(rowList(rows)),
    ),
  );
}

function editMethod(type: PayType, method?: PayMethod): void {
  openForm<PayMethod>({
    title: `${method ? 'Edit' : 'Add'} ${type.name}`,
    saveLabel: method ? 'Save' : 'Add',
    fields: fieldsOf(type),
    values: { type: type.id, ...BLANK, ...(method ?? { id: uid() }) },
    validate: typed =>
      lacksLink(typed) && {
        key: 'value',
        message: type.label
          ? 'Paste the whole link, starting with https://'
          : 'Enter your username or the address of your own pay page, not an email or another link.',
      },
    onSave(typed) {
      replaceMethod(method, typed);
      toast(`${type.name} ${method ? 'saved' : 'added'}`);
    },
    onDelete:
      method &&
      (() => {
        replaceMethod(method);
        toast(`${type.name} removed`);
      }),
  });
}

/** Such a method would leave the invoice without its Pay button, and nobody would notice. */
const lacksLink = (method: PayMethod): boolean => hasButton(method.type ?? '') && !linkFor(method);

function fieldsOf(type: PayType): (Field<keyof PayMethod> | false)[] {
  if (type.fields)
    return [
      { key: 'accountName', label: 'Account name', required: true, wide: true },
      { key: 'iban', label: 'IBAN or account number', required: true },
      { key: 'bic', label: 'BIC / SWIFT / sort code' },
    ];
  const { ask: label = '', placeholder, blurb: hint } = type;
  const value = { key: 'value', label, placeholder, hint, required: true, wide: true } as const;
  return [
    type.text ? { ...value, type: 'textarea' } : value,
    !!type.label && { key: 'label', label: 'Button label', placeholder: 'Pay by card', wide: true },
  ];
}

/**
 * Replaces, appends or removes one method in the list as stored now. Another window may have moved it. Older methods have no
 * id, and are found by their content.
 */
function replaceMethod(old: PayMethod | undefined, next?: PayMethod): void {
  const list = [...payMethods()];
  const index = list.findIndex(method => (old?.id ? method.id === old.id : same(method, old)));
  list.splice(index < 0 ? list.length : index, 1, ...(next ? [next] : []));
  setBilling({ payMethods: list });
}
