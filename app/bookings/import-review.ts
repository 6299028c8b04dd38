/** A shot list import guesses some scene details. This warning stays until the user marks them as checked. */
import { h } from '../core/base/element';
import { count } from '../core/base/text';
import { changeRecord } from '../core/store/database';
import type { Booking } from '../core/store/model';
import { button } from '../core/ui/components';

/** @param words builds the warning from the scene count ("2 scenes") and the import's timestamp */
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
