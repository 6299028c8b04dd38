/** The Equipment section: the items owned, and the kits made of them. */
import { h, type Child } from '../../core/base/element';
import { db } from '../../core/store/database';
import { button, tabs } from '../../core/ui/blocks';
import { selfDrawn } from '../../core/ui/redraw';
import type { Section } from '../../core/ui/section';
import { listHead } from '../list-page';
import { showCards } from '../show-cards';
import { exportAssetRegister } from './asset-register';
import './gear.css';
import { editGear } from './item-form';
import { itemsView, showEvery, unitsOwned } from './items-view';
import { editKit } from './kit-form';
import { kitsView } from './kits-view';

type View = 'items' | 'kits';

let view: View = 'items';

/** Has every card of a view there the next time that the section is drawn. */
export function showAll(which: View = 'items'): void {
  showEvery();
  view = which;
}

/** Shows these items in the list, whatever it was narrowed to. `drawn` as in `showCards`. */
export function showItems(ids: string[] = [], options?: { drawn?: boolean }): Promise<void> {
  showAll();
  return showCards(gear.id, ids, options);
}

const render = (page: HTMLElement): void => page.append(selfDrawn(h('div', { class: 'view' }), contents));

function contents(redraw: () => void): Child {
  const items = view === 'items';
  return [
    items ? listHead('Equipment', editGear) : listHead('Equipment', editKit, '+ New kit'),
    h(
      'div',
      { class: 'gear-bar' },
      h(
        'div',
        { class: 'subactions' },
        button('🧾 Asset register (CSV)', exportAssetRegister, 'ghost small'),
      ),
      tabs(
        'Equipment',
        [
          ['items', `Items (${unitsOwned()})`],
          ['kits', `Kits (${db.kits.length})`],
        ],
        view,
        picked => {
          view = picked;
          redraw();
        },
      ),
    ),
    items ? itemsView() : kitsView(),
  ];
}

export const gear: Section = { id: 'gear', label: 'Equipment', icon: '🎥', render };
