/** The Venues section: a list of shooting locations with their rules, each with its own page. */
import { h, nodes, type Child } from '../../core/base/element';
import { compare, joinWithDots, typedLines } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { Venue } from '../../core/store/model';
import { facts } from '../../core/ui/facts';
import { mapButtons } from '../../core/ui/map';
import type { Section } from '../../core/ui/section';
import { cardList, keptCards } from '../cards';
import { listHead, nothingYet } from '../list-page';
import { editVenue } from './form';
import { mountIn, openedVenue, pageState, search, show } from './navigation';
import { detail } from './page';
import { chips, staleNote } from './rule-chips';
import './venues.css';

function list(): Child {
  const byName = [...db.venues].sort((a, b) => compare(a.name ?? '', b.name ?? ''));
  const cards = cardList(venueCards(byName));
  return [
    listHead('Venues', editVenue),
    byName.length
      ? search.draw(byName.length, () =>
          cards(byName.filter(({ name, address, type }) => search.matches(name, address, type))),
        )
      : nothingYet(
          'Save the places you shoot with their rules, contacts and map pin, so you can check before you arrive.',
          'Add a venue',
          editVenue,
        ),
  ];
}

const venueCard = (venue: Venue): HTMLElement => {
  const { id, name, type, address } = venue;
  const about = joinWithDots(type, typedLines(address)[0]);
  return h(
    'li',
    { class: 'card venue-card', 'data-id': id },
    h(
      'button',
      { type: 'button', class: 'venue-open', 'data-fk': `venue:${id}`, onclick: () => show(id) },
      h('b', null, name),
      about && h('span', { class: 'muted small' }, facts(about)),
      chips(venue),
      staleNote(venue),
    ),
    mapButtons(venue),
  );
};

const venueCards = keptCards(venueCard, editVenue);

const draw = (card: HTMLElement): void => {
  const venue = openedVenue();
  card.replaceChildren(...nodes(venue ? detail(venue) : list()));
};

export const venues: Section = {
  id: 'venues',
  label: 'Venues',
  icon: '📍',
  page: pageState,
  render: card => mountIn(card, draw),
};
