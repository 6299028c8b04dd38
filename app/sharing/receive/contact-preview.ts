/** Shows who a contact card would add or update, and asks when it may be for someone on the Crew list. */
import { h } from '../../core/base/element';
import { row, rowNote } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { toast } from '../../core/ui/messages';
import { sheetFoot } from '../../core/ui/sheet';
import { showPerson } from '../../resources/crew/navigation';
import { personHead } from '../../resources/crew/person-head';
import { applyContact, planContact, roomForContact, type ContactPlan } from '../apply/card';
import { noteLines, type MatchChoice, type CrewMatch } from '../apply/card-rules';
import type { ContactDocument } from '../documents/contact';
import { valueWithOld } from './change-rows';
import { afterAdd, dialog, foot, type FootButton } from './dialog';
import { again, detailRows, group, hint, newerNote, noRoom, unread } from './pieces';

const MATCHED = { email: 'email address', phone: 'phone number', name: 'name' };

export function previewContact(card: ContactDocument, redrawn = false): void {
  const plan = planContact(card);
  const { own, person, match } = plan;
  if (own) return previewOwn();

  async function add(choice: MatchChoice): Promise<void> {
    if (fingerprint(planContact(card)) !== fingerprint(plan)) return previewContact(card, true);
    if (!roomForContact(card, choice)) return refuse(noRoom('card', choice === 'new' ? 'added' : 'changed'));
    const result = applyContact(card, choice);
    if (!result) return;
    close();
    toast(result.existing ? 'Contact updated' : 'Added to your Crew');
    await afterAdd(() => showPerson(result.person.id));
  }

  const notes = noteLines(card);
  const was = match?.sure ? match.person : undefined;
  const { el, refuse } = foot(choices(match, add), () => close());
  const { close } = dialog(match?.sure ? 'Update this contact?' : 'Add this contact?', [
    h('div', { class: 'link-head' }, personHead(person.name ?? '', card.title, card.name && card.business)),
    redrawn && again('Crew list'),
    match?.sure ? h('p', null, sureSentence(match)) : unread(),
    detailRows([
      ['Role', valueWithOld(card.title, was?.role)],
      ['Phone', valueWithOld(card.phone, was?.phone)],
      ['Email', valueWithOld(card.email, was?.email)],
      ['Their work', valueWithOld(card.website, was?.link)],
      ['In the notes', notes.length > 0 && facts(...notes)],
    ]),
    match
      ? !match.sure && possibleMatch(match)
      : hint('It goes into your Crew list. A rate and your own notes can be added afterwards.'),
    newerNote(card),
    el,
  ]);
}

const fingerprint = ({ own, match }: ContactPlan): string =>
  JSON.stringify([own, match?.person.id, match?.sure]);

function choices(match: CrewMatch | undefined, add: (choice: MatchChoice) => unknown): FootButton[] {
  if (!match) return [['Add to my Crew', () => add('new'), 'primary']];
  if (match.sure) return [['Update the contact', () => add('update'), 'primary']];
  return [
    ['Add as a new person', () => add('new'), 'primary'],
    [h('span', { class: 'link-named' }, `Update ${nameOf(match)}`), () => add('update')],
  ];
}

const nameOf = ({ person }: CrewMatch): string => person.name || 'this person';

const sureSentence = (match: CrewMatch): string =>
  `${nameOf(match)} is on your Crew list already, ${match.card ? 'from this card' : 'with this name and email address'}. Adding the card${match.card ? ' again' : ''} updates the details below; the rate and notes you keep for them stay as they are.`;

function possibleMatch(match: CrewMatch): HTMLElement {
  const { name = '', role, phone, email } = match.person;
  const detail = MATCHED[match.by];
  return group(
    'Someone on your Crew list',
    `On your Crew list, with the same ${detail}`,
    row(personHead(name, role, phone, email)),
    rowNote(
      `Two people can share ${match.by === 'email' ? 'an' : 'a'} ${detail}. If this card is for someone else, add it as a new person. If it is ${nameOf(match)}, Update puts the card’s name and details on their record and keeps the rate and notes you have for them.`,
    ),
  );
}

function previewOwn(): void {
  const { close } = dialog('This is your own card', [
    h('p', null, 'This card was made from your own details, so there is nobody to add to your Crew list.'),
    sheetFoot(button('Close', () => close())),
  ]);
}
