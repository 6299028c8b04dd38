/** Entry point to the form of a line in one of a booking's lists, which loads lazily. */
import { onUse } from '../../core/ui/load';
import type { LineFormOptions } from './line-form';
import type { LineOf, LineList, BookingRef } from './lines';

const form = onUse('that form', () => import('./line-form'));

/** Opens the form of a stored line, or of a new one. */
export const openLineForm = async <Name extends LineList>(
  booking: BookingRef,
  list: Name,
  line: Partial<LineOf<Name>>,
  options: LineFormOptions<LineOf<Name>>,
): Promise<void> => (await form())?.lineForm(booking, list, line, options);
