/** The import sheet's first step: choosing a file or pasting a list, and reading it. */
import { h, nodes } from '../../../core/base/element';
import { reason } from '../../../core/base/text';
import { files, isApp } from '../../../core/native';
import { button, labelled } from '../../../core/ui/components';
import { guardDoubleTap } from '../../../core/ui/tap-guard';
import { ReadFailure, type ReadOptions, type Table } from '../../../formats/table';
import { readTableFile, readTableText } from '../../../formats/table-file';
import { lastImport, undoLast } from './undo-bar';
import { outcomeSummary } from './wording';

export interface ChooseStep {
  /** Puts the step into `host`, with the pasted text as it was left. */
  show(): void;
  readFile(file: File): Promise<void>;
  /** Drops the read that is under way, if any. */
  abandon(): void;
}

/**
 * Systems label CSV files in many ways, and phone pickers disable whatever isn't listed. The old .xls is listed so
 * that the reader can explain why it is refused.
 */
const ACCEPT = [
  '.csv,.tsv,.tab,.txt,.xlsx,.xls',
  'text/csv,text/comma-separated-values,application/csv,text/tab-separated-values,text/plain',
  'application/vnd.ms-excel,application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
].join();

export function chooseStep(host: HTMLElement, onTable: (table: Table) => void): ChooseStep {
  let latestRead = 0;
  const warning = h('p', { class: 'warn', role: 'alert', hidden: true });
  const status = h('p', { class: 'muted import-status', role: 'status' });
  const pasteBox = h('textarea', {
    rows: 5,
    autocapitalize: 'off',
    placeholder: 'Sony FX6\n2x Aputure 600d\nSennheiser MKH 416 (S/N 4512345)',
  });
  // The `h` helper skips false attributes.
  pasteBox.spellcheck = false;
  const fileInput = h('input', {
    type: 'file',
    accept: ACCEPT,
    hidden: true,
    onchange: () => {
      const file = fileInput.files?.[0];
      // Emptied, so that choosing the same file again fires another change.
      fileInput.value = '';
      if (file) void readFile(file);
    },
  });
  const chooseButton = button('📄 Choose a file', isApp ? pickOnPhone : () => fileInput.click(), 'primary');

  function warn(message: string): void {
    warning.textContent = message;
    warning.hidden = false;
    warning.scrollIntoView({ block: 'nearest' });
  }

  async function read(reader: (options: ReadOptions) => Promise<Table>): Promise<void> {
    const number = ++latestRead;
    const abandoned = (): boolean => number !== latestRead;
    warning.hidden = true;
    status.textContent = 'Reading…';
    try {
      const table = await reader({ abandoned });
      if (abandoned()) return;
      onTable(table);
    } catch (error) {
      if (abandoned()) return;
      warn(error instanceof ReadFailure ? error.message : `That could not be read: ${reason(error)}`);
    }
    status.textContent = '';
  }

  const readFile = (file: File): Promise<void> => read(options => readTableFile(file, options));

  async function pickOnPhone(): Promise<void> {
    try {
      const file = await files.open(['csv', 'xlsx', 'tsv', 'txt', 'xls']);
      if (file && host.isConnected) await readFile(file);
    } catch (error) {
      warn(`Could not open the file: ${reason(error)}`);
    }
  }

  function show(): void {
    host.replaceChildren(
      ...nodes(
        h(
          'p',
          null,
          'Bring in the kit list you already keep, so you do not have to type it again. Zarn shows you what it makes of the list, and you can correct it, before anything is added.',
        ),
        h(
          'div',
          { class: 'import-way' },
          chooseButton,
          fileInput,
          warning,
          status,
          h(
            'p',
            { class: 'hint' },
            'A CSV or Excel (.xlsx) file: your own spreadsheet, an export from another kit app, a rental house’s list, an insurer’s equipment schedule, or Zarn’s own asset register. From Numbers or Google Sheets, export or download it as CSV or Excel first.',
          ),
        ),
        h(
          'div',
          { class: 'import-way' },
          labelled(
            'Or paste the list here',
            pasteBox,
            'Rows copied out of a spreadsheet, or one item on each line.',
          ),
          // On a phone, the next step's Add button appears in the same place, so a double tap would import the list.
          guardDoubleTap(
            button('Use the pasted list', () => read(options => readTableText(pasteBox.value, options))),
          ),
        ),
        undoNote(show),
        h('p', { class: 'hint' }, 'Nothing is sent anywhere: the list is read on this device.'),
      ),
    );
    host.parentElement?.scrollTo(0, 0);
    chooseButton.focus({ preventScroll: true });
  }

  return { show, readFile, abandon: () => latestRead++ };
}

function undoNote(onUndone: () => void): HTMLElement | null {
  const last = lastImport();
  return (
    last &&
    h(
      'div',
      { class: 'warn mild' },
      h(
        'p',
        null,
        `The last import (${outcomeSummary(last.outcome)}, from ${last.name}) can still be undone. `,
      ),
      button('Undo that import', () => undoLast() && onUndone(), 'small'),
    )
  );
}
