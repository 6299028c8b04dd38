/** Benchmarks moving a strip on a feature film's board against a short film's. */
import { expect, test } from 'vitest';
import { openBooking } from '../app/bookings/navigation';
import { bookings } from '../app/bookings/section';
import '../app/bookings/fixtures/plugged';
import { h } from '../app/core/base/element';
import { replace } from '../app/core/store/database';
import { blank, type Database, type Strip } from '../app/core/store/model';
import '../app/core/ui/hooks';
import { startHost } from '../app/shell/host';
import '../app/styles.css';
import { compare, report } from './bench';

const CAST = ['ANA', 'TOM', 'MIRA', 'DR. SMITH', 'THE HARBOUR MASTER'];

/**
 * The remainders vary the strips in a fixed pattern, so every call with the same numbers builds
 * the same board.
 */
function copyWith(scenes: number, days: number): Database {
  const list = Array.from({ length: scenes }, (_, at): Strip[] => {
    const strip: Strip = {
      id: `s${at}`,
      type: 'scene',
      scene: String(at + 1),
      ie: at % 3 ? 'INT' : 'EXT',
      set: `HARBOUR TAPROOM ${at % 17}`,
      tod: at % 4 ? 'DAY' : 'NIGHT',
      dn: '',
      desc: 'Ana finds the ledger under the bar and hides it when Tom comes in',
      cast: CAST.slice(at % 5),
      eighths: (at % 11) + 1,
      notes: '',
    };
    // Puts a day break after every 7.5 scenes on average. With 30 scenes and 4 days, the remainder
    // falls below 1 at scenes 8, 15, 23 and 30.
    return (at + 1) % (scenes / days) < 1 ? [strip, { id: `x${at}`, type: 'break' }] : [strip];
  });
  return {
    ...blank(),
    bookings: [{ id: 'b', date: '2026-03-03', board: { list: list.flat(), cast: CAST } }],
  };
}

test('a move', async () => {
  const [page, bar] = [h('main'), h('nav', { id: 'rolodex' })];
  document.body.append(bar, page);
  const film = (): Database => copyWith(300, 40);
  const short = (): Database => copyWith(30, 4);
  replace(film());
  startHost({ page, bar, sections: [{ ...bookings, load: () => bookings }], onNotice: () => undefined });
  await window.huvoGo?.('bookings');
  openBooking('b', { view: 'strips' });

  // Looks the handle up anew each time, as a move changes which strip is first.
  const first = (): HTMLElement => page.querySelector<HTMLElement>('.sb-handle')!;
  const isFirst = (id: string): boolean => first().closest('li')?.dataset.id === id;
  const frame = (): Promise<unknown> => new Promise(resolve => requestAnimationFrame(resolve));
  const move = async (): Promise<void> => {
    first().dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
    // Waits in microtasks rather than frames, so the time measured isn't rounded up to the next
    // frame. The move must therefore be drawn without waiting for a timer or a frame, or this loop
    // never ends.
    while (isFirst('s0')) await Promise.resolve();
    expect([isFirst('s1'), page.offsetHeight > 0]).toEqual([true, true]); // drawn and laid out
  };
  // Both sides run the same move; only the database put in place beforehand differs. The frames in
  // between let drawing and focus settle outside the move itself.
  const ratio = await compare(move, move, 25, async which => {
    await frame();
    replace(which ? short() : film());
    await frame();
    first().focus();
    await frame();
  });
  report('A strip moved on a board of 300 scenes over 40 days, against one of 30 over 4', ratio, 4);
});
