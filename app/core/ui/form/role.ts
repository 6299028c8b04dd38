/** The form control for picking a crew role from the catalogue. */
import { h } from '../../base/element';
import { reason } from '../../base/text';
import { withMarks } from '../marks';
import { busy, toast } from '../messages';
import { textOf, type MakeControl } from './field';

/** The role picker lives in `resources/`, which plugs in a loader for it. */
interface RolePicker {
  pickRole(options: { current: string; onPick: (role: string) => void }): void;
  rememberRole(role: string): unknown;
}

let loadPicker: (() => Promise<RolePicker>) | null = null;
export const plugRolePicker = (load: () => Promise<RolePicker>): void => void (loadPicker = load);

export const role: MakeControl<'role'> = ({ key, label, placeholder = 'Choose a role' }, id, values) => {
  let chosen = textOf(values[key]).trim();
  let picker: RolePicker | null = null;
  const words = h('span');
  const button = h(
    'button',
    { id, type: 'button', class: 'role-btn', 'data-key': key, 'aria-haspopup': 'dialog' },
    words,
    withMarks(' ▾'),
  );

  const draw = (): void => {
    words.textContent = chosen || placeholder;
    button.classList.toggle('unset', !chosen);
    button.setAttribute('aria-label', `${label}: ${chosen || 'none chosen'}`);
  };
  button.addEventListener('click', () => void open());
  async function open(): Promise<void> {
    // Safari doesn't focus a clicked button, and the picker returns the focus to the element that had it.
    button.focus();
    try {
      if (!loadPicker) throw new Error('they are not part of this build.');
      picker = await busy('Opening the roles…', loadPicker());
    } catch (failure) {
      return toast(`Could not open the roles: ${reason(failure)}`);
    }
    // The form may have been closed meanwhile.
    if (!button.isConnected) return;
    picker.pickRole({
      current: chosen,
      onPick: picked => {
        chosen = picked.trim();
        draw();
        button.dispatchEvent(new Event('change', { bubbles: true }));
      },
    });
  }
  draw();
  return {
    el: button,
    read: () => ({ [key]: chosen }),
    saved: () => {
      if (picker && chosen) picker.rememberRole(chosen);
    },
  };
};
