/** The row for one person on a booking: confirmation state, call time and contact links. */
import { h } from '../../core/base/element';
import { telUrl } from '../../core/base/links';
import type { Booking, CrewState } from '../../core/store/model';
import { button, nameFor, pill } from '../../core/ui/components';
import { saveWhenLeft } from '../../core/ui/save-when-left';
import { detailLine } from './block';
import {
  askByMail,
  askByText,
  ownCallTime,
  CREW_STATES,
  setCallTime,
  setCrewState,
  crewStateOf,
  type Person,
} from './confirmation';
import './crew-row.css';

interface CrewRowOptions {
  /** Extra text shown after the role. */
  sub?: string;
  /**
   * Left out, the row has no Edit button, and the rest of the row stays the same.
   */
  onEdit?: () => void;
}

export function crewRow(booking: Booking, person: Person, { sub, onEdit }: CrewRowOptions = {}): HTMLElement {
  const { id, name = '', role, phone, email } = person;
  // Someone with no stored state, or with one that isn't in CREW_STATES, gets the first entry. So
  // `state` is then '' and the select shows "Not asked".
  const { state, words, tone } = crewStateOf(booking, id);
  const status = h(
    'select',
    {
      'aria-label': `${name} status`,
      'data-fk': `crew-state:${id}`,
      // The value can be cast because the options are built from CREW_STATES. `status` is read
      // only when the event fires, by which time it has been assigned.
      onchange: () => void setCrewState(booking, id, status.value as CrewState),
    },
    CREW_STATES.map(([value, label]) => h('option', { value, selected: value === state }, label)),
  );
  // Empty when the general crew call applies. The input has no change handler of its own:
  // saveWhenLeft, below, passes the new time to setCallTime, which refuses it if the person has
  // since left the booking.
  const call = h('input', {
    type: 'time',
    value: ownCallTime(booking, id),
    'aria-label': `${name} call time`,
    'data-fk': `crew-call:${id}`,
  });
  // Moves only "Not asked" on to "Asked". Writing to someone who is already confirmed or declined
  // must not overwrite their answer.
  const asked = (): void => {
    if (!state) setCrewState(booking, id, 'asked');
  };
  // `key` keeps the focus keys of one person's links apart, such as `crew-text:7` and
  // `crew-mail:7` for id 7. The phone link passes no `onclick`, so a call leaves the state as it
  // is.
  const contactLink = (key: string, words: string, href: string, onclick?: () => void): HTMLElement =>
    h(
      'a',
      {
        class: 'btn ghost small',
        href,
        'data-fk': `crew-${key}:${id}`,
        onclick,
        'aria-label': nameFor(words, name),
      },
      words,
    );
  return h(
    'div',
    { class: 'line crew-row' },
    h('b', null, name),
    // The invisible select lies over the pill that shows its value.
    h('span', { class: 'state' }, status, pill(words, tone)),
    detailLine(role, sub),
    h(
      'label',
      { class: 'call' },
      'Call ',
      saveWhenLeft(call, time => setCallTime(booking, id, time)),
    ),
    h(
      'div',
      { class: 'actions quiet' },
      phone && contactLink('text', '💬 Ask by text', askByText(booking, person), asked),
      email && contactLink('mail', '✉ Ask by email', askByMail(booking, person), asked),
      phone && contactLink('phone', '📞 Call', telUrl(phone)),
      onEdit &&
        button('✎ Edit', onEdit, 'ghost small', {
          'data-fk': `crew-edit:${id}`,
          'aria-label': nameFor('Edit', name),
        }),
    ),
  );
}
