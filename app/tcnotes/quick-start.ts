/** The "📜 Prompter" button: straight to a script that can be read. */
import { fmtShort } from '../core/base/dates';
import { h } from '../core/base/element';
import { count } from '../core/base/text';
import { db } from '../core/store/database';
import { rowButton, rowList } from '../core/ui/block';
import { button } from '../core/ui/components';
import { facts } from '../core/ui/facts';
import { sheet, sheetFoot } from '../core/ui/sheet';
import { importScript } from './script/open';
import { logsWithScript } from './script/recent';
import { switchLog } from './state';

const MOST = 8;

export function quickStart(): void {
  const logs = logsWithScript(db.logs).slice(0, MOST);
  if (!logs.length) return void importScript(null);
  const { close } = sheet('Teleprompter', [
    h('p', null, 'Pick the script to read. It opens on its log, where every take you roll is logged.'),
    h(
      'div',
      { class: 'block-card ruled' },
      rowList(
        logs.map(({ id, title, created, script }) =>
          rowButton(
            `prompt:${id}`,
            () => {
              close();
              switchLog(id, 'prompter');
            },
            h('b', null, script.name || 'Script'),
            h(
              'span',
              { class: 'muted' },
              facts(title, count(script.paras.length, 'line'), created && fmtShort(String(created))),
            ),
          ),
        ),
      ),
    ),
    sheetFoot(
      button(
        '📄 A new script…',
        () => {
          close();
          void importScript(null);
        },
        'primary',
      ),
    ),
  ]);
}
