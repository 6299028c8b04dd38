import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, doubleClick, find, press, texts, topSheet } from '../../../test/dom';
import { fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { byId, changeRecord, replace, subscribe, upsert } from '../../core/store/database';
import { blank, type Booking, type SceneStrip, type Strip } from '../../core/store/model';
import { redrawKeeping } from '../../core/ui/redraw';
import '../../styles.css';
import { end, taproom as scene } from '../fixtures/strips';
import { go, openBooking } from '../navigation';
import { bookings } from '../section';
import '../fixtures/plugged';

let card: HTMLElement;
let stop: () => void;
const render = (): void => void bookings.render(card);

beforeEach(async () => {
  await page.viewport(1280, 800);
  replace(blank());
  card = h('section', { class: 'page-card' });
  document.body.replaceChildren(card);
  render();
  stop = subscribe(() => redrawKeeping(card, render));
});
afterEach(() => {
  vi.restoreAllMocks();
  stop();
  document.body.replaceChildren();
});

const banner = (id: string, text: string): Strip => ({ id, type: 'banner', text });

const open = (list?: Strip[], fields: Partial<Booking> = {}, cast: string[] = []): void => {
  const board = list && { list, cast };
  upsert('bookings', { id: 'b', title: 'Harbour film', date: '2026-03-03', board, ...fields });
  openBooking('b', { view: 'strips' });
};
const stored = (): Booking => byId('bookings', 'b')!;
const strip = (id: string) => stored().board?.list?.find(its => its.id === id);
const order = (): string =>
  [...card.querySelectorAll<HTMLElement>('.sb-board > [data-id]')].map(its => its.dataset.id).join(' ');
const control = (key: string): HTMLElement => find(`[data-fk="${key}"]`, card);
const focused = (): string | undefined => (document.activeElement as HTMLElement).dataset.fk;
/** Clicks in the top sheet, because the page below has buttons with the same names. */
const choose = (name: string) => press(name, topSheet());
const expectAnnounced = (words: string) =>
  expect.poll(() => document.getElementById('sr-live')?.textContent).toBe(words);
const expectText = (words: string) =>
  expect.element(page.getByText(words, { exact: true })).toBeInTheDocument();

test('a strip shows its details and has an accessible label, and a day shows its totals', () => {
  open(
    [
      scene('4', { ie: 'ext.', tod: 'DUSK', desc: 'Ana waits', cast: ['TOM', 'ZED', 'ANA'], eighths: 3 }),
      scene('5'),
      end('x'),
      end('y'),
      { id: 'z', type: 'scene', eighths: 1 } as SceneStrip,
      banner('n', ''),
    ],
    { endDate: '2026-03-04', client: 'Acme' },
    ['ANA', 'TOM'],
  );
  expect(texts('.sb-title > *, .sb-status')).toEqual([
    'Stripboard & shot list',
    'Harbour film · Acme',
    '3 scenes · 1 4/8 pages · 2 shooting days · 1 not scheduled yet',
  ]);
  expect(texts('.sb-edit')).toEqual([
    '4TAPROOMAna waitsEXT · DUSKCast 1, 23/8',
    '5TAPROOMINT · DAY1',
    '——— · DAY1/8',
    'Banner',
  ]);
  expect(control('b4').ariaLabel).toBe('Scene 4, EXT DUSK, TAPROOM, Ana waits, 3/8 pages, cast 1, 2. Edit');
  expect(control('bz').ariaLabel).toBe('Scene without a number, no INT or EXT DAY, no set, 1/8 pages. Edit');
  expect(control('b4').parentElement?.className).toBe('sb-strip sb-ext-night');
  expect(texts('.sb-break > p')).toEqual([
    `End of day 1 of 2 · ${fmtShort('2026-03-03')} · 1 3/8 pages · 2 scenes`,
    `End of day 2 of 2 · ${fmtShort('2026-03-04')} · 0/8 pages · 0 scenes`,
  ]);
  expect(texts('.sb-board h2')).toEqual(['Not scheduled yet · 1 scene']);
});

test('an empty board shows how to begin, and warns when its days differ from the booking', async () => {
  open(undefined, { endDate: '2026-03-05' });
  expect(texts('.sb-status')).toEqual(['No scenes yet']);
  expect(texts('.sb-tools .primary')).toEqual(['📄 Scenes from a script']);
  expect(card.querySelector('.sb-tools2')).toBeNull();
  expect(texts('.sb-board h2')).toEqual(['Not scheduled yet: drag scenes up into a day']);
  expect(order()).toBe('day-1 day-2 day-3');

  const ask = vi.spyOn(window, 'confirm').mockReturnValue(true);
  control('xday-1').focus();
  await press('Remove day 1');
  expect(ask).toHaveBeenLastCalledWith('Remove day 1? Its scenes join the next day.');
  await expect.poll(focused).toBe('hday-2');
  await press('Remove day 2');
  expect(ask).toHaveBeenLastCalledWith('Remove day 2? Its scenes go back to Not scheduled yet.');
  // This day's ✕ was clicked without having the focus, so the next arrow key must not move a strip.
  await expect.poll(() => document.activeElement?.tagName).toBe('H1');
  await expectText('The booking has 3 days but the board has 1.');
  await press('Add the missing days');
  await expectText('2 shooting days added');
  await press('＋ Day');
  await expectText(
    "The board has more shooting days than the booking's 3; days without a date follow on. Change the booking's end date to give them dates.",
  );
  expect(texts('.sb-break > p')[3]).toBe('End of day 4 of 4 · 0/8 pages · 0 scenes');

  changeRecord('bookings', 'b', booking => void (booking.board = { list: [] }));
  await expectText('There are no shooting days: ＋ Day adds one.');
  expect(texts('.sb-board h2, .sb-missing')).toEqual([]);
});

test('the arrow keys move a strip, announce its position and keep the focus on its handle', async () => {
  const passed = vi.fn();
  document.addEventListener('keydown', passed);
  open([scene('4', { eighths: 11 }), end('x'), scene('5'), end('y'), banner('n', 'Lunch')]);
  control('h4').focus();
  const kept = control('h5');
  await userEvent.keyboard('{ArrowUp}');
  expect(document.getElementById('sr-live')).toBeNull();
  await userEvent.keyboard('{ArrowDown}');
  expect(order()).toBe('x 4 5 y n');
  await expectAnnounced('scene 4, TAPROOM moved down, day 2, which now has 2 3/8 pages');
  expect([focused(), control('h5') === kept]).toEqual(['h4', true]);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  await expectAnnounced('scene 4, TAPROOM moved down, not scheduled');

  control('hx').focus();
  await userEvent.keyboard('{ArrowDown}');
  expect(order()).toBe('5 x y 4 n');
  await expectAnnounced('end of day 1 moved down, end of day 1 now has 1 page');
  control('hn').focus();
  await userEvent.keyboard('{ArrowDown}');
  // On a strip rather than its handle, the arrow keys only move the focus.
  control('b5').focus();
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{ArrowDown}');
  expect([order(), focused()]).toEqual(['5 x y 4 n', 'b4']);
  document.removeEventListener('keydown', passed);
  expect(passed).not.toHaveBeenCalled();
});

test('the handle opens a menu that moves a strip to any day', async () => {
  open([scene('4'), end('x'), end('y')]);
  control('h4').focus();
  await userEvent.keyboard('{Enter}');
  expect(
    page.getByRole('dialog', { name: 'Move scene 4, TAPROOM' }).getByRole('button').elements(),
  ).toHaveLength(6);
  await choose('End of day 2');
  expect([order(), focused()]).toEqual(['x 4 y', 'h4']);
  await expectAnnounced('scene 4, TAPROOM moved to the end of day 2');
  await userEvent.keyboard('{Enter}');
  await choose('Not scheduled yet');
  expect(order()).toBe('x y 4');
  await press(/^Move end of day 1/);
  expect(texts('.sheet .sb-moves > button')).toEqual(['↑ Up one', '↓ Down one']);
  await press('↓ Down one');
  expect(order()).toBe('y x 4');

  control('h4').click();
  changeRecord('bookings', 'b', ({ board }) => void (board!.list = [end('y'), end('x')]));
  await choose('End of day 2');
  await expectText('That was deleted meanwhile, so the change was not saved.');
});

/** Dispatches a pointer event at an exact y coordinate. */
const point = (type: string, target: EventTarget, clientY: number, pointerId = 1): boolean =>
  target.dispatchEvent(
    new PointerEvent(type, {
      pointerId,
      clientY,
      isPrimary: pointerId === 1,
      bubbles: true,
      cancelable: true,
    }),
  );
const middle = (id: string): number => {
  const { top, height } = control(`h${id}`).getBoundingClientRect();
  return top + height / 2;
};
const marks = (): number => document.querySelectorAll('.sb-ghost, .sb-drop, .sb-moving, .sb-dragging').length;
const menus = (): number => document.querySelectorAll('.sheet').length;

test('a press that moves six pixels is a tap, and one that moves seven a drag', () => {
  open([scene('4'), scene('5'), end('x')]);
  const from = middle('4');
  const release = (at: number): void => {
    point('pointerup', window, at);
    control('h4').click();
  };
  point('pointerdown', control('h4'), from);
  point('pointermove', window, from + 6);
  expect(marks()).toBe(0);
  release(from + 6);
  expect(menus()).toBe(1);
  document.querySelector<HTMLElement>('[aria-label="Close"]')?.click();

  point('pointerdown', control('h4'), from);
  point('pointermove', window, from + 7);
  expect(marks()).toBe(4);
  expect(point('pointermove', window, middle('5') + 30, 2)).toBe(true);
  release(from + 7);
  expect([order(), marks(), menus()]).toEqual(['4 5 x', 0, 0]);
  expect(document.getElementById('sr-live')).toBeNull();
  control('h4').click();
  expect(menus()).toBe(1);
});

test('Escape ends a drag, and the release that follows opens nothing', () => {
  open([scene('4'), scene('5'), end('x')]);
  const [from, to] = [middle('4'), middle('x') + 2];
  point('pointerdown', control('h4'), from);
  point('pointermove', window, to);
  const key = new KeyboardEvent('keydown', { key: 'Escape', cancelable: true });
  expect([document.dispatchEvent(key), marks()]).toEqual([false, 0]);
  point('pointermove', window, to + 1);
  point('pointerup', window, to + 1);
  control('h4').click();
  expect([order(), marks(), menus()]).toEqual(['4 5 x', 0, 0]);

  point('pointerdown', control('h4'), from);
  point('pointermove', window, to);
  point('pointercancel', window, to);
  expect([order(), marks()]).toEqual(['4 5 x', 0]);
});

test('a drag survives a re-render and keeps strips that were added meanwhile', async () => {
  open([scene('4'), scene('5'), end('x'), end('y')]);
  point('pointerdown', control('h4'), middle('4'));
  point('pointermove', window, middle('x') + 2);
  changeRecord('bookings', 'b', ({ board }) => {
    board!.list = [scene('4', { desc: 'Changed' }), scene('5'), end('x'), scene('6'), end('y')];
  });
  await expect.poll(marks).toBe(4);
  expect(card.querySelector('.sb-moving')?.textContent).toContain('Changed');
  point('pointerup', window, middle('x') + 2);
  expect([order(), marks()]).toEqual(['5 x 4 6 y', 0]);
  await expect.poll(focused).toBe('h4');
  expect(strip('4')).toMatchObject({ desc: 'Changed' });

  // The board re-renders, and the pointer is released before the next frame.
  point('pointerdown', control('h5'), middle('5'));
  point('pointermove', window, middle('y') + 2);
  changeRecord('bookings', 'b', ({ board }) => void board!.list!.push(scene('7')));
  point('pointerup', window, middle('y') + 2);
  expect(order()).toBe('x 4 6 y 5 7');
});

test('the scene form adds and edits a scene, and moves it to the chosen day', async () => {
  open([scene('3'), scene('12A'), scene('A40'), end('x')], {}, ['ANA']);
  await press('＋ Scene');
  const field = (name: string) => page.getByRole('dialog').getByLabelText(name);
  await expect.element(field('Scene number')).toHaveValue('13');
  await field('Set or location').fill('quay');
  await field('Cast in the scene').fill('ana, Tom ,ANA,');
  await field('Pages').fill('1 3/8');
  await choose('Add');
  await expectText('Scene added');
  const added = stored().board?.list?.at(-1);
  expect(added).toMatchObject({ scene: '13', ie: 'INT', set: 'QUAY', cast: ['ANA', 'TOM'], eighths: 11 });
  expect(stored().board?.cast).toEqual(['ANA', 'TOM']);
  expect(focused()).toBe(`b${added?.id}`);

  control('b3').click();
  await field('Set or location').fill('bar');
  await field('Pages').fill('1/4');
  // Another window edits the board while the form is open.
  changeRecord('bookings', 'b', ({ board }) => {
    board!.list = [scene('12A'), scene('3', { desc: 'Ana waits' }), scene('A40'), end('x')];
  });
  await choose('Save');
  await expectText('Pages not understood, so they were left as they were: use eighths, like 1 3/8');
  expect(strip('3')).toEqual(scene('3', { set: 'BAR', desc: 'Ana waits' }));
  expect(order()).toBe('12A 3 A40 x');

  control('b3').click();
  await field('Shooting day').selectOptions('Not scheduled yet');
  await field('Pages').fill('');
  await choose('Save');
  expect([order(), strip('3')]).toEqual(['12A A40 x 3', expect.objectContaining({ eighths: 0 })]);

  vi.spyOn(window, 'confirm').mockReturnValue(true);
  control('bA40').click();
  await choose('Delete');
  await expectText('Scene removed');
  expect([order(), focused()]).toEqual(['12A x 3', 'hx']);
});

test('saving an unchanged form keeps the stored cast names and page count', async () => {
  const strange = scene('1', { cast: ['SMITH, JR.', 'Ana'], eighths: 3, ie: '' });
  open([strange, end('x')], {}, ['SMITH, JR.', 'Ana']);
  control('b1').click();
  await choose('Save');
  expect(strip('1')).toEqual({ ...strange, ie: 'INT' });
  expect(stored().board?.cast).toEqual(['SMITH, JR.', 'Ana']);
});

test("adding a name to a scene's cast keeps concurrent changes to that cast", async () => {
  open([scene('1', { cast: ['ANA', 'TOM'] }), end('x')], {}, ['ANA', 'TOM']);
  control('b1').click();
  await page.getByLabelText('Cast in the scene').fill('ANA, TOM, ZED');
  // Another window renames Tom and adds Ben.
  changeRecord('bookings', 'b', ({ board }) => {
    board!.list = [scene('1', { cast: ['ANA', 'THOMAS', 'BEN'] }), end('x')];
    board!.cast = ['ANA', 'THOMAS', 'BEN'];
  });
  await choose('Save');
  expect(strip('1')).toMatchObject({ cast: ['ANA', 'ZED', 'THOMAS', 'BEN'] });
  expect(stored().board?.cast).toEqual(['ANA', 'THOMAS', 'BEN', 'ZED']);
});

test('a banner goes to the end of its day', async () => {
  open([scene('1'), end('x')]);
  await press('＋ Banner');
  await page.getByLabelText('Banner text').fill('Lunch');
  await page.getByLabelText('Shooting day').selectOptions(`Day 1 · ${fmtShort('2026-03-03')}`);
  await choose('Add');
  await press('Lunch');
  await page.getByLabelText('Banner text').fill('Late lunch');
  await choose('Save');
  expect(texts('.sb-banner')).toEqual(['⠿Late lunch']);
  expect(stored().board?.list?.map(({ type }) => type)).toEqual(['scene', 'banner', 'break']);
});

test('the cast list reorders, renames, merges and removes names', async () => {
  open([scene('1', { cast: ['ANA', 'TOM'] }), scene('2', { cast: ['TOM', 'DOOR'] }), end('x')], {}, [
    'ANA',
    'TOM',
    'DOOR',
  ]);
  await press('👥 Cast (3)');
  const rows = (): string[] => [...document.querySelectorAll('.sb-cast p')].map(row => row.textContent);
  expect(rows()).toEqual(['1  ANA · 1 scene', '2  TOM · 2 scenes', '3  DOOR · 1 scene']);
  // The second click would land on ANA's button, which has taken the place of TOM's.
  await doubleClick(button('Move TOM up'));
  expect(rows()[0]).toBe('1  TOM · 2 scenes');
  await expect.element(button('Move TOM down')).toHaveFocus();

  await button(/^Rename/)
    .nth(0)
    .click();
  await page.getByRole('textbox', { name: 'Name' }).fill('ana');
  await choose('Save');
  expect(rows()).toEqual(['1  ANA · 2 scenes', '2  DOOR · 1 scene']);
  expect(strip('1')).toMatchObject({ cast: ['ANA'] });

  vi.spyOn(window, 'confirm').mockReturnValue(true);
  (button('Take ANA off the cast list').element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(rows).toEqual(['1  DOOR · 1 scene']);
  expect(strip('2')).toMatchObject({ cast: ['DOOR'] });
  await expect.element(button('Take DOOR off the cast list')).toHaveFocus();
});

test('the arrange tools report when there is nothing to do, and ask before replacing a schedule', async () => {
  open([scene('1'), end('x'), end('y')]);
  await press('↕ Group unscheduled by location');
  await expectText('Nothing to sort: fewer than two scenes are unscheduled');
  const ask = vi.spyOn(window, 'confirm').mockReturnValue(false);
  await press('⚖ Spread over the days');
  expect(ask).toHaveBeenCalledWith(
    'Spread all 1 scene over the 2 shooting days, keeping their order, so each day has about the same number of pages?',
  );
  expect(order()).toBe('1 x y');
  changeRecord(
    'bookings',
    'b',
    ({ board }) => void (board!.list = [end('x'), end('y'), scene('2'), scene('1')]),
  );
  await press('⚖ Spread over the days');
  await expectText('Spread over 2 days: about 1 page each');
  expect(order()).toBe('2 x 1 y');
});

test('the back button leads to the booking', async () => {
  open([scene('1'), end('x')]);
  await press('‹ Booking');
  expect(texts('h1')).toEqual(['Harbour film']);
  await press('🎬 Stripboard & shot list · 1 scene');
  expect(texts('h1')).toEqual(['Stripboard & shot list']);
  go({ view: 'month' });
});
