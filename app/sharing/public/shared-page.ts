/** The script of `shared.html`, which shows a contact card or an equipment list. */
import { cardView } from './card-view';
import { listView } from './list-view';
import { openPage } from './page';
import { note } from './paper';

void openPage({
  kinds: ['contact', 'gear'],
  render(doc) {
    const view = doc.kind === 'contact' ? cardView(doc) : listView(doc);
    // Appending to the finished paper puts this notice last, whichever of the two views was built.
    if (doc.newer)
      view.paper.append(
        note('This link was made with a newer version of Zarn, so this page may not show everything in it.'),
      );
    return view;
  },
  // Only an empty link gets its sentence here; for the other codes the error brings its own.
  explain: ({ code, message }) => [
    'This link does not open',
    code === 'none'
      ? 'There is nothing in it: part of the link may be missing. Ask the person who sent it for a fresh one.'
      : message,
  ],
});
