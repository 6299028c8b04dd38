/** Entry points to the price list, which loads on first use. */
import { reason } from '../../core/base/text';
import type { Booking, MoneyLine } from '../../core/store/model';
import { oneAtATime } from '../../core/ui/load';
import { busy, toast } from '../../core/ui/messages';

/**
 * Given to `then` as its second argument, it handles a failed load only. An error thrown while the
 * loaded module opens the list isn't reported here.
 */
const failed = (failure: unknown): void => toast(`Could not open the price list: ${reason(failure)}`);

export const editPrices = oneAtATime(() =>
  busy('Opening the price list…', import('../prices/editor')).then(
    ({ openPriceList }) => openPriceList(),
    failed,
  ),
);

/**
 * The chosen lines come back through `onPick`, so storing them is up to the caller.
 */
export const pickPrices = oneAtATime((booking: Booking, onPick: (lines: MoneyLine[]) => void) =>
  busy('Opening the price list…', import('../prices/picker')).then(
    ({ pickFromPriceList }) => pickFromPriceList(booking, onPick),
    failed,
  ),
);
