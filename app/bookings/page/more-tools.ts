/** The buttons that save a booking as a project template and re-apply its template. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { onUse } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';
import { applyTemplateExtras } from '../templates/apply';
import { templateById } from '../workflow/job-types';

const templateForm = onUse('the template form', () => import('../templates/template-form'));

/**
 * Does nothing if the form's module is not available. The message waits for the callback, since
 * the template exists only after the form has been saved.
 */
const saveAsTemplate = async (booking: Booking): Promise<void> =>
  (await templateForm())?.saveBookingAsTemplate(booking, template => {
    // The callback can come without a template, and then nothing is announced.
    if (template) toast(`Saved as the “${template.name}” template`);
  });

export function moreTools(booking: Booking): HTMLElement {
  // A booking's type can be the id of a project template. For other types, such as “brand”,
  // nothing is found and the apply button is left out.
  const template = templateById(booking.type);
  const apply = (): void => {
    // Returns how many items were added. A second press finds them all present, gets 0 and says
    // that nothing is missing.
    const added = applyTemplateExtras(booking.id, template);
    toast(added ? `${count(added, 'item')} added from the template` : 'Nothing missing from the template');
  };
  return h(
    'div',
    { class: 'block-card ruled bk-tools-more' },
    button('📐 Save as template', () => saveAsTemplate(booking)),
    template && button('↻ Apply template items', apply),
  );
}
