/** The Settings panel that lists the user's project templates. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { ProjectTemplate } from '../../core/store/model';
import { button, nameFor } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { selfDrawn } from '../../core/ui/redraw';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { timesText } from '../display';
import { projectTemplates, templateTitle, typeLabel } from '../workflow/job-types';
import { duplicateTemplate } from './make';
import { editProjectTemplate } from './template-form';

export const projectTemplatesPanel = (): HTMLElement =>
  selfDrawn(h('div', { class: 'list' }), draw => [
    h(
      'p',
      { class: 'muted' },
      'Your own kinds of job. A template fills a new booking in: usual times and break, kits, equipment, crew, deliverables with their due dates, a shot list and the call sheet’s schedule. Its checklists start from a built-in type and can be edited under Workflow templates. Pick a template with “From template” on the Bookings page, or save any booking as one.',
    ),
    projectTemplates().map(template => templateCard(template, draw)),
    h(
      'div',
      { class: 'actions' },
      button('+ New template', () => editProjectTemplate(undefined, draw), 'primary', {
        'data-fk': 'add-template',
      }),
    ),
  ]);

function templateCard(template: ProjectTemplate, done: () => void): HTMLElement {
  const { id, base, crew = [], deliverables = [] } = template;
  const title = templateTitle(template);
  const about = facts(
    `checklists: ${typeLabel(base)}`,
    timesText(template),
    crew.length && `${crew.length} crew`,
    deliverables.length && count(deliverables.length, 'deliverable'),
  );
  const small = (words: string, onclick: () => void): HTMLElement =>
    button(words, onclick, 'ghost small', {
      'data-fk': `${words}:${id}`,
      'aria-label': nameFor(words, title),
    });
  return h(
    'div',
    { class: 'card', 'data-id': id },
    h('b', null, title),
    h('p', { class: 'muted' }, about),
    h(
      'div',
      { class: 'actions quiet' },
      small('Edit', () => editProjectTemplate(template, done)),
      guardDoubleTap(
        small('Duplicate', () => {
          duplicateTemplate(template);
          done();
        }),
      ),
    ),
  );
}
