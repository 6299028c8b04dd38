/** The sheet that starts a new booking from one of the user's templates. */
import { h } from '../../core/base/element';
import { count, joinWithDots } from '../../core/base/text';
import type { ProjectTemplate } from '../../core/store/model';
import { blockCard, rowButton } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import { timesText } from '../display';
import { openBookingForm } from '../form/booking-form';
import { blankBooking } from '../form/open';
import type { Navigate } from '../navigation';
import { projectTemplates, templateTitle, typeLabel } from '../workflow/job-types';
import { applyTemplateDefaults } from './apply';
import { editProjectTemplate } from './template-form';

export const bookFromTemplate = (day: string, go: Navigate): void =>
  pickTemplate(template => openBookingForm(applyTemplateDefaults(blankBooking(day), template), go));

function summary(template: ProjectTemplate): string {
  const { base, kits = [], gear = [], crew = [], deliverables = [] } = template;
  const facts = joinWithDots(
    timesText(template),
    kits.length && count(kits.length, 'kit'),
    gear.length && count(gear.length, 'item'),
    crew.length && `${crew.length} crew`,
    deliverables.length && count(deliverables.length, 'deliverable'),
  );
  return facts || typeLabel(base);
}

export function pickTemplate(onPick: (template: ProjectTemplate) => void): void {
  const templates = projectTemplates();
  const pick = (template: ProjectTemplate): void => {
    close();
    onPick(template);
  };
  const add = (): void => {
    close();
    editProjectTemplate(undefined, template => template && onPick(template));
  };
  const { close } = sheet('New booking from a template', [
    templates.length
      ? blockCard(
          templates.map(template =>
            rowButton(
              `template:${template.id}`,
              () => pick(template),
              h('b', null, templateTitle(template)),
              h('span', { class: 'muted' }, facts(summary(template))),
            ),
          ),
        )
      : h(
          'p',
          { class: 'muted' },
          'No templates yet. Make one here, or open a booking that went well and tap “Save as template”.',
        ),
    sheetFoot(button('+ New template', add)),
  ]);
}
