/** The Kits tab. A kit is a saved set of equipment for one kind of shoot. */
import { h, type Child } from '../../core/base/element';
import { count, groupBy, uid } from '../../core/base/text';
import { db, upsert } from '../../core/store/database';
import type { GearItem, Kit } from '../../core/store/model';
import { inMoney } from '../../core/store/queries';
import { iconButton } from '../../core/ui/components';
import { guarded } from '../../core/ui/guarded';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { nothingYet } from '../list-page';
import { cardHead } from './card-head';
import { catOf } from './categories';
import { editKit } from './kit-form';
import { kitContents, kitQty } from './kits';

/** Copies a kit without its `shared` origin, so that later updates from the original's sender don't change the copy. */
function duplicate(kit: Kit): void {
  // The clone is deep, so the copy gets its own `gear` list and `gearQty` object. With a plain
  // spread, both kits would hold the same ones, and a change made in place to one would show in
  // the other.
  const { shared, ...own } = structuredClone(kit);
  // The new id and name come after the spread so that they replace the original's. With the old
  // id, the result would not be a separate kit.
  upsert('kits', { ...own, id: uid(), name: `${kit.name ?? ''} (copy)` });
}

export function kitsView(): Child {
  // Built once for all the cards, so that resolving a kit's ids doesn't search the whole equipment
  // list each time.
  const gear = new Map(db.gear.map(item => [item.id, item]));
  return [
    h(
      'p',
      { class: 'muted' },
      'A kit is a saved list of gear for a type of shoot. Tick a kit when you create a booking and its equipment is added for you.',
    ),
    db.kits.length
      ? h(
          'ul',
          { class: 'list cards' },
          db.kits.map(kit =>
            guarded(kit.name, () => kitCard(kit, gear), { tag: 'li', open: () => editKit(kit) }),
          ),
        )
      : nothingYet('No kits yet. Build one for each kind of job you take on.', 'Create a kit', editKit),
  ];
}

/**
 * The subtitle counts units, not kinds of equipment: two lights and one camera give 3. Items no
 * longer in `gear` are missing from the totals and the lines alike, because both come from
 * `kitContents`.
 */
function kitCard(kit: Kit, gear: Map<string, GearItem>): HTMLElement {
  const { id, name = '' } = kit;
  const { items, units, value } = kitContents(kit, gear);
  const inKit = (item: GearItem): string => {
    // Uses the same capped quantity as the totals. A kit that asks for 3 lights when 2 are owned
    // shows "×2" and adds 2 to the units; a quantity of 1 is left unmarked.
    const its = kitQty(kit, item);
    return `${item.name ?? ''}${its > 1 ? ` ×${its}` : ''}`;
  };
  return h(
    'li',
    { class: 'card kit-card', 'data-id': id },
    cardHead(
      name,
      [kit.description, count(units, 'item'), inMoney(value)],
      h(
        'div',
        { class: 'gear-tools' },
        guardDoubleTap(
          iconButton('⧉', `Duplicate ${name}`, () => duplicate(kit), { 'data-fk': `duplicate:${id}` }),
        ),
        iconButton('✎', `Edit ${name}`, () => editKit(kit), { 'data-fk': `edit:${id}` }),
      ),
    ),
    [...groupBy(items, catOf)].map(([category, its]) =>
      h('p', null, h('b', null, `${category}: `), its.map(inKit).join(', ')),
    ),
    kit.notes && h('p', { class: 'muted as-typed' }, kit.notes),
  );
}
