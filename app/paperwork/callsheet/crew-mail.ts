import { h, type Child } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { callSheetData } from './data';

interface CrewMail {
  to: string[];
  /** A hint that names the people without an address. False if everybody or nobody has one. */
  missed: Child;
}

/** Returns who an e-mail to a booking's crew reaches. */
export function crewMail(booking: Booking): CrewMail {
  const { crew } = callSheetData(booking);
  const to = crew.flatMap(({ email }) => email?.trim() || []);
  const without = crew.flatMap(({ email, name, role }) => (email?.trim() ? [] : name || role || []));
  return {
    to,
    missed:
      to.length > 0 &&
      without.length > 0 &&
      h(
        'p',
        { class: 'hint' },
        `No email address for ${without.join(', ')}, so the email doesn’t reach them.`,
      ),
  };
}
