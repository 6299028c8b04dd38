/** The page of one log. Its parts stay in place when data changes, so that nothing moves under a finger. */
import { h, nodes, type Child } from '../core/base/element';
import { count } from '../core/base/text';
import { byId } from '../core/store/database';
import type { TimecodeLog } from '../core/store/model';
import { backBtn, button, tabs } from '../core/ui/components';
import { equalSegments } from '../core/ui/control-rows';
import { onUse } from '../core/ui/load';
import { redrawKeeping } from '../core/ui/redraw';
import { composer } from './composer';
import { linkDeviceButton } from './link/controls';
import { logCard } from './log-card';
import { editLog } from './log-forms';
import { notesList } from './notes-list';
import { prompterPane } from './prompter-pane';
import { scriptView, type ScriptView } from './script/view';
import { prompter } from './slots';
import { showView, state, switchLog, type LogView } from './state';

const loadExport = onUse('the export', () => import('./export/sheet'));

export interface LogPage {
  readonly logId: string;
  readonly el: HTMLElement;
  /** @param wide whether the notes and the script fit side by side */
  readonly update: (log: TimecodeLog, wide: boolean) => void;
  readonly destroy: () => void;
}

export function logPage(first: TimecodeLog): LogPage {
  const { id: logId } = first;
  const head = h('div', { class: 'page-head tc-log-head' });
  const card = logCard();
  const views = h('div', { class: 'tc-tabs' });
  const write = composer(first);
  const list = notesList(logId);
  const title = h('h2', null);
  const notes = h('section', { class: 'tc-pane' }, title, write.el, list.el);
  const script = scriptPane();
  const prompting = h('section', null);
  const panes = h('div', { class: 'tc-panes' }, notes, script.el, prompting);

  return {
    logId,
    el: h('div', { class: 'view tc-log' }, head, card.el, views, panes),
    update(log, wide) {
      const view = shownView(wide);
      redrawKeeping(head, () => head.replaceChildren(...nodes(headOf(log))));
      card.update(log);
      redrawKeeping(views, () => views.replaceChildren(...nodes(viewTabs(log, view, wide))));

      notes.hidden = view !== 'notes';
      title.textContent = notesTitle(log);
      title.hidden = !wide;
      write.update(log);
      list.update(log);
      const beside = wide && view === 'notes';
      panes.classList.toggle('beside', beside);
      script.update(beside || view === 'script' ? log : null, wide);
      prompting.hidden = view !== 'prompter';
      redrawKeeping(prompting, () =>
        prompting.replaceChildren(...(prompting.hidden ? [] : [prompterPane(log)])),
      );
    },
    destroy() {
      card.destroy();
      script.update(null, false);
    },
  };
}

/** On a wide screen, the script is beside the notes. Without a teleprompter, its view falls back to the script. */
function shownView(wide: boolean): LogView {
  const view = state.view === 'prompter' && !prompter.entries().length ? 'script' : state.view;
  return wide && view === 'script' ? 'notes' : view;
}

const notesTitle = ({ notes }: TimecodeLog): string => `Notes (${notes.length})`;

const headOf = (log: TimecodeLog): Child => [
  backBtn('Logs', () => switchLog(null)),
  h(
    'div',
    { class: 'actions' },
    linkDeviceButton(),
    button(
      'Export',
      async () => {
        const sheet = await loadExport();
        withStored(log, stored => sheet?.openExport(stored));
      },
      'ghost',
      {
        'data-fk': 'export',
      },
    ),
    button('⚙', () => withStored(log, editLog), '', {
      class: 'btn ghost icon icon-btn',
      'aria-label': 'Log settings',
    }),
  ),
];

/** Reads the log as stored now: a merge replaces all records. */
function withStored({ id }: TimecodeLog, act: (log: TimecodeLog) => unknown): void {
  const log = byId('logs', id);
  if (log) act(log);
}

function viewTabs(log: TimecodeLog, shown: LogView, wide: boolean): Child {
  const marks = log.notes.filter(({ para }) => para).length;
  const prompting = prompter.entries().length > 0 && (['prompter', 'Prompter'] as const);
  const options: (false | readonly [LogView, string])[] = wide
    ? [['notes', 'Notes & script'], prompting]
    : [
        ['notes', notesTitle(log)],
        ['script', log.script ? `Script (${count(marks, 'mark')})` : 'Script'],
        prompting,
      ];
  const offered = options.filter(option => option !== false);
  if (offered.length < 2) return null;
  const row = tabs('Views of this log', offered, shown, showView);
  row.classList.add(wide ? 'tc-modes' : 'tc-views');
  return equalSegments(row);
}

/** Keeps the script in place while nothing in it changes. A text selection would be lost otherwise. */
function scriptPane(): { el: HTMLElement; update: (log: TimecodeLog | null, wide: boolean) => void } {
  const el = h('section', { class: 'tc-pane' });
  let view: ScriptView | null = null;
  let shown = '';
  return {
    el,
    update(log, wide) {
      el.hidden = !log;
      const { rate, scriptAt, script, notes = [] } = log ?? {};
      const content = JSON.stringify([
        wide,
        rate,
        scriptAt,
        script?.imported,
        script?.rev,
        notes.filter(({ para }) => para),
      ]);
      if (log && view && shown === content) return view.showTarget();
      shown = content;
      redrawKeeping(el, () => {
        view?.destroy();
        view = log && scriptView(log);
        el.replaceChildren(...nodes(wide && h('h2', null, 'Script'), view?.el));
      });
    },
  };
}
