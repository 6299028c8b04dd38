/** The sheet that every preview opens in, and its foot. */
import { h, type Child } from '../../core/base/element';
import { reason } from '../../core/base/text';
import { button } from '../../core/ui/components';
import { focusWhenDone } from '../../core/ui/key-guard';
import { toast } from '../../core/ui/messages';
import { sheet, sheetFoot, type Sheet } from '../../core/ui/sheet';
import './receive.css';

export type FootButton = [label: Child, action: () => unknown, look?: 'primary'];

export interface Foot {
  el: HTMLElement;
  /** Shows why nothing was changed. The next tap hides it. */
  refuse(sentence: string): void;
  /** The buttons in the order given, without Cancel. One with `data-off` stays disabled after its action. */
  buttons: HTMLButtonElement[];
}

let shown: Sheet | undefined;

/** Opens a sheet about a link, in place of the previous one. */
export function dialog(title: string, body: Child): Sheet {
  shown?.close();
  const opened = sheet(title, h('div', { class: 'link-preview' }, body), {
    onClose: () => {
      if (shown === opened) shown = undefined;
    },
  });
  shown = opened;
  return opened;
}

/** @param sum a line above the buttons */
export function foot(entries: FootButton[], close: () => void, sum?: HTMLElement): Foot {
  const refusal = h('p', { class: 'warn small', role: 'alert', hidden: true });

  async function run(control: HTMLButtonElement, action: () => unknown): Promise<void> {
    const hadFocus = document.activeElement === control;
    refusal.hidden = true;
    control.disabled = true;
    try {
      await action();
    } catch (error) {
      toast(`Could not add it: ${reason(error)}`);
    }
    control.disabled = 'off' in control.dataset;
    // Disabling a button drops its focus.
    if (hadFocus && control.isConnected) focusWhenDone(control);
  }

  const buttons = entries.map(([label, action, look]) => {
    const control: HTMLButtonElement = button(label, () => run(control, action), look);
    return control;
  });
  return {
    el: sheetFoot(sum, refusal, buttons, button('Cancel', close)),
    refuse(sentence) {
      refusal.textContent = sentence;
      refusal.hidden = false;
      refusal.scrollIntoView({ block: 'nearest' });
    },
    buttons,
  };
}

/**
 * Runs a step that follows a successful add, such as showing the new record. The record is stored either way, so a
 * failure must not be reported as "Could not add it".
 * @param missing the toast for a failure. None if omitted.
 */
export async function afterAdd<T>(step: () => Promise<T>, missing?: string): Promise<T | undefined> {
  try {
    return await step();
  } catch (error) {
    console.warn(error);
    if (missing) toast(missing);
    return undefined;
  }
}
