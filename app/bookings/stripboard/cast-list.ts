/** The sheet that edits a board's cast list, whose order sets the numbers on the strips. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { button, iconButton, nameFor } from '../../core/ui/components';
import { removeIcon } from '../../core/ui/remove-icon';
import { openForm } from '../../core/ui/form/form';
import { sheet } from '../../core/ui/sheet';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { redrawKeeping } from '../../core/ui/redraw';
import { boardOf, isScene, type ReadBoard } from '../board';
import { saveBoard, movedByOne } from './board-changes';

/** Renames a cast member in every scene, or removes them if `now` is omitted. */
function inScenes({ list }: ReadBoard, name: string, now?: string): void {
  for (const strip of list.filter(isScene))
    if (strip.cast.includes(name))
      Object.assign(strip, {
        cast: [...new Set(strip.cast.flatMap(its => (its === name ? (now ?? []) : its)))],
      });
}

/** Renames a cast member. If the new name is already on the list, the two are merged. */
function rename(board: ReadBoard, name: string, now: string): void {
  board.cast = board.cast.includes(now)
    ? board.cast.filter(its => its !== name)
    : board.cast.map(its => (its === name ? now : its));
  inScenes(board, name, now);
}

export function editCast(booking: Booking): void {
  const rows = h('div');
  const read = (): ReadBoard => boardOf(current(booking));

  /** Renders the stored cast list, then focuses the button in `name`'s row whose `data-does` attribute is `does`. */
  const draw = (name?: string, does = ''): void => {
    const { cast, list } = read();
    const scenes = list.filter(isScene);
    const inList = (its: string): string =>
      count(scenes.filter(strip => strip.cast.includes(its)).length, 'scene');
    const content = cast.length
      ? h(
          'ol',
          { class: 'block-card ruled sb-cast' },
          cast.map((its, at) => row(its, at, cast, inList(its))),
        )
      : h(
          'p',
          { class: 'muted' },
          "No cast yet: they come from the script's character names, or from the scenes you add.",
        );
    redrawKeeping(rows, () => rows.replaceChildren(content));
    const its = rows.querySelectorAll('li')[cast.indexOf(name ?? '')];
    const wanted = its?.querySelector<HTMLButtonElement>(`[data-does="${does}"]:enabled`);
    (wanted ?? its?.querySelector<HTMLButtonElement>('button:enabled'))?.focus();
  };

  const row = (name: string, at: number, cast: string[], scenes: string): HTMLElement => {
    const move = (by: 1 | -1): void => {
      saveBoard(booking, board => void (board.cast = movedByOne(board.cast, name, by)));
      draw(name, by < 0 ? 'up' : 'down');
    };
    const takeOff = (): void => {
      saveBoard(booking, board => {
        board.cast = board.cast.filter(its => its !== name);
        inScenes(board, name);
      });
      draw();
    };
    return h(
      'li',
      null,
      h(
        'p',
        null,
        h('b', null, `${at + 1}  ${name}`),
        h('span', { class: 'sr-only' }, ' · '),
        h('span', { class: 'muted small' }, scenes),
      ),
      guardDoubleTap(
        iconButton('↑', `Move ${name} up`, () => move(-1), { 'data-does': 'up', disabled: at === 0 }),
      ),
      guardDoubleTap(
        iconButton('↓', `Move ${name} down`, () => move(1), {
          'data-does': 'down',
          disabled: at === cast.length - 1,
        }),
      ),
      button('Rename', () => askName(name), 'ghost', {
        'data-does': 'rename',
        'aria-label': nameFor('Rename', name),
      }),
      removeIcon(`Take ${name} off the cast list`, takeOff, {
        list: 'cast',
        question: `Take ${name} off the cast list and out of every scene?`,
      }),
    );
  };

  const askName = (name: string): void =>
    openForm<{ name: string }>({
      title: `Rename ${name}`,
      fields: [
        {
          key: 'name',
          label: 'Name',
          required: true,
          wide: true,
          hint: 'Changes every scene they are in. A name already on the list joins the two.',
        },
      ],
      values: { name },
      onSave(values) {
        const now = values.name.toUpperCase();
        if (now === name) return;
        saveBoard(booking, board => rename(board, name, now));
        draw(now, 'rename');
      },
    });

  sheet('Cast list', [
    h(
      'p',
      { class: 'muted' },
      "Each person's number is the one printed on the strips. Move someone up or down to renumber them; renaming changes every scene they are in; ✕ takes a name that is not a person (a camera direction, a sound) off the list.",
    ),
    rows,
  ]);
  draw();
}
