/**
 * Merges a link's crew, schedule, shots and deliverables into a booking. In every list the link replaces the lines it
 * made before, and the user's own lines stay after them. A list that the link leaves empty changes nothing.
 */
import { DELIV_STATUS } from '../../bookings/lists/deliverable-states';
import { uid } from '../../core/base/text';
import type { Booking, Deliverable, Hire, ScheduleLine, Shot } from '../../core/store/model';
import type { CrewDocument, SharedPerson } from '../documents/crew';
import { hhmm, low, pairer } from './compare';

interface Line {
  readonly id: string;
  readonly shared?: true;
}

type Kind = 'hires' | 'schedule' | 'shots' | 'deliverables';

export interface Merged<T> {
  lines: T[];
  /** The ids of the lines that are the link's. */
  ids: string[];
}

type MergedHires = Merged<Hire> & Required<Pick<Booking, 'crewCall' | 'crewStatus'>>;

/** Edit forms rewrite a line without its `shared` flag, so the ids in the booking's mark count too. */
export function madeIn(booking: Booking | undefined, kind: Kind): (line: Line) => boolean {
  const ids = new Set(booking?.shared?.rows?.[kind]);
  return line => line.shared === true || ids.has(line.id);
}

/** The crew become hires of this booking, never people on the Crew list. */
export function mergeHires({ crew }: CrewDocument, booking: Booking | undefined): MergedHires {
  const nameOf = ({ name, role }: SharedPerson): string => name || role || 'Crew';
  const { lines, ids } = carry(madeIn(booking, 'hires'), booking?.hires, crew, {
    keyOf: hire => low(hire.name),
    incomingKey: person => low(nameOf(person)),
    make: (person, earlier): Hire => ({
      id: uid(),
      rate: '',
      rateUnit: 'day',
      days: '',
      notes: '',
      ...earlier,
      name: nameOf(person),
      role: person.role,
      phone: person.phone,
      email: person.email,
    }),
  });

  const crewCall = new Map(Object.entries(booking?.crewCall ?? {}));
  const crewStatus = new Map(Object.entries(booking?.crewStatus ?? {}));
  ids.slice(0, crew.length).forEach((id, index) => {
    const call = hhmm(crew[index]?.call);
    if (call) crewCall.set(id, call);
    else crewCall.delete(id);
  });
  const staying = new Set(lines.map(({ id }) => id));
  for (const { id } of booking?.hires ?? []) {
    if (staying.has(id)) continue;
    crewCall.delete(id);
    crewStatus.delete(id);
  }
  return { lines, ids, crewCall: Object.fromEntries(crewCall), crewStatus: Object.fromEntries(crewStatus) };
}

/** A schedule line holds nothing of the user's that could be kept, so the link's lines are always made anew. */
export function mergeSchedule(
  { schedule }: CrewDocument,
  booking: Booking | undefined,
): Merged<ScheduleLine> {
  const incoming = schedule
    .filter(({ time, item }) => time || item)
    .map(({ date, time, item }) => ({
      id: uid(),
      date,
      time: hhmm(time),
      // "Sunset" doesn't fit a time input, but the crew still needs to read it.
      item: hhmm(time) ? item : `${time} ${item}`.trim(),
    }));
  return replaceMade<ScheduleLine>(madeIn(booking, 'schedule'), booking?.callSheet?.schedule, incoming);
}

export const mergeShots = ({ shots }: CrewDocument, booking: Booking | undefined): Merged<Shot> =>
  carry(
    madeIn(booking, 'shots'),
    booking?.shots,
    shots.filter(({ text }) => text),
    {
      keyOf: shot => shot.text,
      incomingKey: shot => shot.text,
      make: ({ text, done }, earlier): Shot => ({
        id: uid(),
        ...earlier,
        text,
        done: done || !!earlier?.done,
      }),
    },
  );

export const mergeDeliverables = (
  { deliverables }: CrewDocument,
  booking: Booking | undefined,
): Merged<Deliverable> =>
  carry(
    madeIn(booking, 'deliverables'),
    booking?.deliverables,
    deliverables.filter(({ name }) => name),
    {
      keyOf: deliverable => deliverable.name,
      incomingKey: deliverable => deliverable.name,
      make: ({ name, duration, due, status }, earlier): Deliverable => ({
        id: uid(),
        link: '',
        delivered: '',
        ...earlier,
        name,
        duration,
        due,
        status: DELIV_STATUS.includes(status) ? status : earlier?.status || 'Planned',
      }),
    },
  );

interface Matching<T, Incoming> {
  keyOf: (line: T) => string;
  incomingKey: (entry: Incoming) => string;
  /** Builds the line to store. `earlier` is the line with the same key that the link made before. */
  make: (entry: Incoming, earlier: T | undefined) => T;
}

function carry<T extends Line, Incoming>(
  made: (line: Line) => boolean,
  current: readonly T[] = [],
  incoming: readonly Incoming[],
  { keyOf, incomingKey, make }: Matching<T, Incoming>,
): Merged<T> {
  const takeEarlier = pairer(current.filter(made), keyOf);
  return replaceMade(
    made,
    current,
    incoming.map(entry => make(entry, takeEarlier(incomingKey(entry)))),
  );
}

function replaceMade<T extends Line>(
  made: (line: Line) => boolean,
  current: readonly T[] = [],
  incoming: T[],
): Merged<T> {
  if (!incoming.length) return { lines: [...current], ids: current.filter(made).map(({ id }) => id) };
  return {
    lines: [...incoming.map(line => ({ ...line, shared: true })), ...current.filter(line => !made(line))],
    ids: incoming.map(({ id }) => id),
  };
}
