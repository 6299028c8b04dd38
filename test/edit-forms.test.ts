/** Whatever is saved in a form must be there when it is opened again, and nothing else. */
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { taproom } from '../app/bookings/fixtures/strips';
import { todayISO } from '../app/core/base/dates';
import type { SectionId } from '../app/core/ui/section';
import { device, goTo, openApp } from './app';

const date = todayISO();
/**
 * Serves as both quote and invoice. With two lines, one can be removed and another is left to
 * compare.
 */
const money = {
  number: '1',
  date,
  taxLabel: 'VAT',
  lines: [
    { id: 'l1', desc: 'A' },
    { id: 'l2', desc: 'B' },
  ],
};
/**
 * Two ids of each kind, which must exist in `DATA`. Unticking the first leaves the second ticked.
 */
const picked = { crew: ['ana', 'ben'], gear: ['cam', 'led'], kits: ['kit', 'van'] };

const DATA = {
  crew: [
    { id: 'ana', name: 'Ana', role: 'Gaffer' },
    { id: 'ben', name: 'Ben' },
  ],
  gear: [
    { id: 'cam', name: 'Camera' },
    { id: 'led', name: 'Light', qty: 4 },
  ],
  kits: [
    { id: 'kit', name: 'Interview', gear: picked.gear },
    { id: 'van', name: 'Van', gear: [] },
  ],
  venues: [{ id: 'pier', name: 'Pier 4', address: 'Harwich' }],
  insurance: [{ id: 'policy', type: 'Equipment', provider: 'Mutual' }],
  projectTemplates: [
    {
      id: 'tpl',
      name: 'Podcast',
      ...picked,
      deliverables: [{ name: 'Film' }, { name: 'Teaser' }],
      schedule: [{ item: 'Setup' }, { item: 'Lunch' }],
    },
  ],
  shifts: [{ id: 'shift', date, start: Date.now() - 7_200_000, end: Date.now() - 3_600_000, breaks: [] }],
  bookings: [
    {
      id: 'job',
      title: 'Harbour film',
      date,
      ...picked,
      // As the form adds them, without an id.
      stakeholders: [{ name: 'Jo' }, { name: 'Kim' }],
      editDays: [{ date: '2020-01-01' }, { date: '2020-01-02' }],
      quote: money,
      invoice: money,
      board: { list: [taproom('1')] },
    },
  ],
};

const JOB = '[data-fk="booking:job"]';
/**
 * The quote and invoice buttons are reached by opening this summary first.
 */
const WORK = '#bk-work > summary';

interface Rules {
  /** What to type into fields that don't take every text, by label. */
  typed?: Record<string, string>;
  /** What emptied fields show once they are saved, by label. */
  emptied?: Record<string, string[]>;
}

/**
 * A tax name that is emptied comes back as VAT, so the comparison expects that instead of an empty
 * box.
 */
const TAX: Rules = { emptied: { 'Tax name': ['VAT'] } };

/** Each form: its section, and what to press there. The last button opens the form. */
const FORMS: [form: string, section: SectionId, presses: string[], rules?: Rules][] = [
  ['booking', 'bookings', [JOB, 'role=button[name="Edit"]']],
  ['crew', 'crew', ['[data-fk="edit:ana"]']],
  ['item', 'gear', ['[data-fk="edit:cam"]'], { emptied: { 'Quantity owned': ['1'] } }],
  ['kit', 'gear', ['role=tab[name=/Kits/]', '[data-fk="edit:kit"]']],
  ['venue', 'venues', ['[data-fk="venue:pier"]', '[data-fk="edit-venue"]']],
  ['policy', 'insurance', ['[data-fk="edit:policy"]']],
  [
    'project template',
    'settings',
    ['[data-s="Project templates"] > summary', '[data-fk="Edit:tpl"]'],
    { typed: { 'Icon (an emoji)': '🎙' }, emptied: { 'Icon (an emoji)': ['📐'] } },
  ],
  ['quote', 'bookings', [JOB, WORK, '[data-fk="money:quote"]', '[data-fk="m-edit"]'], TAX],
  ['invoice', 'bookings', [JOB, WORK, '[data-fk="money:invoice"]', '[data-fk="m-edit"]'], TAX],
  [
    'hours',
    'bookings',
    ['text="Hours & statistics"', 'text="All time"', '[data-fk="shift:shift"]'],
    { emptied: { 'Breaks (minutes, total)': ['0'] } },
  ],
  [
    'scene',
    'bookings',
    [JOB, 'text=/Stripboard & shot list/', '[data-fk="b1"]'],
    { typed: { Pages: '3/8' }, emptied: { Pages: ['0/8'] } },
  ],
];

/** Returns what the form shows, by label. */
const read = (fields: Locator): Promise<Record<string, string[]>> =>
  fields.evaluateAll(all =>
    Object.fromEntries(
      all.map(field => [
        field.querySelector('.field-label')?.textContent ?? '',
        [...field.querySelectorAll<HTMLInputElement>('input, select, textarea, .role-btn')]
          // Not stored: the quantity of an item that isn't ticked, and a link that only gives the coordinates.
          .filter(box => !box.matches('.check-row:not(:has(:checked)) .qty, [aria-label^="Map link"]'))
          .map(box => {
            // The value of a checkbox stays the same whether or not it is ticked, so its state is
            // read instead.
            if (box.type === 'checkbox') return String(box.checked);
            // A button shows its choice as text; its `value` would be empty.
            return box.matches('button') ? box.textContent : box.value;
          }),
      ]),
    ),
  );

/** Presses the first such control of each field. */
const pressIn = (fields: Locator, control: string): Promise<void> =>
  fields.evaluateAll((all, control) => {
    // One control per field, so a form with several lists changes one row in each. Fields without
    // such a control are passed over. A click from script also works on an element that is
    // scrolled away or covered.
    for (const field of all) field.querySelector<HTMLElement>(control)?.click();
  }, control);

/** Enters something in each control. Without `typed`, empties it. */
const fill = (boxes: Locator, typed?: Rules['typed']): Promise<void> =>
  boxes.evaluateAll((all, typed) => {
    // The position counts through all the boxes, which makes the samples differ: box 3 gets `TEXT
    // 3`, the date 2020-01-03 or the time 13:15. Box 0 gets 2019-12-31, as day 0 is the day before
    // the first. A number takes its maximum, or else its minimum plus 2: a minimum of 1 gives 3,
    // and none gives 2.
    for (const [at, box] of (all as HTMLInputElement[]).entries()) {
      const label = box.closest('.field')?.querySelector('.field-label')?.textContent ?? '';
      // Later rows get later dates, because edit days are sorted.
      const samples: Record<string, string> = {
        date: new Date(Date.UTC(2020, 0, at)).toISOString().slice(0, 10),
        time: `${10 + (at % 10)}:15`,
        number: box.max || String(Number(box.min) + 2),
        email: `a${at}@b.example`,
      };
      // An empty `typed` object still means filling in; leaving it out means emptying. Filling
      // ticks checkboxes and takes the last option of a select, while emptying unticks them and
      // takes the first. A text by label wins over the sample for the input type. Required boxes
      // keep their value when emptying, since the browser's validation would otherwise hold back
      // the submit.
      if (box.type === 'checkbox') box.checked = !!typed;
      else if (box instanceof HTMLSelectElement) box.selectedIndex = typed ? box.length - 1 : 0;
      else if (typed) box.value = typed[label] ?? samples[box.type] ?? `TEXT ${at}`;
      else if (!box.required) box.value = '';
      // Setting a value from script fires no events, so the form would not hear of it. They bubble
      // to reach listeners on parent elements too.
      for (const type of ['input', 'change']) box.dispatchEvent(new Event(type, { bubbles: true }));
    }
  }, typed);

// The first item of each row is there for the test's title. The same four rounds of change, save
// and reopen run on each form, each starting from what the round before saved.
test.each(FORMS)('%s: what was saved is shown again', async (_, section, presses, rules = {}) => {
  const { typed = {}, emptied } = rules;
  const page = await openApp(await device({ data: DATA }));
  await goTo(page, section);
  const press = (control: string): Promise<void> => page.locator(control).first().click();
  for (const control of presses) await press(control);

  // Locators look up their elements anew at each use, so these also serve for the form after it is
  // reopened.
  const fields = page.locator('form.form .field');
  const boxes = fields.locator('input, select, textarea');
  const save = page.locator('form.form [type=submit]');
  // Takes whichever comes first in a field: a button that removes a row, or a ticked box, which
  // the click unticks.
  const removeRow = (): Promise<void> => pressIn(fields, '[data-removes], input:checked');

  // Reads the form before saving and again after reopening it. `changed` replaces the expected
  // values of the labels it names; everything else must come back as it was shown.
  async function expectKept(change: string, changed?: Rules['emptied']): Promise<void> {
    const shown = await read(fields);
    await save.click();
    await save.waitFor({ state: 'detached' });
    await page.evaluate(() => window.huvoRedrawn?.());
    // The last press alone reopens the form, so saving has to lead back to where that control is.
    await press(presses.at(-1)!);
    await save.waitFor();
    expect(await read(fields), change).toEqual({ ...shown, ...changed });
  }

  // `evaluateAll` doesn't wait for elements, so the form must be there before the first change.
  await save.waitFor();
  await removeRow();
  await expectKept('a row removed');

  // Adds a row to each list first, so that the new rows are filled in with the rest.
  await pressIn(fields, '.rows > button');
  await fill(boxes, typed);
  await expectKept('everything filled in');

  await removeRow();
  // Changes the row that has moved up to first place, to show that the edit is stored with the
  // right row.
  await fill(fields.locator('.rows li:first-child input'), typed);
  await expectKept('a row removed and another changed');

  // Each pass removes one row per field, so a list of three takes three passes. Ticks that are
  // left are cleared by the `fill` that follows.
  while (await fields.locator('[data-removes]').count()) await removeRow();
  await fill(boxes);
  await expectKept('everything emptied', emptied);
});
