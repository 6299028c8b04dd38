import type { SecondaryAction } from '../../../core/ui/secondary-action';

/** The Equipment page's way into the import. The sheet and the table readers load on first use. */
export const gearImportAction: SecondaryAction = {
  label: '📥 Import…',
  title: 'Bring in a kit list you already keep: a spreadsheet, an export from another app, or pasted text',
  focusKey: 'gear-import',
  open: async () => (await import('./sheet')).openGearImport(),
  failure: 'Could not open the import',
};
