/** Each person's confirmation state and call time on a booking, and the messages that ask if they are free. */
import { fmtShort } from '../../core/base/dates';
import { mailUrl, smsUrl } from '../../core/base/links';
import { changeRecord } from '../../core/store/database';
import type { Booking, CrewState } from '../../core/store/model';
import type { Tone } from '../../core/ui/components';
import { hiredPeople } from './lines';

/** A crew member, or a person hired for the job. */
export interface Person {
  id: string;
  name?: string;
  role?: string;
  phone?: string;
  email?: string;
}

export const CREW_STATES = [
  ['', 'Not asked', 'neutral'],
  ['asked', 'Asked', 'pending'],
  ['confirmed', 'Confirmed', 'ok'],
  ['declined', 'Declined', 'danger'],
] as const satisfies [state: CrewState, words: string, tone: Tone][];

const answerOf = <T>(answers: Record<string, T> | undefined, id: string): T | undefined =>
  answers && Object.hasOwn(answers, id) ? answers[id] : undefined;

export function crewStateOf(booking: Booking, id: string): { state: CrewState; words: string; tone: Tone } {
  const stored = answerOf(booking.crewStatus, id);
  const [state, words, tone] = CREW_STATES.find(([its]) => its === stored) ?? CREW_STATES[0];
  return { state, words, tone };
}

/** Returns the person's own call time, or '' if the general crew call applies. */
export function ownCallTime(booking: Pick<Booking, 'crewCall'>, id: string): string {
  // The store checks only that `crewCall` is an object, and a copy from elsewhere can hold anything in it.
  const call: unknown = answerOf(booking.crewCall, id);
  return typeof call === 'string' ? call : '';
}

export const setCrewState = ({ id }: Booking, person: string, state: CrewState): boolean =>
  changeRecord('bookings', id, stored => {
    stored.crewStatus = { ...stored.crewStatus, [person]: state };
  });

/** @returns false if the person was taken off the booking meanwhile; the user has then been told */
export const setCallTime = ({ id }: Booking, person: string, time: string): boolean =>
  changeRecord('bookings', id, stored => {
    const people = [...(stored.crew ?? []), ...hiredPeople(stored).map(hire => hire.id)];
    if (!people.includes(person)) return false;
    stored.crewCall = { ...stored.crewCall, [person]: time };
    return true;
  });

const question = ({ title, date, start, address }: Booking, { name = '', role }: Person): string => {
  const at = address?.trim().split(/\r?\n/)[0];
  const when = `${fmtShort(date)}${start ? ` from ${start}` : ''}${at ? ` at ${at}` : ''}`;
  return `Hi ${name.trim().split(' ')[0]}, are you free for "${title ?? ''}" on ${when}? Role: ${role || 'crew'}. Let me know and I’ll send the call sheet.`;
};

export const askByText = (booking: Booking, person: Person): string =>
  smsUrl(person.phone ?? '', question(booking, person));

export const askByMail = (booking: Booking, person: Person): string =>
  mailUrl(person.email ?? '', {
    subject: `Availability: ${booking.title ?? ''} ${fmtShort(booking.date)}`,
    body: question(booking, person),
  });
