/** The sums of a stored quote or invoice. Merging invoices needs them from the start, and so they load no formats. */
import type { MoneyDocument } from '../../core/store/model';
import { calc, type Figures } from '../document/calc';
import type { MoneyKind } from '../document/snapshot';

/** A difference of this size or less is a rounding remainder, not money. */
export const HALF_CENT = 0.005;

export const statusOf = (doc: MoneyDocument): string => doc.status || 'Draft';

export const totals = (doc: MoneyDocument | null | undefined, kind: MoneyKind = 'invoice'): Figures =>
  calc({ ...doc, kind });
