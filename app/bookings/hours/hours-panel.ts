/** The hours panel for one booking or for all: totals, a weekly chart and the list of shifts. */
import { fmtShort, fmtTime } from '../../core/base/dates';
import { h, nodes, type Child } from '../../core/base/element';
import { byId, db, subscribe } from '../../core/store/database';
import { lsGet, lsSet } from '../../core/store/device';
import type { Shift } from '../../core/store/model';
import { block, rowButton, rowNote } from '../../core/ui/block';
import { button, chipRow, stats } from '../../core/ui/components';
import { toolsRow } from '../../core/ui/control-rows';
import { facts } from '../../core/ui/facts';
import { onNewDay } from '../../core/ui/new-day';
import { settingsLink } from '../../core/ui/place-link';
import { redrawKeeping } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import { running } from './clocking';
import { exportCsv } from './hours-csv';
import './hours.css';
import { standardDay } from './settings';
import { editShift } from './shift-form';
import {
  breakMs,
  fmtHm,
  inRange,
  joinOverlapping,
  kindOf,
  onBreak,
  RANGES,
  stats as statsOf,
  workedMs,
} from './shifts';
import { hoursByProject } from './summaries';
import { weeklyChart } from './weekly-chart';

/**
 * Only the panel for all projects reads or writes this key.
 */
const RANGE = 'huvo-hours-range';

const KINDS = [
  ['all', 'Shoot + edit'],
  ['shoot', 'Shoot days'],
  ['edit', 'Edit / post'],
] as const;

const newestFirst = (a: Shift, b: Shift): number => b.start - a.start;

const titleOf = (shift: Shift): string | undefined => byId('bookings', shift.bookingId)?.title;

const projectName = (shift: Shift): string =>
  titleOf(shift) ?? (shift.bookingId ? 'Deleted booking' : 'No project');

// ---- Sections of the panel ----

function figures(shown: Shift[]): HTMLElement {
  // Needs joined shifts, so that time clocked on two devices is not added twice.
  const { worked, days, avg, breaks, overtime, longest } = statsOf(shown);
  return stats(
    [fmtHm(worked), 'hours'],
    [days, 'days'],
    [fmtHm(avg), 'avg day'],
    [fmtHm(breaks), 'breaks'],
    [fmtHm(overtime), 'overtime', `over ${standardDay()}h days`],
    [fmtHm(longest), 'longest day'],
  );
}

function runningNote(): HTMLElement | null {
  // Looks at the clock itself and not at the chosen period or kind, so the note stays whatever is
  // filtered.
  const live = running();
  return (
    live &&
    h(
      'p',
      { class: 'warn mild' },
      `Clock running on “${titleOf(live) ?? 'a booking'}” since ${fmtTime(live.start)}${onBreak(live) ? ' (on break)' : ''}.`,
    )
  );
}

function projectBars(shown: Shift[]): HTMLElement {
  const projects = hoursByProject(shown, projectName);
  // Bars are drawn relative to the longest project: with 8 and 4 hours they fill 100% and 50%. The
  // lower bound of 1 avoids a division by zero when no time has been worked yet.
  const most = Math.max(1, ...projects.map(({ worked }) => worked));
  return h(
    'ul',
    { class: 'project-bars' },
    projects.map(({ name, worked }) =>
      h(
        'li',
        { title: fmtHm(worked) },
        h('span', { class: 'name' }, name),
        h('span', { class: 'track' }, h('i', { style: `width: ${(worked / most) * 100}%` })),
        h('b', null, fmtHm(worked)),
      ),
    ),
  );
}

/** @param isCounted false if its hours count with those of a shift that it overlaps */
const shiftRow = (shift: Shift, withProject: boolean, isCounted: boolean): HTMLElement => {
  const { id, date, start, end, note } = shift;
  // A running shift has no end, so its row shows an ellipsis and a "running" pill in place of a
  // total.
  const times = `${fmtTime(start)} – ${end == null ? '…' : fmtTime(end)}`;
  return rowButton(
    `shift:${id}`,
    () => editShift(shift),
    h('b', null, fmtShort(date), kindOf(shift) === 'edit' && h('span', { class: 'st-edit' }, ' ✂ edit')),
    end == null
      ? h('span', { class: 'pill recording' }, 'running')
      : h('span', { class: 'pill' }, fmtHm(workedMs(shift))),
    withProject && h('span', null, projectName(shift)),
    h('span', { class: 'muted' }, facts(times, `breaks ${fmtHm(breakMs(shift))}`, note)),
    !isCounted && h('span', { class: 'muted' }, 'Overlapping hours are counted once'),
  );
};

// ---- The panel ----

export interface Panel {
  /**
   * Whoever opens a panel must call `destroy` when it goes away. Until then it stays subscribed
   * and keeps redrawing, even off the page.
   */
  el: HTMLElement;
  destroy: () => void;
}

export function hoursPanel({ bookingId }: { bookingId?: string | null } = {}): Panel {
  const all = !bookingId;
  // The stored value is used only if it is still one of the known periods, otherwise the month is.
  // One booking starts with all its hours.
  let range: string = all ? (RANGES.find(([key]) => key === lsGet(RANGE))?.[0] ?? 'month') : 'all';
  let kind = 'all';
  // Kept outside `parts`, like the period and the kind, so that it survives each redraw.
  const folds = new Set<string>();
  const el = h('div', { class: 'hours' });

  // Builds the whole content from the store and the variables above. A chip changes its variable
  // and calls `draw`, which comes back here, so no section is ever updated by itself.
  const parts = (): Child[] => {
    const inScope = db.shifts.filter(shift => all || shift.bookingId === bookingId);
    const hasEditing = inScope.some(shift => kindOf(shift) === 'edit');
    // Without the chips there would be no way to clear the filter.
    if (!hasEditing) kind = 'all';
    const ofKind = inScope.filter(shift => kind === 'all' || kindOf(shift) === kind).sort(newestFirst);
    // Two lists are kept from here on. `ofKind` has every shift, so that each can be opened and
    // corrected, and `counted` has overlapping ones joined, for adding up. The same eight hours
    // from two devices give two rows but one total of eight hours.
    const counted = joinOverlapping(ofKind).sort(newestFirst);
    // A row whose id is absent here was joined into another shift, and says so.
    const countedIds = new Set(counted.map(({ id }) => id));
    const isShown = (shift: Shift): boolean => inRange(shift, range);
    // The period limits the rows, figures, projects and export. The weekly chart gets `counted`
    // unfiltered, so it does not change with the period.
    const [rows, shown] = [ofKind.filter(isShown), counted.filter(isShown)];
    return [
      chipRow('Period', RANGES, range, value => {
        range = value;
        if (all) lsSet(RANGE, value);
        draw();
      }),
      hasEditing &&
        chipRow('Kind of work', KINDS, kind, value => {
          // The kind is not stored, so each new panel starts with both.
          kind = value;
          draw();
        }),
      figures(shown),
      runningNote(),
      block('Hours per week', weeklyChart(counted, folds)),
      all && shown.length > 0 && block('By project', projectBars(shown)),
      block(
        {
          title: `Days (${rows.length})`,
          action: toolsRow(
            'Days',
            button('+ Add hours', () => editShift(null, bookingId), '', { 'data-fk': 'add-hours' }),
            shown.length > 0 && button('⬇ CSV', () => exportCsv(shown)),
          ),
        },
        rows.length
          ? rows.map(shift => shiftRow(shift, all, countedIds.has(shift.id)))
          : rowNote('No hours in this period. Start work from the booking on the day, or add hours by hand.'),
      ),
      h(
        'p',
        { class: 'muted small' },
        `Overtime counts anything beyond a ${standardDay()}-hour day. Change the standard day and the default approved break under `,
        settingsLink('Hours & breaks'),
        '.',
      ),
    ];
  };
  // The content is replaced but `el` stays the same element, so the page or sheet that holds it
  // needs no update.
  const draw = (): void => redrawKeeping(el, () => el.replaceChildren(...nodes(parts())));

  draw();
  // "This week" and the other periods begin anew at midnight.
  const stops = [subscribe(draw), onNewDay(draw)];
  // Ends both subscriptions, to the store and to the change of day.
  return { el, destroy: () => stops.forEach(stop => stop()) };
}

export function openHoursSheet(bookingId?: string | null): void {
  const title = bookingId ? `Hours — ${byId('bookings', bookingId)?.title ?? ''}` : 'Hours & statistics';
  const { el, destroy } = hoursPanel({ bookingId });
  // Closing the sheet destroys the panel, which nothing else here would do.
  sheet(title, el, { onClose: destroy });
}
