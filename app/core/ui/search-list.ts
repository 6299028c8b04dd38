/** A page's search input, with the list that it filters. */
import { h, type Child } from '../base/element';
import { selfDrawn } from './redraw';
import { searchBox } from './search-box';

interface SearchListOptions {
  /** The input's accessible name, such as "Search crew". It is also the default placeholder. */
  label: string;
  placeholder?: string;
  /** The input is shown only if there are more records than this. */
  above: number;
}

interface SearchList {
  /** Whether the texts, joined by spaces, contain the query. */
  matches: (...texts: (string | null | undefined)[]) => boolean;
  /** Clears the query. The caller must re-render an open page. */
  clear: () => void;
  /**
   * Renders the input and the results. Typing re-renders only the results, which keeps the caret and IME composition
   * intact. `list` receives a function that re-renders the results.
   */
  draw: (records: number, list: (redraw: () => void) => Child) => HTMLElement[];
}

/** The query is kept in memory until the app is closed. */
export function searchList({ label, placeholder, above }: SearchListOptions): SearchList {
  let text = '';
  let box: HTMLInputElement | null = null;
  return {
    matches: (...texts) => texts.join(' ').toLowerCase().includes(text.trim().toLowerCase()),
    clear() {
      text = '';
      // Blur the input, or the next re-render would restore its text.
      box?.blur();
    },
    draw(records, list) {
      // Without the input, the user couldn't clear an old query.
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
