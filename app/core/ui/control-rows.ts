/** Rows of buttons: a row that scrolls sideways, and a row of equal widths. */
import { h, type Child } from '../base/element';

/** Space left after a control that was scrolled into view, in px. */
const EDGE = 16;
/** Scroll positions by page and row, so that a re-render doesn't move a row. */
const scrolled = new Map<string, number>();

/** Identifies a row that is in the document. The page's heading tells one record's row from another's. */
const keyOf = (row: HTMLElement, label: string): string =>
  `${row.closest('.sheet, .page-card')?.querySelector('h1, h2')?.textContent ?? ''}\n${label}`;

/** A labelled group that scrolls sideways on a phone and wraps on a desk. */
export function sidewaysRow(className: string, label: string, controls: Child): HTMLElement {
  const row: HTMLElement = h(
    'div',
    {
      class: `${className} sideways`,
      role: 'group',
      'aria-label': label,
      onscroll: () => {
        scrolled.set(keyOf(row, label), row.scrollLeft);
        markOverflow(row);
      },
      // Browsers don't scroll to a focused control that is already partly visible.
      onfocusin: ({ target }) => {
        const control = target as HTMLElement;
        if (control.matches(':focus-visible'))
          control.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      },
    },
    controls,
  );
  new ResizeObserver(() => markOverflow(row)).observe(row);
  // The row can only scroll once it is in the document. The first time, reveal the chosen control.
  queueMicrotask(() => {
    const chosen = row.querySelector<HTMLElement>('[aria-pressed="true"]:not(:first-child)');
    const left =
      scrolled.get(keyOf(row, label)) ??
      (chosen ? chosen.offsetLeft + chosen.offsetWidth - row.clientWidth + EDGE : 0);
    // Setting scrollLeft forces a layout, even to 0.
    if (left > 0) row.scrollLeft = left;
  });
  return row;
}

/** Fades the row's end while more controls follow. Phones show no scrollbar, and a button can end right at the edge. */
function markOverflow(row: HTMLElement): void {
  row.classList.toggle('has-more', row.scrollWidth - row.clientWidth - row.scrollLeft > EDGE);
}

/**
 * A page's secondary tools, as one row of low buttons.
 * @param label names the group for screen readers
 */
export const toolsRow = (label: string, ...tools: Child[]): HTMLElement =>
  sidewaysRow('tools-row', label, tools);

const shown = (row: HTMLElement): Element[] => [...row.querySelectorAll(':scope > :not([hidden])')];

/**
 * Tells the stylesheet how much room equal columns need. With less, they all stack (see `.equal` in controls.css).
 * @param longest the number of characters that each column must fit on one line
 */
function equalColumns(row: HTMLElement, longest: number): HTMLElement {
  row.classList.add('equal');
  row.style.setProperty('--needs', `${shown(row).length * (longest * 0.5 + 1.75)}em`);
  return row;
}

/** Makes a segmented control fill its row, and stack as a whole before a word would break. */
export function equalSegments(control: HTMLElement): HTMLElement {
  // A label may wrap, so only its longest word has to fit. Allow one extra character for words with wide letters.
  const words = shown(control).flatMap(segment => segment.textContent.split(' '));
  return equalColumns(control, Math.max(0, ...words.map(word => word.length)) + 1);
}

/** Buttons that share one width, side by side or all stacked. */
export function buttonRow(...buttons: Child[]): HTMLElement {
  const row = h('div', { class: 'actions' }, buttons);
  return equalColumns(row, Math.max(0, ...shown(row).map(child => child.textContent.length)));
}
