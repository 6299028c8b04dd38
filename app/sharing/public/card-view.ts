/*
 * Builds the window title, top bar and paper for one shared contact card. A single display name is
 * worked out first and reused for the title, the heading, the avatar's initials and the saved
 * contact file, so that they agree. Nothing is attached to the page here: the caller gets the
 * finished pieces, and the contact file is made only when its button is pressed.
 */
import { download } from '../../core/base/download';
import { h } from '../../core/base/element';
import { initials } from '../../core/base/initials';
import { OUTSIDE_LINK } from '../../core/base/links';
import { vcardFile, type ContactDocument } from '../documents/contact';
import { actions, button, elsewhere, who, type PageView } from './page';
import { details, factsLine, mailLink, note, phoneLink } from './paper';

export function cardView(card: ContactDocument): PageView {
  const { title, business, website } = card;
  // Without a personal name the business becomes the heading, and the line below then leaves the
  // business out, so that it isn't printed twice.
  const name = card.name || business || 'Contact';
  return {
    title: `${name} — contact card`,
    bar: [
      who('Contact card', 'shared with Zarn'),
      actions(
        'Crew list',
        button('Save to my contacts (.vcf)', () => download(vcardFile(card, name))),
      ),
      elsewhere('Crew'),
    ],
    paper: h(
      'article',
      { class: 'paper card' },
      h(
        'div',
        { class: 'top' },
        h('span', { class: 'avatar', 'aria-hidden': true }, initials(name)),
        h('div', null, h('h1', null, name), factsLine('sub', title, card.name && business)),
      ),
      details(
        ['Phone', phoneLink(card.phone)],
        ['Email', mailLink(card.email)],
        [
          'Website',
          website && h('a', { href: website, ...OUTSIDE_LINK }, website.replace(/^https?:\/\/|\/$/g, '')),
        ],
        ['Based in', card.location],
      ),
      note(
        'Add to my Zarn puts this card in your Crew list, after showing you what it holds. Save to my contacts downloads it as a contact file (.vcf), which a phone or a computer opens in its own contacts.',
        'note buttons',
      ),
    ),
  };
}
