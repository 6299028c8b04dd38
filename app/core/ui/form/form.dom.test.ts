/*
 * Exercises the form in a browser, through its labels and buttons, and checks what reaches
 * `onSave`, what is refused and where the focus goes. `open` shows a form with a mock as its
 * `onSave`, `type` and `click` act on it at once, and `saved` returns the values of the last save.
 * The tests share one document, so the sheet, the page's content and the spies are cleared after
 * each. Network, geolocation and the confirm dialog are replaced where a test needs their answers.
 * Results that arrive later are polled for, while the others are checked right after the action.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent, type Locator } from 'vitest/browser';
import { pressNow, toasts } from '../../../../test/dom';
import type { Field } from './field';
import { openForm, type FormOptions } from './form';
import { closeSheet } from '../sheet';
import { plugRolePicker } from './role';

type Values = Record<string, unknown>;

/**
 * `options` is spread last, so a test can pass its own `onSave`. The returned mock is then never
 * called. `saved` gives undefined as long as nothing was saved.
 */
const open = (fields: Field[], values: Values = {}, options: Partial<FormOptions<Values>> = {}) => {
  const onSave = vi.fn<FormOptions<Values>['onSave']>();
  openForm<Values>({ title: 'Form', fields, values, onSave, ...options });
  return { onSave, saved: () => onSave.mock.lastCall?.[0] };
};
/**
 * Clicks synchronously, so that a test can check the state right after it. `userEvent.click` acts
 * like a real pointer instead, and has to be awaited.
 */
const click = (locator: Locator): void => (locator.element() as HTMLElement).click();
const save = (): void => pressNow('Save');
/**
 * The label of a required field ends in " *", so both forms are tried. Names must match exactly,
 * or "A" would also find "Address".
 */
const box = (name: string): HTMLInputElement =>
  page
    .getByLabelText(name, { exact: true })
    .or(page.getByLabelText(`${name} *`, { exact: true }))
    .or(page.getByRole('combobox', { name, exact: true }))
    .element() as HTMLInputElement;
/** Sets the value and fires the events that typing and leaving the input would. */
function type(label: string, value: string): void {
  const at = box(label);
  at.value = value;
  for (const event of ['input', 'change']) at.dispatchEvent(new Event(event, { bubbles: true }));
}
const isOpen = (): boolean => !!document.querySelector('.sheet');

afterEach(() => {
  // The sheet is closed through its own code before the body is emptied, so that it isn't just
  // torn out of the page while open.
  closeSheet();
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

/**
 * The conditional type applies `Omit` to each kind of field in turn. A plain `Omit` on the union
 * would keep only the properties that all kinds share, and lose `min` or `options`.
 */
type Unnamed<F> = F extends unknown ? Omit<F, 'key' | 'label'> : never;

// Where `typed` is null, the input keeps what the form filled in from `stored`, so the case checks
// that a value survives opening and saving.
test.each<[string, Unnamed<Field>, stored: unknown, typed: string | null, given: unknown]>([
  ['text is trimmed', {}, undefined, '  Harbour film ', 'Harbour film'],
  ['a web address needs no scheme', { type: 'url' }, '', 'acme.example/a', 'acme.example/a'],
  ['a number is one', { type: 'number' }, '350', '1200.5', 1200.5],
  ['an emptied number is no 0', { type: 'number', min: 0 }, 350, '', ''],
  ['a date', { type: 'date' }, '2026-03-03', null, '2026-03-03'],
  ['a time', { type: 'time' }, '08:00', '09:30', '09:30'],
  ['lines of text', { type: 'textarea' }, 'One\nTwo', null, 'One\nTwo'],
  ['a choice', { type: 'select', options: ['a', ['b', 'Second']] }, undefined, 'b', 'b'],
  ['the first choice, where there was none', { type: 'select', options: ['a', 'b'] }, undefined, null, 'a'],
  [
    'a choice that is offered no more',
    { type: 'select', options: ['a'], missing: 'Gone' },
    'old',
    null,
    'old',
  ],
])('%s', (_, field, stored, typed, given) => {
  // `id` and `unseen` have no field. They must come back from the save as they were, or editing a
  // record would lose the data that the form doesn't show.
  const { saved } = open([{ key: 'value', label: 'Value', ...field }], {
    id: 'a',
    value: stored,
    unseen: [1],
  });
  if (typed !== null) type('Value', typed);
  save();
  expect(saved()).toEqual({ id: 'a', value: given, unseen: [1] });
  expect(isOpen()).toBe(false);
});

/**
 * The browser's messages differ by browser and language. So this only requires some message that
 * is none of the form's own.
 */
const NATIVE = expect.not.stringMatching(/^$|Fill this in|Enter both|Not then/) as unknown;

// `typed` maps labels to values. `refused` is the label of the input that must carry the message
// and get the focus: for half a position that is the empty half, not the one filled in. A year
// typed with two digits reaches the date input as 0026, which its limits must reject.
test.each<[string, Field[], Values, refused: string, message: unknown]>([
  [
    'an empty required box, in the browser’s words',
    [{ key: 'a', label: 'A', required: true }],
    {},
    'A',
    NATIVE,
  ],
  ['one with only spaces', [{ key: 'a', label: 'A', required: true }], { A: '  ' }, 'A', 'Fill this in'],
  ['a text that is no e-mail address', [{ key: 'a', label: 'A', type: 'email' }], { A: 'ana' }, 'A', NATIVE],
  [
    'a number below its minimum',
    [{ key: 'a', label: 'A', type: 'number', min: 0 }],
    { A: '-1' },
    'A',
    NATIVE,
  ],
  [
    'part of a number where it counts',
    [{ key: 'a', label: 'A', type: 'number', min: 0 }],
    { A: '1.5' },
    'A',
    NATIVE,
  ],
  ['a year of two digits', [{ key: 'a', label: 'A', type: 'date' }], { A: '0026-03-03' }, 'A', NATIVE],
  ['a year of five digits', [{ key: 'a', label: 'A', type: 'date' }], { A: '20266-03-03' }, 'A', NATIVE],
  [
    'a latitude beyond the pole',
    [{ key: 'a', label: 'A', type: 'place' }],
    { Latitude: '91', Longitude: '1' },
    'Latitude',
    NATIVE,
  ],
  [
    'half a position',
    [{ key: 'a', label: 'A', type: 'place' }],
    { Latitude: '51.5' },
    'Longitude',
    'Enter both the latitude and the longitude, or neither',
  ],
  [
    'what the caller refuses',
    [{ key: 'end', label: 'End', type: 'date' }],
    { End: '2026-01-01' },
    'End',
    'Not then',
  ],
])('refuses %s', (_, fields, typed, refused, message) => {
  const { onSave } = open(
    fields,
    {},
    {
      // Runs in every case, but only the last one has an `end` field. In the others `end` is
      // undefined, and the result is false, which refuses nothing.
      validate: ({ end }) => end === '2026-01-01' && { key: 'end', message: 'Not then' },
    },
  );
  for (const [label, value] of Object.entries(typed)) type(label, String(value));
  save();
  expect(onSave).not.toHaveBeenCalled();
  expect(box(refused).validationMessage).toEqual(message);
  expect(document.activeElement).toBe(box(refused));
});

// A custom validity message keeps an input invalid until it is cleared. If it stayed, the browser
// would go on blocking the save after the text was corrected. Even a change in B clears the
// message on A, since a refusal may depend on several fields.
test('a refusal goes as soon as anything is changed', () => {
  const { onSave } = open([
    { key: 'a', label: 'A', required: true },
    { key: 'b', label: 'B' },
  ]);
  type('A', ' ');
  save();
  type('B', 'x');
  expect(box('A').validationMessage).toBe('');
  type('A', 'a');
  save();
  expect(onSave).toHaveBeenCalledOnce();
});

/**
 * Only the battery and the lamp get a stepper, as the camera has no `qtyMax`. The kit's wish for
 * two cameras therefore changes no quantity.
 */
const KIT: Field[] = [
  {
    key: 'kits',
    label: 'Kits',
    type: 'checks',
    checks: [{ value: 'k', label: 'Interview', adds: { gear: ['cam', 'bat'] }, addsQty: { bat: 4, cam: 2 } }],
  },
  {
    key: 'gear',
    label: 'Equipment',
    type: 'checks',
    qtyKey: 'gearQty',
    checks: [
      { value: 'cam', label: 'Camera', group: 'Cameras' },
      { value: 'bat', label: 'Battery', group: 'Power', hint: '(6 owned)', qtyMax: 6 },
      { value: 'lamp', label: 'Lamp', qtyMax: 2 },
    ],
  },
];
/**
 * The accessible name that the stepper builds from the item's label and `qtyMax`.
 */
const BATTERIES = 'Quantity of Battery (you own 6)';

test('a kit ticks its equipment and raises the quantities, and takes nothing away', () => {
  // The stored 2.9 is shown as 2. `old` is no option, so it is missing from both the saved items
  // and the saved quantities.
  const { saved } = open(KIT, { gear: ['old'], gearQty: { bat: 2.9, old: 3 } });
  expect(box(BATTERIES).value).toBe('2');
  // The first click ticks the camera and the battery and raises the batteries from 2 to 4. The
  // second one unticks the kit alone.
  box('Interview').click();
  box('Interview').click();
  save();
  expect(saved()).toEqual({ kits: [], gear: ['cam', 'bat'], gearQty: { bat: 4 } });
});

// 0 and an empty box fall back to 1, a fraction is rounded down, and 9 is cut to the 6 that are
// owned.
test.each([
  ['0', '1'],
  ['2.7', '2'],
  ['9', '6'],
  ['', '1'],
])('a quantity typed as %j is %s', (typed, kept) => {
  open(KIT);
  type(BATTERIES, typed);
  expect(box(BATTERIES).value).toBe(kept);
});

test('asking for more than one ticks the item, and one fewer never unticks it', () => {
  const { saved } = open(KIT);
  // The battery goes from 1 to 2, which ticks it, then back to 1, where the next press leaves it.
  // It stays ticked, and a quantity of 1 isn't saved. Lamp is only lowered, so it is never ticked.
  pressNow('One more Battery');
  pressNow('One fewer Battery');
  pressNow('One fewer Battery');
  pressNow('One fewer Lamp');
  save();
  expect(saved()).toEqual({ kits: [], gear: ['bat'], gearQty: {} });
});

test('Enter in a quantity input corrects the quantity and saves', async () => {
  const { saved } = open(KIT);
  // Filling in 20 ticks the item through the input event, but doesn't correct the number yet.
  // Enter fires the change event before it submits, which cuts 20 to 6. Otherwise the browser
  // would refuse the value as above the maximum.
  await userEvent.fill(box(BATTERIES), '20');
  await userEvent.keyboard('{Enter}');
  expect(saved()).toMatchObject({ gear: ['bat'], gearQty: { bat: 6 } });
});

test('a very long checkbox list shows the ticked rows, and the rest can be searched', async () => {
  // One more than the 100 options up to which the list is shown in full. The groups split even
  // from odd numbers, and the even one comes first because item 0 does.
  const items = Array.from({ length: 101 }, (_, at) => ({
    value: `${at}`,
    label: `Item ${at}`,
    group: `${at % 2}`,
  }));
  const kit = { value: 'kit', label: 'Kit', adds: { gear: ['7'] } };
  const { saved } = open(
    [
      { key: 'kits', label: 'Kits', type: 'checks', checks: [kit] },
      { key: 'gear', label: 'Equipment', type: 'checks', checks: items },
    ],
    { gear: ['3'] },
  );
  // `offsetParent` is null for an element that isn't rendered, so hidden rows drop out. The
  // selector leaves out the kit's own checkbox.
  const shown = (): string[] =>
    [...document.querySelectorAll<HTMLElement>('[id$=gear] .check')]
      .filter(({ offsetParent }) => offsetParent)
      .map(({ textContent }) => textContent);
  expect(shown()).toEqual(['Item 3']);
  box('Kit').click();
  expect(shown()).toEqual(['Item 3', 'Item 7']);

  box('Find among 101').focus();
  // Enter in the search must not save the form, which the next steps still need. A search also
  // hides ticked rows that don't match, such as items 3 and 7.
  await userEvent.keyboard('item 10{Enter}');
  expect(shown()).toEqual(['Item 10', 'Item 100']);
  box('Item 100').click();
  box('Find among 101').focus();
  await userEvent.keyboard('{Escape}');
  // Escape empties the search and leaves the sheet open. Item 100 precedes 3 and 7 because it is
  // in the even group. The saved list below has the same order.
  expect(shown()).toEqual(['Item 100', 'Item 3', 'Item 7']);
  pressNow('Show all 101');
  expect(shown()).toHaveLength(101);
  save();
  expect(saved()).toMatchObject({ gear: ['100', '3', '7'] });
});

test('notes stand beside what they are about, and follow every change', () => {
  open(
    KIT,
    {},
    {
      // The callback gets the values as a save would give them. A quantity of 1 is left out of
      // those, hence the fallback to 1.
      notes: ({ gear, gearQty }) =>
        new Map([
          ['gear:bat', `${(gearQty as Record<string, number>).bat ?? 1} taken`],
          ['kits', `${(gear as string[]).length} picked`],
        ]),
    },
  );
  // The parent's text runs label, control and note together without spaces, which shows what each
  // note stands beside.
  const notes = (): (string | undefined)[] =>
    [...document.querySelectorAll('.note')].map(note => note.parentElement?.textContent);
  expect(notes()).toEqual(['KitsInterview0 picked', 'Battery (6 owned)1 taken']);
  // One press both ticks the battery and makes its quantity 2, so both notes must change: 0 to 1
  // picked, and 1 to 2 taken.
  pressNow('One more Battery');
  expect(notes()).toEqual(['KitsInterview1 picked', 'Battery (6 owned)2 taken']);
});

test('rows keep what they carry unseen, and empty ones go', () => {
  const people: Field = {
    key: 'people',
    label: 'People',
    type: 'rows',
    columns: [
      { key: 'name', label: 'Name' },
      { key: 'fee', label: 'Fee', type: 'number' },
    ],
  };
  // The ids have no column. They must stay with their rows, even when other rows are removed.
  const { saved } = open([people], {
    people: [
      { id: 'a', name: 'Ana' },
      { id: 'b', name: 'Ben' },
      { id: 'c', name: 'Cy' },
    ],
  });
  const rows = () => page.getByLabelText('Name').elements() as HTMLInputElement[];
  const write = (at: number, value: string): void => {
    // Queried anew for each write, because removing and adding rows shifts the positions.
    const row = rows()[at];
    if (!row) throw new Error(`No row ${at}`);
    row.value = value;
    row.dispatchEvent(new Event('input', { bubbles: true }));
  };
  // A row with only a space in it counts as empty, so Ben's row goes on saving although it has an
  // id.
  write(1, ' ');
  click(page.getByRole('button', { name: 'Remove row' }).nth(2));
  // The removed row takes its button along, so the focus moves to the list instead of getting
  // lost.
  expect(document.activeElement?.className).toBe('rows');
  pressNow('+ Add');
  // Removing Cy left two rows, so the added one is at index 2.
  expect(document.activeElement).toBe(rows()[2]);
  write(2, 'Dee ');
  pressNow('+ Add');
  save();
  // The last added row stayed empty and is dropped. Text in a row isn't trimmed, and a new row has
  // no id.
  expect(saved()).toEqual({ people: [{ id: 'a', name: 'Ana' }, { name: 'Dee ' }] });
});

// Every plain object inherits a `constructor`, so the unanswered "Cranes" must not pick that up as
// an answer. `old` is stored but is none of the items, so it is dropped.
test('a matrix gives the answers that are set', () => {
  const { saved } = open(
    [
      {
        key: 'perms',
        label: 'Rules',
        type: 'matrix',
        items: [
          ['drone', 'Drones'],
          ['smoke', 'Smoke'],
          ['constructor', 'Cranes'],
        ],
      },
    ],
    { perms: { drone: 'ask', old: 'no' } },
  );
  expect(box('Drones').value).toBe('ask');
  type('Smoke', 'no');
  save();
  expect(saved()).toEqual({ perms: { drone: 'ask', smoke: 'no' } });
});

/**
 * The two fields belong together: the lookup of a position reads what is typed in the address
 * field.
 */
const VENUE: Field[] = [
  { key: 'address', label: 'Address', type: 'textarea' },
  { key: 'geo', label: 'Coordinates', type: 'place' },
];
const position = (): string => `${box('Latitude').value} ${box('Longitude').value}`;

test('a pasted map link fills the position at once', async () => {
  open(VENUE);
  const link = box('Map link to read coordinates from');
  link.focus();
  const text = 'https://www.google.com/maps/@51.945,1.288,15z';
  link.value = text;
  // A paste event made by script inserts no text, so the value is set beforehand.
  link.dispatchEvent(new ClipboardEvent('paste', { bubbles: true }));
  await expect.poll(() => position()).toBe('51.945 1.288');
  // Entering the link that was just read must not announce it a second time. The short link after
  // it contains no coordinates, and the message names its host.
  type('Map link to read coordinates from', text);
  type('Map link to read coordinates from', 'https://maps.app.goo.gl/x');
  expect(toasts()).toEqual([
    'Location read from link',
    expect.stringMatching(/^No coordinates found in that link\. .*\(maps\.app\.goo\.gl\)/),
  ]);
});

test('the address is looked up, and the button has the focus again', async () => {
  open(VENUE);
  const find = page.getByRole('button', { name: 'Find from address' });
  click(find);
  // `fetch` isn't replaced until after this check, since an empty address must not lead to a
  // request.
  expect(toasts()).toEqual(['Enter the address first']);

  // The answer has its numbers as strings. The position keeps six decimals, so 51.94512345 becomes
  // 51.945123.
  const answer = vi
    .spyOn(window, 'fetch')
    .mockResolvedValue(Response.json([{ lat: '51.94512345', lon: '1.2' }]));
  type('Address', 'Pier 4\nHarwich');
  // A real click, so that the button has the focus when the lookup disables it. The form has to
  // give the focus back afterwards.
  await userEvent.click(find);
  await expect.poll(() => position()).toBe('51.945123 1.2');
  await expect.element(find).toHaveFocus();

  answer.mockRejectedValue(new TypeError('Failed to fetch'));
  click(find);
  // Checked without waiting: the button must be disabled as soon as the lookup starts. After a
  // failure it has to work again, or the user couldn't retry.
  expect(find.element()).toBeDisabled();
  await expect.poll(() => toasts().at(-1)).toBe('Lookup failed. Are you online?');
  expect(find.element()).toBeEnabled();
});

test('the device’s position is taken, unless the form is closed by then', () => {
  // The stub never answers by itself, so the test can call the two callbacks when it likes, even
  // after the form has closed.
  const ask = vi.spyOn(navigator.geolocation, 'getCurrentPosition').mockReturnValue();
  open(VENUE);
  pressNow('📡 I’m here now');
  const [found, refused] = ask.mock.lastCall ?? [];
  refused?.({} as GeolocationPositionError);
  expect(toasts()).toEqual(['Could not get your location']);
  const here = { coords: { latitude: 51.12345678, longitude: -1 } } as GeolocationPosition;
  found?.(here);
  expect(position()).toBe('51.123457 -1');
  pressNow('Cancel');
  // An answer that arrives after Cancel must do nothing, so the list of toasts doesn't grow.
  found?.(here);
  expect(toasts()).toEqual(['Could not get your location', 'Using your current location']);
});

test('a role is picked, and remembered once it is saved', async () => {
  const rememberRole = vi.fn();
  // The first load fails and later ones succeed. The second click only works if the form loads
  // again and doesn't hold on to the failure.
  const load = vi.fn().mockRejectedValueOnce(new Error('No connection.'));
  load.mockResolvedValue({
    pickRole: ({ onPick }: { onPick: (role: string) => void }) => onPick(' Gaffer '),
    rememberRole,
  });
  plugRolePicker(load);
  const { saved } = open([{ key: 'role', label: 'Role', type: 'role' }]);
  const button = page.getByRole('button', { name: 'Role: none chosen' });
  click(button);
  await expect.poll(() => toasts()).toEqual(['Could not open the roles: No connection.']);
  click(button);
  // The picked role arrives with spaces around it and is trimmed. The button's name now includes
  // the role, and the focus is back on it.
  await expect.element(page.getByRole('button', { name: 'Role: Gaffer' })).toHaveFocus();
  // Picking alone isn't enough: a form that is cancelled must not leave its role among the
  // remembered ones.
  expect(rememberRole).not.toHaveBeenCalled();
  save();
  expect(saved()).toEqual({ role: 'Gaffer' });
  expect(rememberRole).toHaveBeenCalledWith('Gaffer');
});

test('Delete asks first', async () => {
  // Checks the order from the inside: the sheet must be gone by the time the record is deleted.
  const onDelete = vi.fn(() => expect(isOpen()).toBe(false));
  // The first Delete is declined and the second confirmed.
  const ask = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true);
  open([], {}, { onDelete });
  pressNow('Delete');
  pressNow('Delete');
  // Right after the confirmation the form is still open and nothing is deleted. Both follow later,
  // so the next check polls.
  expect([isOpen(), onDelete.mock.calls.length]).toEqual([true, 0]);
  await expect.poll(isOpen).toBe(false);
  expect(onDelete).toHaveBeenCalledOnce();
  expect(ask).toHaveBeenCalledWith('Delete this permanently?');
});

test('the first input gets the focus, unless the user is typing already', async () => {
  const fields: Field[] = [
    { key: 'a', label: 'A' },
    { key: 'b', label: 'B' },
  ];
  open(fields);
  await expect.poll(() => document.activeElement).toBe(box('A'));
  pressNow('Cancel');

  // The fake clock must be in place before the form opens, so that a timer set on opening runs
  // when the clock is advanced. By then B has the focus, and the form must not take it away.
  vi.useFakeTimers();
  open(fields);
  box('B').focus();
  vi.advanceTimersByTime(50);
  vi.useRealTimers();
  expect(document.activeElement).toBe(box('B'));
});

test('if the record is gone, what was typed is given back, line by line', () => {
  const fields: Field[] = [
    { key: 'name', label: 'Name' },
    { key: 'unit', label: 'Unit', type: 'select', options: ['day'] },
    { key: 'link', label: 'Link' },
    {
      key: 'lines',
      label: 'Lines',
      type: 'rows',
      columns: ['desc', 'qty'].map(key => ({ key, label: key })),
    },
  ];
  // An `onSave` that returns false reports that the record is gone. The form then offers the typed
  // text in a box named after its title.
  open(fields, { lines: [{ desc: 'Gaffer', qty: 2 }, { desc: 'Van' }] }, { onSave: () => false });
  type('Name', 'Main film');
  save();
  // Cells are joined with a dot and rows with a line break, and the missing quantity of "Van"
  // leaves no separator. Neither the dropdown's "day" nor the empty link is listed.
  expect(page.getByRole('textbox', { name: 'Form' }).element()).toHaveProperty(
    'value',
    'Name: Main film\nLines: Gaffer · 2\nVan',
  );
});
