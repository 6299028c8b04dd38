/** The sheet that changes a note's timecode. */
import { h } from '../core/base/element';
import { byId } from '../core/store/database';
import type { LogNote, TimecodeLog } from '../core/store/model';
import { button } from '../core/ui/blocks';
import { toast } from '../core/ui/messages';
import { sheet, sheetFoot } from '../core/ui/sheet';
import { changeNote, nowFrames } from './logs';
import { fmt, rate, tcToFrames } from './timecode';

export function editStamp({ id, rate: rateId }: TimecodeLog, note: LogNote): void {
  const fps = rate(rateId);
  const box = h('input', {
    value: typeof note.frames === 'number' ? fmt(note.frames, { rate: rateId }) : '',
    inputMode: 'numeric',
    autocomplete: 'off',
    'aria-label': 'Timecode',
  });

  /** Null changes nothing: it would erase a good timecode. */
  function save(frames: number | null): void {
    close();
    if (frames !== null) changeNote(id, note.id, stored => void (stored.frames = frames));
  }
  function stampNow(): void {
    const log = byId('logs', id);
    save(log ? nowFrames(log) : null);
  }
  function saveTyped(event: Event): void {
    event.preventDefault();
    const frames = tcToFrames(box.value, fps);
    if (frames === null) toast(`Not a valid timecode for ${fps.label}`);
    else save(frames);
  }

  const { close } = sheet(
    'Edit timecode',
    h(
      'form',
      { class: 'stack', onsubmit: saveTyped },
      box,
      sheetFoot(
        button('Stamp now', stampNow),
        button('Save', () => {}, 'primary', { type: 'submit' }),
      ),
    ),
  );
  box.focus();
}
