/** Asks what a file that another app handed over is to become. */
import { h, type Child } from '../../core/base/element';
import { todayISO } from '../../core/base/dates';
import { joinWithDots, reason } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { byDate, endOf } from '../../core/store/queries';
import { block, row, rowButton, rowNote } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { oneAtATime } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';
import { lazyOpener } from '../../core/ui/secondary-action';
import { sheet, sheetFoot, type Sheet } from '../../core/ui/sheet';
import { unlocked } from '../receive/ready';
import { isScriptOnly, isTable, isWorkbook, looksLikeBackup } from './file-kind';
import './share-in.css';

/** The number of bookings offered as buttons. The rest are in a list under them. */
const SHOWN = 12;

/** Opens the file's sheet once the app is unlocked. Doesn't wait for the user's choice. */
export async function arrived(file: File): Promise<void> {
  await unlocked();
  const opened: Sheet = sheet(
    'A file for Zarn',
    h(
      'div',
      { class: 'handed-in' },
      h('b', null, file.name),
      choices(file, () => opened.close()),
    ),
  );
}

function choices(file: File, close: () => void): Child {
  /** The sheet stays open until the code behind the choice has loaded, so that a failure doesn't lose the file. */
  const choice = <Part>(
    label: string,
    failure: string,
    load: () => Promise<Part>,
    use: (part: Part) => unknown,
    look?: 'primary',
  ): HTMLButtonElement => {
    const open = lazyOpener(failure, async () => {
      const part = await load();
      // The user can have closed the sheet meanwhile.
      if (!control.isConnected) return;
      close();
      await use(part);
    });
    const control = button(label, open, look);
    return control;
  };
  const kitList = (look?: 'primary'): HTMLButtonElement =>
    choice(
      '🎥 Kit list for Equipment',
      'Could not open the import',
      () => import('../../resources/gear/import/sheet'),
      ({ openGearImport }) => openGearImport({ file }),
      look,
    );
  const script = (label: string, prompter: boolean, look?: 'primary'): HTMLButtonElement =>
    choice(
      label,
      'Could not open TC Notes',
      () => import('../../tcnotes/open'),
      ({ receiveSharedFile }) => receiveSharedFile(file, { prompter }),
      look,
    );

  if (looksLikeBackup(file))
    return [
      h(
        'p',
        null,
        'A Zarn backup. Restoring it replaces what is on this device with what the file holds; Zarn asks once more before it does.',
      ),
      sheetFoot(
        choice(
          'Restore this backup',
          'Could not open the backup',
          () => import('../../backups/backup'),
          ({ importData }) => importData(file),
          'primary',
        ),
        button('Not now', close),
      ),
    ];
  if (isWorkbook(file))
    return [
      h(
        'p',
        null,
        'If it is the kit list you already keep, bring it into Equipment: you check it there before anything is added.',
      ),
      h('div', { class: 'actions' }, kitList('primary')),
    ];
  return [
    h('p', null, explanation(file)),
    h(
      'div',
      { class: 'actions' },
      script('🎬 Script for TC Notes', false, 'primary'),
      script('📜 Teleprompter', true),
      isTable(file) && kitList(),
    ),
    !isScriptOnly(file) && shotListChoice(file, close),
  ];
}

function explanation(file: File): string {
  if (isScriptOnly(file))
    return 'Use it as a script in TC Notes, or read it on the teleprompter (it gets a log of its own, where each take is logged).';
  const text =
    'Use it as a script in TC Notes, read it on the teleprompter (it gets a log of its own, where each take is logged), or use it as a shot list for a booking: one shot per line, with each scene’s heading above its shots.';
  return isTable(file)
    ? `${text} Or, if it is the kit list you already keep, bring it into Equipment: you check it there before anything is added.`
    : text;
}

/** The bookings that a shot list can go to: first the coming ones, soonest first, then the past ones, latest first. */
function forShots(): Booking[] {
  const open = db.bookings
    .filter(({ status }) => status !== 'Cancelled' && status !== 'Archived')
    .sort(byDate);
  const isComing = (booking: Booking): boolean => endOf(booking) >= todayISO();
  return [...open.filter(isComing), ...open.filter(booking => !isComing(booking)).reverse()];
}

const nameOf = ({ title, date }: Booking): string => joinWithDots(title, date);

function shotListChoice(file: File, close: () => void): HTMLElement {
  const title = 'Shot list for a booking';
  const bookings = forShots();
  if (!bookings.length)
    return block({ title, level: 3 }, rowNote('No active booking to add a shot list to.'));
  const add = oneAtATime(async (booking: Booking) => {
    try {
      const { shotList } = await import('./shot-list');
      await shotList(booking, file, { close });
    } catch (failure) {
      toast(`Could not read that file: ${reason(failure)}`);
    }
  });
  const rest = bookings.slice(SHOWN);
  return block(
    { title, level: 3 },
    bookings.slice(0, SHOWN).map(booking => rowButton(booking.id, () => add(booking), nameOf(booking))),
    rest.length > 0 && moreBookings(rest, add),
  );
}

function moreBookings(rest: Booking[], add: (booking: Booking) => unknown): HTMLElement {
  const chooser = h(
    'select',
    {
      'aria-label': 'More bookings',
      onchange() {
        const booking = rest[chooser.selectedIndex - 1];
        chooser.selectedIndex = 0;
        if (booking) void add(booking);
      },
    },
    h('option', null, `More bookings (${rest.length})…`),
    rest.map(booking => h('option', null, nameOf(booking))),
  );
  return row(chooser);
}
