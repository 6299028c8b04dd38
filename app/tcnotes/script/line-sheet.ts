/** The sheet that changes a script line on set. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import { byId } from '../../core/store/database';
import { button } from '../../core/ui/components';
import { keepLostText } from '../../core/ui/lost-text';
import { ask, toast } from '../../core/ui/messages';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import { dropLine, paraOf, setLine } from './changes';

export function editLine(logId: string, lineId: string): void {
  const log = byId('logs', logId);
  const line = paraOf(log, lineId);
  if (!log || !line) return;
  const marked = log.notes.filter(({ para }) => para === lineId).length;
  const marks = count(marked, 'mark');
  const box = h('textarea', { rows: 4, value: line.text, dir: 'auto', 'aria-label': 'The line' });

  async function takeOut(): Promise<void> {
    const question = `Take this line out of the script? Its ${marks} keep their quote, no longer pinned to a line.`;
    if (marked && !(await ask(question))) return;
    close();
    if (dropLine(logId, lineId)) toast('Line taken out');
  }

  function save(): void {
    const text = box.value.replaceAll('\r', '').trim();
    if (!text) return toast('A line needs some words. Use Take out to remove it.');
    close();
    if (!setLine(logId, lineId, text)) keepLostText(text, 'The line');
  }

  const { close } = sheet(
    'Edit line',
    [
      h(
        'p',
        null,
        'Change the words as they are to be read.',
        marked > 0 && ` The ${marks} on this line stay on it.`,
      ),
      box,
      sheetFoot(
        button('Take out', takeOut, 'ghost danger'),
        button('Cancel', () => close()),
        button('Save', save, 'primary'),
      ),
    ],
    { dismissOnBackdrop: false },
  );
  box.focus();
}
