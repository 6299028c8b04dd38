/** Shows what an equipment list would add, lets the user decide about each duplicate, and imports it on a tap. */
import { h, type Child } from '../../core/base/element';
import { count } from '../../core/base/text';
import { db } from '../../core/store/database';
import { row, rowList, rowNote } from '../../core/ui/block';
import { labelled } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { focusWhenDone } from '../../core/ui/key-guard';
import { toast } from '../../core/ui/messages';
import { applyGearImport } from '../../resources/gear/import/apply';
import type { ImportOutcome } from '../../resources/gear/import/carry';
import type { IncomingItem } from '../../resources/gear/import/incoming';
import { ACTIONS, kitOf, planCounts, planGearImport } from '../../resources/gear/import/plan';
import type { Action, Plan, PlanRow } from '../../resources/gear/import/plan';
import { roomForGear } from '../../resources/gear/import/room';
import { selectBox } from '../../resources/gear/import/select-box';
import { formatNumber } from '../../resources/gear/import/wording';
import { showItems } from '../../resources/gear/navigation';
import type { GearDocument, SharedKit } from '../documents/gear';
import { fromLine } from '../documents/sender';
import { afterAdd, dialog, foot } from './dialog';
import * as words from './gear-wording';
import { again, group, hint, newerNote, noRoom, note, previewHead, unread } from './pieces';

export function previewGear(list: GearDocument, redrawn = false): void {
  const plan = planGearImport(list.items);
  const shownFor = fingerprint(list, plan);
  const from = fromLine(list.by);
  const duplicates = plan.rows.filter(({ match }) => match);
  const fresh = plan.rows.filter(({ match }) => !match);
  const kitLines = list.kits.map(kit => ({ kit, line: h('p') }));
  const sum = h('p', { class: 'link-sum', role: 'status' });

  function paint(): void {
    let newKits = 0;
    for (const { kit, line } of kitLines) {
      const effect = kitEffect(kit, plan);
      if (effect === 'make') newKits++;
      line.textContent = `“${kit.name}” (${count(kit.items.length, 'item')}) ${words.KIT[effect]}`;
    }
    const counts = planCounts(plan);
    sum.textContent = words.summary(counts);
    for (const main of buttons) {
      main.textContent = words.buttonLabel(counts, newKits);
      main.disabled = main.toggleAttribute('data-off', !counts.add && !counts.update && !newKits);
    }
  }

  async function add(): Promise<void> {
    if (fingerprint(list, planGearImport(list.items)) !== shownFor) return previewGear(list, true);
    const source = { kits: list.kits, from };
    if (!roomForGear(plan, source)) return refuse(noRoom('list', 'added', 'the list in parts'));
    const outcome = applyGearImport(plan, source);
    close();
    await showOutcome(outcome, from);
  }

  const { el, refuse, buttons } = foot([['', add, 'primary']], () => close(), sum);
  paint();
  const { close } = dialog('Add this equipment?', [
    previewHead(list.title || 'Equipment list', from, list.made),
    redrawn && again('Equipment'),
    fresh.length > 0 && unread(),
    hint(
      'A copy of each item goes into your Equipment, with its serial number, value, notes and the rest of its details. Values come as the numbers they are, in whatever currency the sender uses.',
    ),
    list.cut > 0 && note(words.cutNote(list.cut)),
    duplicates.length > 0 && duplicatesGroup(duplicates, list.currency, paint),
    fresh.length > 0 &&
      group(
        'New items',
        `New (${formatNumber(fresh.length)})`,
        rowList(fresh.map(({ item }) => row(itemLine(item, list.currency)))),
      ),
    kitLines.length > 0 &&
      group('Kits', kitLines.length === 1 ? 'Kit' : 'Kits', rowList(kitLines.map(({ line }) => line))),
    newerNote(list),
    el,
  ]);
}

/** Lists the user's records that the list would touch. */
const fingerprint = ({ kits }: GearDocument, { rows }: Plan): string =>
  JSON.stringify([rows.map(({ match }) => match?.id), kits.map(({ ref }) => kitOf(db.kits, ref)?.id)]);

function kitEffect({ ref, items }: SharedKit, { rows }: Plan): keyof typeof words.KIT {
  if (!kitOf(db.kits, ref)) return 'make';
  return items.some(([index]) => rows[index]?.action !== 'skip') ? 'update' : 'same';
}

function itemLine(item: IncomingItem, sign: string): Child {
  const details = words.itemDetails(item, sign);
  return [
    h('b', null, item.name, Number(item.qty) > 1 && `\u00a0×\u00a0${item.qty}`),
    details && h('p', { class: 'muted' }, facts(details)),
  ];
}

function duplicatesGroup(duplicates: PlanRow[], sign: string, paint: () => void): HTMLElement {
  const allOwn = duplicates.every(words.isOwnItem);
  const entries = duplicates.map(duplicate => {
    const choose = (action: Action): void => {
      duplicate.action = action;
      paint();
    };
    const label = `What to do with ${duplicate.item.name}`;
    return { duplicate, select: selectBox(ACTIONS, duplicate.action, choose, { 'aria-label': label }) };
  });
  const chooseForAll = (action: Action | ''): void => {
    if (!action) return;
    for (const { duplicate, select } of entries) select.value = duplicate.action = action;
    paint();
  };
  const forAll = selectBox<Action | ''>([['', 'Choose…'], ...ACTIONS], '', chooseForAll, {
    'aria-label': 'What to do with every item you already have',
  });
  return group(
    'Items you already have',
    `Already in your Equipment (${formatNumber(duplicates.length)})`,
    allOwn && rowNote(words.allOwnNote(duplicates.length)),
    duplicates.length > 1 && row(labelled('All of these: ', forAll)),
    rowList(
      entries.map(({ duplicate, select }) =>
        row(
          itemLine(duplicate.item, sign),
          !allOwn && h('p', { class: 'small' }, h('b', null, words.matchReason(duplicate))),
          select,
        ),
      ),
    ),
  );
}

async function showOutcome(outcome: ImportOutcome, from: string): Promise<void> {
  await afterAdd(() => showItems([...outcome.added, ...outcome.updated], { drawn: true }));
  const bar = await afterAdd(
    () => import('../../resources/gear/import/undo-bar'),
    words.withoutUndo(outcome),
  );
  if (!bar) return;
  const undo = bar.offerUndo(outcome, from ? `a link shared by ${from}` : 'a shared link');
  if (undo) focusWhenDone(undo);
  else toast('Nothing changed');
}
