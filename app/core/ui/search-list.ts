/** A page's own search box, and the list under it. */
import { h, type Child } from '../base/element';
import { selfDrawn } from './redraw';
import { searchBox } from './search-box';

interface SearchListOptions {
  /** "Search crew": what the box is called, and shows while it is empty unless there is more to say. */
  label: string;
  placeholder?: string;
  /** A list of up to so many records has no box. */
  above: number;
}

interface SearchList {
  /** Whether one of these texts, or several one after another, hold what is typed. */
  matches: (...texts: (string | null | undefined)[]) => boolean;
  /** Shows every record again. An open page has to be drawn again for it. */
  clear: () => void;
  /**
   * The box, and under it what it searches: only that is drawn again as the person types, so that the cursor stays in its
   * place and a word still being composed stays whole. `list` is handed the way to draw it again after a tap in it.
   */
  draw: (records: number, list: (redraw: () => void) => Child) => HTMLElement[];
}

/** What is typed stays in memory for as long as the app runs. */
export function searchList({ label, placeholder, above }: SearchListOptions): SearchList {
  let text = '';
  let box: HTMLInputElement | null = null;
  return {
    matches: (...texts) => texts.join(' ').toLowerCase().includes(text.trim().toLowerCase()),
    clear() {
      text = '';
      // In a box that has the focus, a redraw keeps what is typed.
      box?.blur();
    },
    draw(records, list) {
      // Without the box nothing could clear what was left in it.
      if (records <= above) text = '';
      let redraw = (): void => {};
      const results = selfDrawn(h('div', { class: 'view' }), draw => {
        redraw = draw;
        return list(draw);
      });
      if (records <= above) return [results];
      const search = (typed: string): void => {
        text = typed;
        redraw();
      };
      box = searchBox(label, search, { placeholder, value: text });
      return [box, results];
    },
  };
}
