/** A card that asks for the user's own details. */
import { h, type Attributes } from '../../core/base/element';
import { db, startSetting } from '../../core/store/database';
import type { Profile } from '../../core/store/model';
import { labelled } from '../../core/ui/components';
import type { TourStep } from '../tour/step';

type Key = Exclude<keyof Profile, 'updatedAt'>;
type ProfileField = readonly [label: string, key: Key, more?: Attributes<'input'>];

/** Saves on Next. Going back saves nothing, but what was typed is still there when the card is shown again. */
export function profileStep(title: string, text: string, fields: readonly ProfileField[]): TourStep {
  let boxes: { key: Key; box: HTMLInputElement; shown: string }[] = [];
  return {
    title,
    text,
    body() {
      const rows = fields.map(([label, key, more]) => {
        const shown = db.profile[key] ?? '';
        const left = boxes.find(earlier => earlier.key === key);
        const value = left && left.box.value !== left.shown ? left.box.value : shown;
        const box = h('input', { type: 'text', autocomplete: 'off', value, ...more });
        return { key, box, shown, row: labelled(label, box) };
      });
      boxes = rows;
      return h(
        'div',
        { class: 'stack' },
        rows.map(({ row }) => row),
      );
    },
    onNext() {
      // The profile of another device may have arrived since. A box left as it was must not undo it.
      const typed = boxes
        .map(({ key, box, shown }) => ({ key, shown, value: box.value.trim() }))
        .filter(({ key, shown, value }) => value !== shown && value !== (db.profile[key] ?? ''))
        .map(({ key, value }) => [key, value]);
      if (typed.length)
        startSetting('profile', profile => void Object.assign(profile, Object.fromEntries(typed)));
      boxes = [];
    },
  };
}
