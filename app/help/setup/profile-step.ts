/** A card that asks for the user's own details. */
import { h, type Attributes } from '../../core/base/element';
import { db, startProfile } from '../../core/store/database';
import type { Profile } from '../../core/store/model';
import { labelled } from '../../core/ui/blocks';
import type { TourStep } from '../tour/step';

type Key = Exclude<keyof Profile, 'updatedAt'>;
type ProfileField = readonly [label: string, key: Key, more?: Attributes<'input'>];

/** Saves on Next. Going back leaves the profile as it was. */
export function profileStep(title: string, text: string, fields: readonly ProfileField[]): TourStep {
  let boxes: (readonly [Key, HTMLInputElement])[] = [];
  return {
    title,
    text,
    body() {
      const rows = fields.map(([label, key, more]) => {
        const box = h('input', { type: 'text', autocomplete: 'off', value: db.profile[key], ...more });
        return { key, box, row: labelled(label, box) };
      });
      boxes = rows.map(({ key, box }) => [key, box]);
      return h(
        'div',
        { class: 'stack' },
        rows.map(({ row }) => row),
      );
    },
    onNext() {
      const typed = boxes
        .map(([key, box]) => [key, box.value.trim()] as const)
        .filter(([key, value]) => value !== (db.profile[key] ?? ''));
      if (typed.length) startProfile(profile => void Object.assign(profile, Object.fromEntries(typed)));
    },
  };
}
