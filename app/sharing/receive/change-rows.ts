/** Renders what an update would change: each new value with the one that it replaces. */
import { h, type Child } from '../../core/base/element';
import { count, groupBy } from '../../core/base/text';
import { shortenedText } from '../../resources/gear/import/wording';
import type { Change } from './booking-changes';
import { detailList, group, type DetailRow } from './pieces';

/** The most characters shown of one value. */
const EXCERPT = 160;
/** Above this many changes to one list, the rest are only counted. */
const MOST_CHANGES = 8;

/** Returns null if nothing changes. */
export function changeRows(changes: Change[]): Child {
  const rows = [...groupBy(changes, ({ label }) => label)].map(([label, all]): DetailRow => [
    label,
    [
      all.slice(0, MOST_CHANGES).map(changeLine),
      all.length > MOST_CHANGES && h('p', null, `and ${count(all.length - MOST_CHANGES, 'more change')}`),
    ],
  ]);
  return rows.length ? group('What changes', 'What changes', detailList(rows)) : null;
}

function changeLine({ line, was, now }: Change): HTMLElement {
  const [before, after] = excerpts(was, now);
  return h(
    'p',
    null,
    line && `${line}: `,
    !was && 'new: ',
    now ? [h('b', null, after), replaced(before)] : ['removed: ', h('del', null, before)],
  );
}

const replaced = (was: string | undefined): Child => was && h('span', { class: 'muted' }, ` (was ${was})`);

/** Returns a value, with the one that it replaces if they differ. */
export const valueWithOld = (now: string, was?: string): Child =>
  now && was && now !== was ? [now, replaced(was)] : now;

/** Cuts two long texts down to the part where they differ. */
function excerpts(...texts: [was: string, now: string]): string[] {
  const [was, now] = texts;
  let at = 0;
  while (at < was.length && was[at] === now[at]) at++;
  const start = at > EXCERPT / 2 ? at - EXCERPT / 4 : 0;
  return texts.map(text => (start ? '…' : '') + shortenedText(text.slice(start), EXCERPT));
}
