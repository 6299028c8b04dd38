/** The memory cards of a shoot, and the copies made of each. */
import { h } from '../../core/base/element';
import type { Booking, MediaCard } from '../../core/store/model';
import { addRow } from '../../core/ui/add-row';
import { block, rowNote } from '../../core/ui/block';
import { toast } from '../../core/ui/messages';
import { tickBox } from '../../core/ui/tick-box';
import { removeButton } from './block';
import { addLines, changeLine, removeLine } from './lines';
import './media.css';

/** The steps that a memory card goes through before it can be reused. */
const MEDIA_STEPS = [
  ['d1', 'Drive 1'],
  ['d2', 'Drive 2'],
  ['off', 'Offsite / cloud'],
  ['ver', 'Verified'],
  ['clr', 'Card cleared'],
] as const satisfies [keyof MediaCard, string][];

export function mediaBlock(booking: Booking): HTMLElement {
  const { media = [] } = booking;
  return block(
    { title: 'Media & backups', id: 'bk-media' },
    media.length
      ? h(
          'div',
          { class: 'offloads' },
          h(
            'div',
            { class: 'offload-head', 'aria-hidden': true },
            h('span', null, 'Card'),
            MEDIA_STEPS.map(([, step]) => h('span', null, step)),
            h('span'),
          ),
          media.map(card => cardRow(booking, card)),
        )
      : rowNote('One row per card. Clearing a card is only allowed once it is on two drives.'),
    addRow({
      key: `media:${booking.id}`,
      record: ['bookings', booking.id],
      placeholder: 'Card or drive label, e.g. A001',
      label: 'New card',
      verb: 'Add card',
      // A new card is stored with its label alone. The missing steps count as not done, since
      // `cardRow` turns each one into a boolean.
      add: label => addLines(booking, 'media', [{ label }]),
    }),
  );
}

/**
 * Draws one card from its stored flags. A tick patches a single flag through `changeLine`, which
 * finds the card by id in the stored booking, so the other steps keep their stored values.
 */
function cardRow(booking: Booking, card: MediaCard): HTMLElement {
  const { id, label } = card;
  // Only the two drives count. A card with `d1` and `off` ticked but not `d2` still can't be
  // cleared.
  const safe = !!card.d1 && !!card.d2;
  return h(
    'div',
    { class: 'offload', role: 'group', 'aria-label': label },
    h('b', null, label, safe && h('span', { class: 'safe', title: 'On two drives' }, ' ✓')),
    MEDIA_STEPS.map(([step, words]) => {
      // Touch screens show no tooltips, so a tap also shows the reason as a toast.
      const tooEarly = step === 'clr' && !safe && 'Two copies first';
      // Being disabled doesn't change `checked`, so a card that was cleared before a drive was
      // unticked still shows as cleared. The key uses the card's id because two cards may have the
      // same label.
      const box = tickBox(
        {
          checked: !!card[step],
          disabled: !!tooEarly,
          'aria-label': `${label}: ${words}`,
          'data-fk': `media:${id}:${step}`,
        },
        ticked => changeLine(booking, 'media', id, { [step]: ticked }),
      );
      // The handler is on the label, which covers both the box and its words, because a disabled
      // box can't be relied on to handle a tap itself.
      return h(
        'label',
        { title: tooEarly, onclick: tooEarly && (() => toast(tooEarly)) },
        box,
        h('span', null, words),
      );
    }),
    removeButton('media', 'Remove', { id, text: label }, () => removeLine(booking, 'media', id)),
  );
}
