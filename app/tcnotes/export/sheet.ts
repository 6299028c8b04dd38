/** The sheet that exports a log's notes. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { TimecodeLog } from '../../core/store/model';
import { block, rowNote } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { copyText } from '../../core/ui/copy-text';
import { shareOrDownload } from '../../core/ui/save-or-share';
import { sheet } from '../../core/ui/sheet';
import { exportFileStem, MARKER_FILES, markerFileName } from './marker-files';
import { markersOf } from './markers';
import { asCsv, asText } from './notes-files';
import '../../core/ui/text-preview.css';
import './sheet.css';

const shareFile = (name: string, type: string, text: string): Promise<unknown> =>
  shareOrDownload(new File([text], name, { type }));

export function openExport(log: TimecodeLog): void {
  const stem = exportFileStem(log.title, 'timecode_notes');
  const text = asText(log);
  sheet('Export notes', [
    h(
      'p',
      null,
      `${count(log.notes.length, 'note')}. The CSV imports into a spreadsheet or your edit software’s marker tools.`,
    ),
    button('Share as text (.txt)', () => shareFile(`${stem}.txt`, 'text/plain', text), 'primary'),
    button('Share as spreadsheet (.csv)', () => shareFile(`${stem}.csv`, 'text/csv', asCsv(log))),
    button('Copy to clipboard', () => copyText(text, 'Copied', 'Copy not allowed here. Use Share instead.')),
    markersCard(log),
    h('pre', { class: 'text-preview tc-preview', tabIndex: 0, 'aria-label': 'Preview' }, text),
  ]);
}

function markersCard(log: TimecodeLog): HTMLElement {
  const markers = markersOf(log).length;
  return block(
    { title: 'Markers for the edit', level: 3, class: 'tc-markers' },
    markers === 0
      ? rowNote(
          'No note has the camera’s timecode yet: sync the log, and the notes and takes after it carry it.',
        )
      : [
          rowNote(
            `${count(markers, 'note')} with the camera’s timecode, as markers there: takes with their rating, ⚑ marks, notes, and the script line each is pinned to. Try one on a copy of the project first.`,
          ),
          MARKER_FILES.map(file =>
            h(
              'div',
              { class: 'stack' },
              button(file.label, () => shareFile(markerFileName(log, file), file.type, file.make(log)), '', {
                'data-marker': file.key,
              }),
              h('p', { class: 'hint' }, file.how),
            ),
          ),
        ],
  );
}
