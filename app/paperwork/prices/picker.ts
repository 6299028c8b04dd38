/** The sheet in which the user picks price list lines for a quote or invoice. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { Booking, MoneyLine, PriceLine } from '../../core/store/model';
import { button, empty } from '../../core/ui/components';
import { sheetFoot } from '../../core/ui/sheet';
import { openPriceList } from './editor';
import { byCategory, priceLines, startingQty, toDocumentLine } from './price-list';
import { categoryFolds, currencyWarning, liveSheet, initiallyOpen, priceText, priceListSetUp } from './views';

/** Calls `onPick` once with new document lines, after the sheet has closed. It isn't called if the user cancels. */
export function pickFromPriceList(booking: Booking, onPick: (lines: MoneyLine[]) => void): void {
  const open = initiallyOpen();
  /** The quantity typed for each ticked line, by line id. It outlives a re-render. */
  const picked = new Map<string, string>();
  const add = button('', finish, 'primary');

  const pickedLines = (): PriceLine[] =>
    byCategory(priceLines()).flatMap(([, lines]) => lines.filter(({ id }) => picked.has(id)));

  function showCount(): void {
    const { length } = pickedLines();
    add.textContent = length ? `Add ${count(length, 'line')}` : 'Add lines';
    add.disabled = !length;
  }

  function finish(): void {
    if (!el.isConnected) return; // the second tap of a double tap
    const invalid = el.querySelector<HTMLInputElement>('input:invalid');
    if (invalid) {
      invalid.closest('details')?.setAttribute('open', '');
      invalid.reportValidity();
      return;
    }
    const lines = pickedLines().map(line => toDocumentLine(line, Number(picked.get(line.id))));
    close();
    onPick(lines);
  }

  function lineRow(line: PriceLine): HTMLElement {
    const name = line.desc || 'Untitled';
    const qty: HTMLInputElement = h('input', {
      type: 'number',
      class: 'price-qty',
      inputMode: 'decimal',
      min: 0,
      step: 'any',
      required: true,
      value: picked.get(line.id) ?? startingQty(line, booking),
      'aria-label': `Quantity of ${name}`,
      'data-fk': `qty:${line.id}`,
      oninput: () => picked.set(line.id, qty.value),
    });
    // A disabled input isn't validated, so only ticked lines need a quantity.
    const showQty = (): void => void (qty.hidden = qty.disabled = !picked.has(line.id));
    const tick = h('input', {
      type: 'checkbox',
      checked: picked.has(line.id),
      'data-fk': `pick:${line.id}`,
      onchange() {
        if (tick.checked) picked.set(line.id, qty.value);
        else picked.delete(line.id);
        showQty();
        showCount();
      },
    });
    showQty();
    return h(
      'div',
      { class: 'price-pick' },
      h('label', { class: 'check' }, tick, h('span', null, name, ' ', h('em', null, priceText(line)))),
      qty,
    );
  }

  const content = () => {
    if (!db.priceList.list) return [priceListSetUp()];
    showCount();
    return [
      h(
        'div',
        { class: 'stack' },
        currencyWarning(),
        priceLines().length
          ? categoryFolds(open, lineRow)
          : empty('Your price list is empty. Add lines under “Edit prices”.'),
      ),
      sheetFoot(button('Edit prices', openPriceList), add),
    ];
  };
  // A stray tap beside the sheet would lose the ticks.
  const { el, close } = liveSheet('From the price list', content, { dismissOnBackdrop: false });
}
