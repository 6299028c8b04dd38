/** Finds a line by a few of its words. */
import { h } from '../../core/base/element';
import { searchBox } from '../../core/ui/search-box';
import type { PrompterLine } from '../script-lines';

const FEWEST_LETTERS = 2;
const MOST_RESULTS = 20;
/** How many characters an excerpt shows before and after the words found. */
const BEFORE = 40;
const AFTER = 60;

/**
 * @param typed what was typed before the panel was rendered again
 * @param onType receives what is typed
 */
export function findLineControls(
  lines: PrompterLine[],
  goto: (line: string) => void,
  typed: string,
  onType: (typed: string) => void,
): HTMLElement[] {
  const results = h('div', { class: 'pr-found' });
  const show = (words: string): void => results.replaceChildren(...search(lines, words.trim(), goto));
  const box = searchBox(
    'Find a line: a few words from it',
    words => {
      onType(words);
      show(words);
    },
    { placeholder: 'A few words from the line', value: typed },
  );
  box.dataset.fk = 'find';
  show(typed);
  return [box, results];
}

function search(lines: PrompterLine[], words: string, goto: (line: string) => void): HTMLElement[] {
  if (words.length < FEWEST_LETTERS) return [];
  const pattern = wordPattern(words);
  const found: HTMLElement[] = [];
  for (const line of lines) {
    const match = line.role === 'cue' ? null : pattern.exec(line.text);
    if (match) found.push(result(line, match.index, match[0].length, goto));
    if (found.length === MOST_RESULTS) break;
  }
  return found.length ? found : [h('p', { class: 'muted' }, 'No line has those words.')];
}

/** Matches words in any case, with straight or typographic quotes. */
const wordPattern = (words: string): RegExp =>
  new RegExp(
    words
      .replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
      .replace(/['‘’]/g, "['‘’]")
      .replace(/["“”]/g, '["“”]'),
    'iu',
  );

function result(
  { id, text, speaker, role }: PrompterLine,
  at: number,
  length: number,
  goto: (line: string) => void,
): HTMLElement {
  const from = Math.max(0, at - BEFORE);
  const to = at + length + AFTER;
  return h(
    'button',
    {
      type: 'button',
      class: 'pr-line-button',
      dir: 'auto',
      'data-fk': `found:${id}`,
      onclick: () => goto(id),
    },
    speaker && role !== 'head' && [h('b', { dir: 'auto' }, speaker), ' '],
    from > 0 && '…',
    text.slice(from, at),
    h('mark', null, text.slice(at, at + length)),
    text.slice(at + length, to),
    to < text.length && '…',
  );
}
