/** Benchmarks the booking page with years of bookings in the database. */
import { expect, test } from 'vitest';
import '../app/bookings/fixtures/plugged';
import { openBooking } from '../app/bookings/navigation';
import { h } from '../app/core/base/element';
import { DATABASE } from '../app/core/keys';
import { bigCopy } from '../app/core/store/fixtures/big-copy';
import { db, replace, serialize } from '../app/core/store/database';
import type { Booking, Database } from '../app/core/store/model';
import { normalise } from '../app/core/store/shape';
import '../app/core/ui/hooks';
import { afterPaint } from '../app/core/ui/redraw';
import { startHost } from '../app/shell/host';
import { SECTIONS } from '../app/shell/sections';
import '../app/styles.css';
import { compare, mainThreadTime, report } from './bench';

const full = normalise(bigCopy());
const ID = 'job';

/** Builds a database of plain bookings. localStorage holds about two thousand of them. */
function copyOf(size: number): Database {
  // Repeats the source bookings in turn until `size` is reached. The index is added to each id,
  // because repeated ids would make two bookings look like one.
  const bookings = Array.from({ length: size }, (_, at): Booking => {
    // The bulky parts are dropped and the shots cut to six, so that thousands of copies still fit
    // in localStorage.
    const { quote, invoice, budget, board, ...planned } = full.bookings[at % full.bookings.length]!;
    return { ...planned, id: `${planned.id}-${at}`, notes: '', shots: planned.shots?.slice(0, 6) };
  });
  // The first booking gets the fixed id that the test opens. Its status puts the checklist in the
  // stage whose tick `isStored` looks up in `bookings[0]`.
  return {
    ...full,
    logs: [],
    bookings: [{ ...bookings[0]!, id: ID, status: 'Confirmed' }, ...bookings.slice(1)],
  };
}

test('a tick on a checklist', async () => {
  const [page, bar] = [h('main'), h('nav')];
  document.body.append(bar, page);
  replace(copyOf(1));
  startHost({ page, bar, sections: SECTIONS, onNotice: () => undefined });
  await window.huvoGo?.('bookings');
  openBooking(ID);
  page.querySelector<HTMLElement>('#bk-work summary')?.click();

  // Searches again on each call, because a redraw can replace the box.
  const firstBox = (): HTMLInputElement => page.querySelector<HTMLInputElement>('.checklist input')!;
  const frame = (): Promise<unknown> => new Promise(resolve => requestAnimationFrame(resolve));
  // The state that the box must have after the next measured run. The prepare steps set it to the
  // opposite of what is shown, and `shown`, `stored` and `isStored` compare with it.
  let wanted = false;
  /** Does the work needed to paint a tick, repeated enough to be measurable. */
  const shown = async (): Promise<void> => {
    // The number must be odd: 51 clicks leave the box flipped, as `wanted` says, while an even
    // number would end where it began.
    for (let ticks = 0; ticks < 51; ticks++) {
      firstBox().click();
      // Lets promise callbacks queued by the click run first. Reading `offsetHeight` then forces
      // the layout, which would otherwise wait for the next frame and escape the timing.
      await Promise.resolve();
      expect(page.offsetHeight).toBeGreaterThan(0); // laid out
    }
    expect(firstBox().checked).toBe(wanted);
  };
  // A missing entry counts as unticked, because `!!` turns it into `false` before the comparison.
  const isStored = (): boolean => !!db.bookings[0]?.checks?.['confirmed:deposit-received'] === wanted;
  const stored = async (): Promise<void> => {
    firstBox().click();
    while (!isStored()) await new Promise(resolve => setTimeout(resolve));
    expect([firstBox().checked, page.offsetHeight > 0]).toEqual([wanted, true]); // drawn again and laid out
  };
  const copies = [copyOf(2000), copyOf(20)];
  const prepare = async (which: number): Promise<void> => {
    // Waits until the ticks of the previous run have reached the database. If it were replaced
    // earlier, a late change could land in the new copy.
    while (!isStored()) await frame();
    replace(copies[which]!);
    await frame();
    wanted = !firstBox().checked;
  };
  const against = 'with 2,000 bookings, against the same page with 20';
  report(`A tick on a checklist shown ${against}`, await compare(shown, shown, 15, prepare), 3);

  const wholeTick = async (): Promise<void> => {
    await stored();
    await afterPaint();
  };
  const bareWrite = (): void => localStorage.setItem(DATABASE, JSON.stringify(db));
  const sized = normalise(bigCopy(1.5e6));
  // The small booking goes first, so the page still shows the id it opened and `isStored` still
  // reads index 0.
  const large = { ...sized, bookings: [...copyOf(1).bookings, ...sized.bookings] };
  let turn = 0;
  while (!isStored()) await frame();
  const prepareLarge = async (): Promise<void> => {
    // Browsers skip the write of a value that is already stored.
    replace({ ...large, updatedAt: turn++ });
    await afterPaint();
    wanted = !firstBox().checked;
  };
  // Measured in main-thread time, because `stored` polls with timers and `afterPaint` waits, and
  // elapsed time would count those pauses as work.
  const ratio = await compare(wholeTick, bareWrite, 31, prepareLarge, mainThreadTime);
  const size = (serialize().length / 1e6).toFixed(1);
  report(
    `A whole tick (store, write, redraw, paint) with ${size} MB, against stringify and setItem`,
    ratio,
    2,
  );
});
