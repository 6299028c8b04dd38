/** Fills a board from the script. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { button } from '../../core/ui/components';
import { buttonRow } from '../../core/ui/control-rows';
import { ask, toast } from '../../core/ui/messages';
import { docxToLines } from '../../formats/scripts/docx';
import { SAMPLE_SCRIPT } from '../../formats/scripts/script';
import { boardPlan } from '../board';
import { saveBoard } from './board-changes';
import { openImportSheet } from './import-sheet';
import { addScenes, parseScenes } from './script-scenes';

export const openImport = (booking: Booking): void =>
  openImportSheet({
    title: 'Scenes from a script',
    intro: h(
      'p',
      { class: 'muted' },
      'Pick the script: a Word file (.docx), Fountain, or plain text. Each scene heading (INT. / EXT. … - DAY or NIGHT) becomes a strip, with the characters who speak or are named in the action as its cast, and an estimated page count. Notes and cut scenes in a Fountain file are left out. Check the cast and the page counts: a script laid out differently from the standard counts differently.',
    ),
    file: {
      button: '📄 Choose a script file',
      label: 'Script file',
      accept: '.docx,.txt,.fountain,.md,.text,text/plain',
    },
    paste: { label: 'Pasted script text', placeholder: 'Or paste the script text here', rows: 5 },
    readWord: docxToLines,
    actions: (usePasted, use) => [
      button('Use the pasted text', usePasted, 'primary'),
      button('Try a sample script', () => use(SAMPLE_SCRIPT, 'the sample script')),
    ],
    take(script, name, close) {
      const strips = parseScenes(script);
      if (!strips.length)
        return `No scene headings found in ${name}. Scenes start with INT. or EXT. (for example "INT. KITCHEN - NIGHT").`;
      const scenes = count(strips.length, 'scene');
      const add = (replace: boolean): void => {
        if (!saveBoard(booking, board => addScenes(board, strips, replace))) return;
        close();
        toast(`${scenes} added from ${name}, waiting under Not scheduled yet`);
      };
      const replaceThem = async (): Promise<void> => {
        if (
          await ask(
            'Replace every scene on the board with the ones from this script? Banners and scheduling of the old scenes are lost.',
          )
        )
          add(true);
      };

      const had = boardPlan(current(booking)).scenes.length;
      if (!had) {
        add(false);
        return null;
      }
      return [
        h('p', { class: 'warn mild' }, `${scenes} found in ${name}. The board already has ${had}: `),
        buttonRow(
          button('Replace them', replaceThem),
          button('Add to the end', () => add(false)),
        ),
      ];
    },
  });
