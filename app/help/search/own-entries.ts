/** The index entries of the user's own details and of the lists in Settings that the user filled in. */
import { typedLines } from '../../core/base/text';
import { isObject } from '../../core/base/value';
import { db } from '../../core/store/database';
import type { ProjectTemplate } from '../../core/store/model';
import { entry, field, type AddEntry, type SearchEntry, type SearchField } from './entry';
import { joinTexts } from './texts';

/**
 * Each entry goes to add as a function rather than as a finished object, so add is what calls the
 * builder. The builders without arguments read db when they are called; a template is captured by
 * its arrow function instead.
 */
export function ownEntries(add: AddEntry): void {
  add(profileEntry);
  for (const template of db.projectTemplates) add(() => templateEntry(template));
  add(checklistsEntry);
  add(priceListEntry);
  add(billingEntry);
}

function profileEntry(): SearchEntry | null {
  const { name, business, title, phone, email, website, location, bio } = db.profile;
  // Name and business are already in the meta line. Their shown flag makes the result row leave
  // them out of its excerpts, where they would appear twice.
  return entry(
    { group: 'me', kind: 'me', id: 'me', icon: '🪪', title: 'Your details', meta: joinTexts(name, business) },
    field('Name', name, 70, { shown: true }),
    field('Business', business, 70, { shown: true }),
    field('Title', title, 40),
    field('Phone', phone, 40, { tel: phone }),
    field('Email', email, 40),
    field('Website', website, 40),
    field('Location', location, 40),
    field('About', bio, 20),
  );
}

function templateEntry(template: ProjectTemplate): SearchEntry | null {
  const { id, name, deliverables = [], shots, schedule = [], instructions, notes } = template;
  // Every deliverable, shot and schedule row gets a field of its own, so an excerpt shows the
  // matching line and not the whole list. The filter keeps a row with only a time or only an item
  // free of a stray space: '09:00' and 'Load in' give '09:00 Load in', and '09:00' alone stays
  // '09:00'.
  return entry(
    { group: 'settings', kind: 'template', id, icon: '📐', title: name, meta: 'Project template' },
    field('Template', name, 80, { shown: true }),
    ...deliverables.map(({ name, duration }) => field('Deliverable', joinTexts(name, duration), 30)),
    ...typedLines(shots).map(shot => field('Shot', shot, 25)),
    ...schedule.map(({ time, item }) => field('Schedule', [time, item].filter(Boolean).join(' '), 25)),
    field('Instructions', instructions, 20),
    field('Notes', notes, 20),
  );
}

/** The built-in lines aren't included. */
function checklistsEntry(): SearchEntry | null {
  const lines: (SearchField | null)[] = [];
  // The checks skip a type or stage of another shape instead of throwing. With { Wedding: { Prep:
  // ['Charge batteries '] } }, the field is labelled 'Prep' and its place is type 'Wedding', stage
  // 'Prep', line 'Charge batteries'. Only the place is trimmed here; the field gets the text as it
  // is stored.
  for (const [type, stages] of Object.entries(db.templates))
    if (isObject(stages))
      for (const [stage, texts] of Object.entries(stages))
        if (Array.isArray(texts))
          for (const text of texts)
            lines.push(field(stage, text, 25, { at: { type, stage, line: String(text).trim() } }));
  return entry(
    {
      group: 'settings',
      kind: 'checklists',
      id: 'checklists',
      icon: '✅',
      title: 'Workflow templates',
      meta: 'Your checklist lines for each stage',
    },
    ...lines,
  );
}

/**
 * An empty category falls back to 'Line' as well as a missing one. A line without an id is still
 * passed on, but with no place of its own.
 */
const priceListEntry = (): SearchEntry | null =>
  entry(
    {
      group: 'settings',
      kind: 'pricelist',
      id: 'pricelist',
      icon: '🏷️',
      title: 'Price list',
      meta: 'The lines you pick into quotes and invoices',
    },
    ...(db.priceList.list ?? []).map(({ id, cat, desc }) =>
      field(cat || 'Line', desc, 30, { at: id ? { line: id } : undefined }),
    ),
  );

function billingEntry(): SearchEntry | null {
  const { terms, payment, accountName, payLinkLabel, payLink } = db.billing;
  return entry(
    {
      group: 'settings',
      kind: 'billing',
      id: 'billing',
      icon: '🧾',
      title: 'Quotes & invoices',
      meta: 'Payment terms and how to pay',
    },
    field('Payment terms', terms, 30),
    field('How to pay', payment, 30),
    field('Account name', accountName, 30),
    field('Pay link', joinTexts(payLinkLabel, payLink), 20),
  );
}
