/** The Settings panel in which the user edits each job type's checklists, stage by stage. */
import { h } from '../../core/base/element';
import { typedLines } from '../../core/base/text';
import { changeSetting } from '../../core/store/database';
import { button, fold, keepFoldOpen, nameFor } from '../../core/ui/components';
import { toast } from '../../core/ui/messages';
import { selfDrawn } from '../../core/ui/redraw';
import { saveWhenLeft } from '../../core/ui/save-when-left';
import { ownLists, templateFor } from '../workflow/checklists';
import { projectTemplates, templateTitle, TYPES } from '../workflow/job-types';
import { STAGES, type Stage } from '../workflow/stages';

/** The job types whose folds are open. */
const TPL_OPEN = new Set<string>();

const MOST_ROWS = 8;

export const templatesPanel = (): HTMLElement =>
  selfDrawn(h('div', { class: 'list' }), draw => [
    h(
      'p',
      { class: 'muted' },
      'One checklist item per line. Items with an arrow in the app (call sheet, kit, media…) keep their shortcut if you leave their wording as it is. Changes apply to every booking of that type.',
    ),
    projectTemplates().map(template => typeFold(template.id, `${templateTitle(template)} (yours)`, draw)),
    TYPES.map(([type, label]) => typeFold(type, label, draw)),
  ]);

function typeFold(type: string, label: string, done: () => void): HTMLElement {
  const lines = templateFor(type);
  const reset = (): void => {
    changeSetting('templates', templates => delete templates[type]);
    toast('Reset to defaults');
    done();
  };
  return keepFoldOpen(
    fold(
      label,
      '📋',
      ownLists(type) ? 'customised' : 'default',
      h(
        'div',
        { class: 'stack' },
        STAGES.map(stage =>
          stageBox(
            type,
            stage,
            label,
            lines[stage].map(({ text }) => text),
          ),
        ),
      ),
      h(
        'div',
        { class: 'actions' },
        button('Reset this type to defaults', reset, 'small', {
          'data-fk': `reset:${type}`,
          'aria-label': nameFor('Reset this type to defaults', label),
        }),
      ),
    ),
    TPL_OPEN,
    type,
  );
}

const stageBox = (type: string, stage: Stage, label: string, lines: string[]): HTMLElement =>
  h(
    'label',
    { class: 'field' },
    h('span', { class: 'field-label' }, stage),
    saveWhenLeft(
      h('textarea', {
        rows: Math.min(lines.length + 1, MOST_ROWS),
        value: lines.join('\n'),
        'aria-label': `${label}: ${stage} checklist`,
        'data-fk': `checklist:${type}:${stage}`,
      }),
      text => saveLines(type, stage, text),
    ),
  );

/** @returns false if the project template was deleted meanwhile */
const saveLines = (type: string, stage: Stage, text: string): boolean =>
  [...TYPES.map(([id]) => id), ...projectTemplates().map(({ id }) => id)].includes(type) &&
  changeSetting('templates', templates => {
    templates[type] = { ...ownLists(type), [stage]: typedLines(text) };
  });
