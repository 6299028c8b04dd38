/** A shot list leaves much of a scene open. What was guessed stays marked until someone looked at it. */
import { h } from '../core/base/element';
import { count } from '../core/base/text';
import { changeRecord } from '../core/store/database';
import type { Booking } from '../core/store/model';
import { button } from '../core/ui/blocks';

/** @param words what there is to check, for so many scenes of an import made then */
export function importReview(
  { id, shotImportReview }: Booking,
  words: (scenes: string, at: number) => string,
): HTMLElement | null {
  if (!shotImportReview) return null;
  const { scenes, at } = shotImportReview;
  const seen = (): boolean =>
    changeRecord('bookings', id, stored => {
      delete stored.shotImportReview;
    });
  return h(
    'div',
    { class: 'warn mild' },
    h('p', null, words(count(scenes, 'scene'), at)),
    button('Checked', seen, 'small'),
  );
}
