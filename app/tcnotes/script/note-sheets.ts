/** The sheets for a note on a script line. */
import { h, type Child } from '../../core/base/element';
import type { LogNote, TimecodeLog } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { keepLostText } from '../../core/ui/lost-text';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import { changeNote, deleteNote, stampText } from '../logs';
import { quoted } from '../quote';
import { editStamp } from '../stamp-sheet';
import type { Target } from '../state';

/** Asks for the text of a new mark, whose timecode has already been taken. */
export function askForNote(stamp: string, target: Target, save: (text: string) => void): void {
  const box = h('textarea', { rows: 3, placeholder: 'What happened here?', 'aria-label': 'Note' });
  textSheet('Mark + note', box, h('p', null, `At ${stamp} · ${quoted(target)}`), save);
}

export function editNote(log: TimecodeLog, note: LogNote): void {
  const box = h('textarea', { rows: 3, value: note.text ?? '', 'aria-label': 'Note text' });
  const save = (text: string): void => {
    // Without an edit here, another device's newer text stays.
    if (text === (note.text ?? '')) return;
    if (!changeNote(log.id, note.id, stored => void (stored.text = text))) keepLostText(text, 'Note text');
  };
  const close = textSheet(
    'Note',
    box,
    [
      button(stampText(note.frames, log), () => {
        close();
        save(box.value.trim());
        editStamp(log, note);
      }),
      note.quote && h('p', { class: 'muted' }, quoted(note)),
    ],
    save,
    () => deleteNote(log.id, note.id),
  );
}

/** Opens a sheet with one text box. Returns the function that closes it. */
function textSheet(
  title: string,
  box: HTMLTextAreaElement,
  above: Child,
  save: (text: string) => void,
  remove?: () => void,
): () => void {
  const thenClose = (act: () => void) => () => {
    close();
    act();
  };
  const { close } = sheet(
    title,
    [
      above,
      box,
      sheetFoot(
        remove && button('Delete', thenClose(remove), 'ghost danger'),
        button('Cancel', () => close()),
        button(
          'Save',
          thenClose(() => save(box.value.trim())),
          'primary',
        ),
      ),
    ],
    { dismissOnBackdrop: false },
  );
  box.focus();
  return close;
}
