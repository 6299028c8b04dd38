/** The menus of the reading line and of a script line. */
import { h } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { haptic } from '../../core/ui/prefs';
import { selfDrawn } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import { editLine } from '../../tcnotes/script/line-sheet';
import { markLine } from '../../tcnotes/takes';
import { kit } from '../panel/kit';
import { quote, type PrompterLine } from '../script-lines';
import { P, setSetting } from '../settings';
import { markNoteText } from '../takes';

/** @param onChange called after each change, to show it on the stage */
export function readingLineMenu(onChange: () => void): void {
  sheet(
    'The reading line',
    selfDrawn(h('div', { class: 'stack' }), draw => [
      h(
        'p',
        { class: 'muted' },
        P.lineLock
          ? 'Locked: unlock it to drag it again.'
          : 'Drag its arrow up or down to move the pointer; the script stays where it is.',
      ),
      kit(
        () => P,
        (key, value) => {
          // The setting is stored first, because both the stage behind and the redrawn sheet read
          // P. With draw() ahead of it, the sentence above would still tell of the old lock.
          setSetting(key, value);
          haptic();
          onChange();
          draw();
        },
      ).lineLook(),
    ]),
  );
}

export function lineMenu(logId: string, { id, text }: PrompterLine, startHere: () => void): void {
  // Makes a button that closes the menu before it runs its choice, so that whatever the choice
  // opens or focuses comes after the menu has gone.
  const choice = (words: string, choose: () => void): HTMLElement =>
    button(words, () => {
      close();
      choose();
    });
  // The buttons above use close although it is declared only here. That works because they read it
  // when pressed, after sheet() has returned.
  const { close } = sheet('This line', [
    h('p', null, `“${quote(text)}”`),
    h(
      'div',
      { class: 'stack' },
      choice('▶ Start from here', startHere),
      choice('⚑ Mark it', () => markLine(logId, id, markNoteText(logId))),
      choice('✏ Edit line', () => editLine(logId, id)),
    ),
  ]);
}
