/** The index entries of the user's own details and of the lists in Settings that the user filled in. */
import { typedLines } from '../../core/base/text';
import { isObject } from '../../core/base/value';
import { db } from '../../core/store/database';
import type { ProjectTemplate } from '../../core/store/model';
import { entry, field, type Add, type Entry, type IndexField } from './entry';
import { joined } from './texts';

export function ownEntries(add: Add): void {
  add(profileEntry);
  for (const template of db.projectTemplates) add(() => templateEntry(template));
  add(checklistsEntry);
  add(priceListEntry);
  add(billingEntry);
}

function profileEntry(): Entry | null {
  const { name, business, title, phone, email, website, location, bio } = db.profile;
  return entry(
    { group: 'me', kind: 'me', id: 'me', icon: '🪪', title: 'Your details', meta: joined(name, business) },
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

function templateEntry(template: ProjectTemplate): Entry | null {
  const { id, name, deliverables = [], shots, schedule = [], instructions, notes } = template;
  return entry(
    { group: 'settings', kind: 'template', id, icon: '📐', title: name, meta: 'Project template' },
    field('Template', name, 80, { shown: true }),
    ...deliverables.map(({ name, duration }) => field('Deliverable', joined(name, duration), 30)),
    ...typedLines(shots).map(shot => field('Shot', shot, 25)),
    ...schedule.map(({ time, item }) => field('Schedule', [time, item].filter(Boolean).join(' '), 25)),
    field('Instructions', instructions, 20),
    field('Notes', notes, 20),
  );
}

/** The built-in lines aren't included. */
function checklistsEntry(): Entry | null {
  const lines: (IndexField | null)[] = [];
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

const priceListEntry = (): Entry | null =>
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

function billingEntry(): Entry | null {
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
    field('Pay link', joined(payLinkLabel, payLink), 20),
  );
}
