/** The script of `crew.html`, where cast and crew open a shoot. */
import { fmtShort } from '../../core/base/dates';
import { download } from '../../core/base/download';
import type { CrewDocument } from '../documents/crew';
import type { SharedError } from '../documents/errors';
import { calendarFile } from './calendar-file';
import { crewPaper } from './crew-paper';
import { actions, button, elsewhere, openPage, who, type PageView } from './page';

// Both callbacks are function declarations and therefore hoisted, so they can be passed before
// they are defined. The promise can be dropped because `openPage` turns a failed read or render
// into a redirect or the error card.
void openPage({ kinds: ['crew'], render, explain });

/**
 * The calendar file is made on the press, with the page's address at that moment. Without a
 * producer the bar shows no subtitle.
 */
function render(doc: CrewDocument): PageView {
  return {
    title: `${doc.title || 'Shoot'} — ${fmtShort(doc.date)}`,
    bar: [
      who(doc.title || 'Shoot info', doc.producer && `from ${doc.producer}`),
      actions(
        'Bookings',
        button('📆 Add to calendar', () => download(calendarFile(doc, location.href))),
        button('Print', () => print()),
      ),
      elsewhere('Bookings'),
    ],
    paper: crewPaper(doc),
  };
}

/**
 * The first string becomes the heading of the error card, and each further string a paragraph of
 * its own.
 */
function explain({ code, message }: SharedError): [string, ...string[]] {
  const heading = 'This link does not open shoot info';
  const advice = 'Ask the producer who sent it for a fresh link.';
  switch (code) {
    case 'none':
      return [heading, 'It has no shoot info in it: part of the link may be missing.', advice];
    case 'damaged':
      return [
        heading,
        'It is incomplete or damaged: part of it may have been cut off when it was copied.',
        advice,
      ];
    case 'old':
      // A fresh link would fail in this browser too.
      return [heading, message];
    default:
      return [heading, message, advice];
  }
}
