/**
 * Merges a link's crew, schedule, shots and deliverables into a booking. In every list the link's lines come first, in its
 * order, and the user's own lines stay after them. A list that the link leaves empty changes nothing.
 *
 * Links carry no line ids. `shared.sentLines` holds what the link supplied for each line, so that a line is found again
 * although the user renamed it, and only what the link changed since is taken over.
 */
import { DELIV_STATUS } from '../../bookings/lists/deliverable-states';
import { uid } from '../../core/base/text';
import type { Booking, Deliverable, Hire, ScheduleLine, SentDetails, Shot } from '../../core/store/model';
import type { CrewDocument } from '../documents/crew';
import { fold, follow, hhmm, low, newLineId, pairUp, RENAMED_PERSON_KEYS } from './compare';

interface Line {
  readonly id: string;
  readonly shared?: true;
}

type Kind = 'hires' | 'schedule' | 'shots' | 'deliverables';

/** The fields of a line that a link supplies, as the booking would hold them. */
type Values<Field extends string> = Readonly<Record<Field, string>>;

export interface MergedLines<T> {
  lines: T[];
  /** The ids of the link's lines. */
  ids: string[];
  /** What the link supplied for each of them, by id. */
  sent: [id: string, details: SentDetails][];
}

type MergedHires = MergedLines<Hire> & Required<Pick<Booking, 'crewCall' | 'crewStatus'>>;

/** The crew become hires of this booking, never people on the Crew list. */
export function mergeHires({ crew }: CrewDocument, booking: Booking | undefined): MergedHires {
  // A call time is stored apart from its hire, but belongs to the same line of the link.
  const calls = new Map(Object.entries(booking?.crewCall ?? {}));
  const current = (booking?.hires ?? []).map((hire): Hire & { call?: string } => ({
    ...hire,
    call: calls.get(hire.id),
  }));
  const { lines, ...merged } = mergeLines(booking, 'hires', current, {
    incoming: crew.map(({ name, role, phone, email, call }) => ({
      name: name || role || 'Crew',
      role,
      phone,
      email,
      call: hhmm(call),
    })),
    keys: [({ name }) => low(name), ...RENAMED_PERSON_KEYS],
    make: (values, earlier) => ({
      rate: '',
      rateUnit: 'day',
      days: '',
      notes: '',
      ...earlier,
      ...values,
    }),
  });

  const staying = new Set(lines.map(({ id }) => id));
  const dropped = new Set(current.map(({ id }) => id).filter(id => !staying.has(id)));
  for (const { id, call } of lines) {
    if (call) calls.set(id, call);
    else calls.delete(id);
  }
  const withoutDropped = <T>(entries: Iterable<[string, T]>): Record<string, T> =>
    Object.fromEntries([...entries].filter(([id]) => !dropped.has(id)));
  return {
    ...merged,
    lines: lines.map(({ call: _, ...hire }) => hire),
    crewCall: withoutDropped(calls),
    crewStatus: withoutDropped(Object.entries(booking?.crewStatus ?? {})),
  };
}

export const mergeSchedule = (
  { schedule }: CrewDocument,
  booking: Booking | undefined,
): MergedLines<ScheduleLine> =>
  mergeLines(booking, 'schedule', booking?.callSheet?.schedule, {
    incoming: schedule
      .filter(({ time, item }) => time || item)
      .map(({ date, time, item }) => ({
        date,
        time: hhmm(time),
        // "Sunset" doesn't fit a time input, but the crew still needs to read it.
        item: hhmm(time) ? item : `${time} ${item}`.trim(),
      })),
    keys: [
      ({ date, time, item }) => `${date}|${time}|${item}`,
      ({ date, item }) => item && `${date}|${item}`,
    ],
    make: (values, earlier): ScheduleLine => ({ ...earlier, ...values }),
  });

export function mergeShots({ shots }: CrewDocument, booking: Booking | undefined): MergedLines<Shot> {
  const incoming = shots.filter(({ text }) => text);
  return mergeLines(booking, 'shots', booking?.shots, {
    incoming: incoming.map(({ text }) => ({ text })),
    keys: [({ text }) => text],
    make: (values, earlier, place): Shot => ({
      ...earlier,
      ...values,
      done: !!incoming[place]?.done || !!earlier?.done,
    }),
  });
}

export const mergeDeliverables = (
  { deliverables }: CrewDocument,
  booking: Booking | undefined,
): MergedLines<Deliverable> =>
  mergeLines(booking, 'deliverables', booking?.deliverables, {
    incoming: deliverables
      .filter(({ name }) => name)
      .map(({ name, duration, due, status }) => ({
        name,
        duration,
        due,
        status: DELIV_STATUS.includes(status) ? status : '',
      })),
    keys: [
      ({ name }) => name,
      // The sender can have renamed it: "Main film" to "Main film (16:9)".
      ({ name, duration, due }) => `${duration}|${due}|${fold(name).split(' ')[0] ?? ''}`,
    ],
    make: (values, earlier): Deliverable => ({
      link: '',
      delivered: '',
      ...earlier,
      ...values,
      status: values.status || earlier?.status || 'Planned',
    }),
  });

interface Incoming<T, Field extends string> {
  incoming: readonly Values<Field>[];
  /** Functions that return a line's identity. Lines with an equal one are the same line, as in `pairUp`. */
  keys: readonly ((values: Values<Field>) => string)[];
  /**
   * Builds the line to store.
   * @param earlier the line that the link made before
   * @param place the index in `incoming`
   */
  make: (values: Values<Field | 'id'>, earlier: T | undefined, place: number) => T;
}

function mergeLines<Field extends string, T extends Line & { readonly [F in Field]?: string }>(
  booking: Booking | undefined,
  kind: Kind,
  current: readonly T[] = [],
  { incoming, keys, make }: Incoming<T, Field>,
): MergedLines<T> {
  // Edit forms rewrite a line without its `shared` flag, so the ids in the booking's mark count too.
  const ids = new Set(booking?.shared?.rows?.[kind]);
  const isMade = (line: Line): boolean => line.shared === true || ids.has(line.id);
  const sentBefore = new Map(Object.entries(booking?.shared?.sentLines ?? {}));
  const made = current.filter(isMade);
  if (!incoming.length)
    return {
      lines: [...current],
      ids: made.map(({ id }) => id),
      sent: made.flatMap(({ id }) => {
        const details = sentBefore.get(id);
        return details ? [[id, details]] : [];
      }),
    };

  const fields = Object.keys(incoming[0] ?? {}) as Field[];
  const valuesOf = (value: (field: Field) => string): Values<Field> =>
    Object.fromEntries(fields.map(field => [field, value(field)])) as Values<Field>;
  const earlier = made.map(line => ({
    ...valuesOf(field => String(sentBefore.get(line.id)?.[field] ?? line[field] ?? '')),
    line,
  }));
  const pairs = pairUp(incoming, earlier, keys);
  const taken = new Set(current.map(({ id }) => id));
  const lines = incoming.map((entry, place) => {
    const line = pairs.get(entry)?.line;
    const base = line && sentBefore.get(line.id);
    const values = line ? valuesOf(field => follow(entry[field], base?.[field], line[field])) : entry;
    const id = line?.id ?? (booking ? newLineId(`${booking.id}-${kind}`, entry, taken) : uid());
    return { ...make({ ...values, id }, line, place), shared: true };
  });
  return {
    lines: [...lines, ...current.filter(line => !isMade(line))],
    ids: lines.map(({ id }) => id),
    sent: lines.map(({ id }, place) => [id, incoming[place] ?? {}]),
  };
}
