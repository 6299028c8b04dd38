/**
 * Some records are stored so that one change touches many fields, or so that two fields describe one thing. Before they
 * are compared or merged, they are converted to a form in which every change touches only what the user changed.
 */
import { addDays, daysBetween, ISO_DAY } from '../base/dates';
import { isObject } from '../base/value';

type Loose = Readonly<Record<string, unknown>>;

export interface MergeForm {
  of: (record: Loose) => Loose;
  /** Converts a merged record back to the form in which it is stored. */
  stored: (merged: Loose) => Loose;
}

const objectsIn = (list: unknown): Loose[] => (Array.isArray(list) ? list.filter(isObject) : []);

/** Adds milliseconds to the start and the end of a shift or break. */
const moved = (span: Loose, by: number): Loose => ({
  ...span,
  ...(typeof span.start === 'number' && { start: span.start + by }),
  ...(typeof span.end === 'number' && { end: span.end + by }),
});

function moveShift(shift: Loose, direction: 1 | -1): Loose {
  const by = direction * (Date.parse(String(shift.date)) || 0);
  if (!by) return shift;
  const breaks = Array.isArray(shift.breaks) && {
    breaks: objectsIn(shift.breaks).map(one => moved(one, by)),
  };
  return { ...moved(shift, by), ...breaks };
}

/** Counts a shift's times from the start of its date. Moving it to another day then changes only the date. */
export const TIMES_OF_DAY: MergeForm = {
  of: shift => moveShift(shift, -1),
  stored: shift => moveShift(shift, 1),
};

/** Joins the ids in `gear` with their quantities in `gearQty`. */
export const QUANTITIES: MergeForm = {
  of({ gear, gearQty, ...rest }) {
    const counts = new Map(Object.entries(isObject(gearQty) ? gearQty : {}));
    return {
      ...rest,
      ...(gearQty !== undefined && { gearQty: {} }),
      ...(Array.isArray(gear) && { gear: gear.map((id: string) => ({ id, qty: counts.get(id) })) }),
    };
  },
  stored({ gear, gearQty, ...rest }) {
    const items = objectsIn(gear);
    const counts = Object.fromEntries(items.flatMap(({ id, qty }) => (qty == null ? [] : [[id, qty]])));
    return {
      ...rest,
      ...((gearQty !== undefined || Object.keys(counts).length > 0) && { gearQty: counts }),
      ...(gear !== undefined && { gear: items.map(({ id }) => id) }),
    };
  },
};

function moveSchedule(booking: Loose, from: unknown, to: unknown): Loose {
  const { callSheet } = booking;
  const days = daysBetween(String(from), String(to));
  if (!days || !isObject(callSheet) || !Array.isArray(callSheet.schedule)) return booking;
  const schedule = objectsIn(callSheet.schedule).map(line =>
    ISO_DAY.test(String(line.date)) ? { ...line, date: addDays(String(line.date), days) } : line,
  );
  return { ...booking, callSheet: { ...callSheet, schedule } };
}

/**
 * Moves every call sheet's schedule to the same first day. Moving the shoot then changes only its date, and also moves the
 * lines that another device has added.
 */
export const BOOKING: MergeForm = {
  of: booking => QUANTITIES.of(moveSchedule(booking, booking.date, FIRST_DAY)),
  stored: booking => QUANTITIES.stored(moveSchedule(booking, FIRST_DAY, booking.date)),
};
const FIRST_DAY = '2000-01-01';

/**
 * Notes on each strip of a board which day break ends its day. Scheduling a scene then changes its day, and reordering
 * the scenes changes nobody's day. A strip without a break is not scheduled, and neither is one whose break is gone.
 */
export const STRIPS_WITH_DAYS: MergeForm = {
  of(board) {
    if (!Array.isArray(board.list)) return board;
    const strips = objectsIn(board.list);
    const breaks = strips.filter(isBreak);
    let ended = 0;
    const others = strips.flatMap(strip => {
      if (!isBreak(strip)) return [{ ...strip, day: breaks[ended]?.id ?? null }];
      ended++;
      return [];
    });
    return { ...board, list: [...breaks, ...others] };
  },
  stored(board) {
    if (!Array.isArray(board.list)) return board;
    const strips = objectsIn(board.list);
    const breaks = new Map(strips.filter(isBreak).map(end => [end.id, end]));
    const on = (wanted: unknown): Loose[] =>
      strips.flatMap(({ day, ...strip }) =>
        !isBreak(strip) && (breaks.has(day) ? day : null) === wanted ? [strip] : [],
      );
    return { ...board, list: [...[...breaks].flatMap(([id, end]) => [...on(id), end]), ...on(null)] };
  },
};

const isBreak = ({ type }: Loose): boolean => type === 'break';
