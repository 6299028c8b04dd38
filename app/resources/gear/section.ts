/** The Equipment section: the items owned, and the kits made of them. */
import { h, type Child } from '../../core/base/element';
import { db } from '../../core/store/database';
import { button, tabs } from '../../core/ui/components';
import { sidewaysRow } from '../../core/ui/control-rows';
import { selfDrawn } from '../../core/ui/redraw';
import { actionButtons } from '../../core/ui/secondary-action';
import type { Section } from '../../core/ui/section';
import { listHead } from '../list-page';
import { gearActions } from '../slots';
import { exportAssetRegister } from './asset-register';
import './gear.css';
import { gearImportAction } from './import/action';
import { editGear } from './item-form';
import { itemsView, unitsOwned } from './items-view';
import { editKit } from './kit-form';
import { kitsView } from './kits-view';
import { shown } from './navigation';

/**
 * Appends a wrapper that draws itself: `contents` receives a `redraw` callback, so switching tabs
 * needs no call to `render`.
 */
const render = (page: HTMLElement): void => page.append(selfDrawn(h('div', { class: 'view' }), contents));

/**
 * Builds the whole view from `shown.view` and the database on each draw, so the tab counts follow
 * the data. The Items tab counts units, not records: two cameras and one bag give `Items (3)`. The
 * same flag picks the heading, its add button and the list, which keeps the three in step.
 */
function contents(redraw: () => void): Child {
  const items = shown.view === 'items';
  return [
    items ? listHead('Equipment', editGear) : listHead('Equipment', editKit, '+ New kit'),
    h(
      'div',
      { class: 'gear-bar' },
      sidewaysRow('tools-row subactions', 'Equipment tools', [
        button('🧾 Asset register (CSV)', exportAssetRegister),
        actionButtons([gearImportAction, ...gearActions.entries()]),
      ]),
      tabs(
        'Equipment',
        [
          ['items', `Items (${unitsOwned()})`],
          ['kits', `Kits (${db.kits.length})`],
        ],
        shown.view,
        picked => {
          // The view must be set before redrawing, because `contents` reads it to decide what to
          // show.
          shown.view = picked;
          redraw();
        },
      ),
    ),
    items ? itemsView() : kitsView(),
  ];
}

export const gear: Section = { id: 'gear', label: 'Equipment', icon: '🎥', render };
