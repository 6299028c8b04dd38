/** The Items tab: all equipment grouped by category, with service alerts and totals. */
import { todayISO } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { groupBy } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { GearItem } from '../../core/store/model';
import { endOf, gearUse, inMoney, qtyOf, totalValue } from '../../core/store/queries';
import { button, empty } from '../../core/ui/components';
import { facts, summaryFigures } from '../../core/ui/facts';
import { updateChildren } from '../../core/ui/redraw';
import { lazyOpener } from '../../core/ui/secondary-action';
import { keptCards, listCards, type CardsById } from '../cards';
import { kindChips, nothingYet } from '../list-page';
import { catOf } from './categories';
import { gearImportAction } from './import/action';
import {
  categoriesIn,
  selectableFilter,
  sortedByCategory,
  passesFilter,
  placesIn,
  type GearFilter,
} from './inventory';
import { itemCard, itemUse } from './item-card';
import { editGear } from './item-form';
import { search, shown } from './navigation';
import { serviceAlerts } from './service';

/**
 * Created once for the module rather than in `itemsView`, so what it keeps outlasts a single
 * drawing of the tab.
 */
const itemCards = keptCards(itemCard, editGear);

/**
 * Counts units, not records: three records with quantities 1, 1 and 4 make 6.
 */
export const unitsOwned = (): number => db.gear.reduce((sum, item) => sum + qtyOf(item), 0);

export function itemsView(): Child {
  const { gear } = db;
  if (!gear.length)
    return nothingYet(
      'Log every camera, lens, light and mic you own. Then assign them to shoots on the Bookings page.',
      'Add first item',
      editGear,
      button(
        '📥 Import a list you already have',
        lazyOpener(gearImportAction.failure, gearImportAction.open),
        'ghost',
      ),
    );
  // Read once, so the cards and the "booked ahead" figure below agree about which bookings are
  // over.
  const today = todayISO();
  const bookings = gearUse();
  // An item without bookings has no entry in the map, hence the empty list, which gives it a use
  // of 0 past and nothing ahead.
  const cards = itemCards(gear, item => itemUse(item, bookings.get(item.id) ?? [], today));
  // Must run before `groupsOf` draws, because both `isShown` and the chips read `shown.filter`. A
  // leftover category that no item has any more would otherwise hide the whole list.
  shown.filter = selectableFilter(gear, shown.filter);
  return [
    dueBanner(),
    summaryFigures(
      [unitsOwned(), unitsOwned() === 1 ? 'item' : 'items'],
      [inMoney(gear.reduce((sum, item) => sum + totalValue(item), 0)), 'total value'],
      [gear.filter(({ id }) => bookings.get(id)?.some(its => endOf(its) >= today)).length, 'booked ahead'],
    ),
    search.draw(gear.length, groupsOf(gear, cards)),
  ];
}

/** Returns the function that renders the filter chips and category groups. It runs on every keystroke in the search. */
function groupsOf(gear: readonly GearItem[], cards: CardsById): (redraw: () => void) => Child {
  // This container and the sections below are built once for each call of `groupsOf`. A redraw
  // reuses them and changes just which sections and cards they hold, which keeps typing in the
  // search cheap.
  const all = h('div', { class: 'gear-groups' });
  const groups = [...groupBy(sortedByCategory(gear), catOf)].map(([category, items]) => {
    const list = h('ul', { class: 'block-card ruled' });
    return { items, list, block: h('section', null, h('h2', null, category), list) };
  });
  // Reads `shown.filter` when called, not when defined, so a newly picked chip applies at the next
  // redraw without rebuilding the groups.
  const isShown = (item: GearItem): boolean =>
    passesFilter(item, shown.filter) && search.matches(item.name, item.serial, item.notes, item.location);

  // The chips are kept between redraws, since a keystroke doesn't change them. Null means that
  // they have to be built again.
  let chips: Child = null;
  return redraw => {
    // The order inside the callback matters: the new filter is stored and the old chips are
    // dropped before `redraw` runs. Redrawing first would show the previous selection and the
    // previous items.
    chips ??= filterChips(gear, next => {
      shown.filter = next;
      chips = null;
      redraw();
    });
    // A category without visible items yields an empty array, which `flatMap` removes, so its
    // heading goes away together with its cards. Its section stays in `groups`, ready for the next
    // redraw.
    const blocks = groups.flatMap(({ items, list, block }) => {
      const visible = items.filter(isShown);
      listCards(list, cards, visible);
      return visible.length ? block : [];
    });
    updateChildren(all, blocks);
    // The message takes the place of the container when no section is left. The chips stay above
    // it, so the user can still widen the filter.
    return [chips, blocks.length ? all : empty('No matches.')];
  };
}

/**
 * Returns false instead of an empty banner when nothing is due. Otherwise each item is named once,
 * with its alerts joined in brackets.
 */
function dueBanner(): HTMLElement | false {
  const alerts = serviceAlerts();
  return (
    alerts.length > 0 &&
    h(
      'p',
      { class: 'warn due' },
      h('b', null, '🔧 Due: '),
      facts(
        ...alerts.map(
          ({ g, states }) => `${g.name ?? ''} (${states.map(({ text }) => text.toLowerCase()).join(', ')})`,
        ),
      ),
    )
  );
}

/**
 * The conditions mirror `selectableFilter`: category chips need at least two categories, place
 * chips at least one place. Change them together, or a filter could stay active without a chip to
 * clear it. Picking from one row passes the other row's choice along, so category and place
 * combine.
 */
function filterChips(gear: readonly GearItem[], pick: (next: GearFilter) => void): Child {
  const { category, place } = shown.filter;
  const categories = categoriesIn(gear);
  const places = placesIn(gear);
  return [
    categories.length > 1 &&
      kindChips(
        'Filter by category',
        'All',
        categories.map(name => [name, name]),
        category,
        name => pick({ category: name, place }),
      ),
    places.length > 0 &&
      kindChips(
        'Filter by place',
        'Anywhere',
        places.map(name => [name, `📍 ${name}`]),
        place,
        name => pick({ category, place: name }),
      ),
  ];
}
