/** What a column of an imported list can be used for, with the label shown in the import sheet. */
export const TARGETS = [
  ['', 'Skip this column'],
  ['name', 'Name'],
  ['make', 'Make or brand (joins the name)'],
  ['model', 'Model (joins the name)'],
  ['category', 'Category'],
  ['serial', 'Serial number'],
  ['qty', 'Quantity'],
  ['value', 'Value (each)'],
  ['total', 'Value of the whole row (shared over the quantity)'],
  ['location', 'Where it is'],
  ['purchased', 'Purchased (date)'],
  ['warranty', 'Warranty until (date)'],
  ['serviceEvery', 'Service every (months)'],
  ['firmware', 'Firmware version'],
  ['lastService', 'Last service (date)'],
  ['notes', 'Notes'],
] as const;

export type Target = (typeof TARGETS)[number][0];

/** An item's name is joined from these columns. */
export const NAME_TARGETS: Target[] = ['name', 'make', 'model'];

export const DATE_TARGETS = ['purchased', 'warranty', 'lastService'] as const;
export const MONEY_TARGETS = ['value', 'total'] as const;

/** Several columns can have these. Their cells are joined. */
export const SHARED_TARGETS: Target[] = ['notes', 'location'];
