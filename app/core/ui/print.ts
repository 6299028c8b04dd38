/** Prints one element from the running page. It opens no window, so it also works in the shells. */
import { docCss, docPrintCss } from '../base/document-styles';
import { h } from '../base/element';
import { files, has, isApp } from '../native';
import { wasErased } from '../store/database';
import { whileBlocked } from '../store/windows';
import { toast } from './messages';

const STYLES = 'cs-print-css';
const HOLDER = 'print-root';
const PRINTING = 'print-cs';
/** Some browsers never fire `afterprint`, so clean up after this many ms. */
const OVER_BY = 90_000;
/** The delay in ms that lets the browser lay out the element before printing. */
const LAID_OUT = 60;

function ensurePrintCss(): void {
  if (document.getElementById(STYLES)) return;
  const css = `#${HOLDER}{display:none}
${docPrintCss}
@media print{
:root:has(>.${PRINTING}){color-scheme:light}
body.${PRINTING}{background:#fff!important}
body.${PRINTING}>:not(#${HOLDER}){display:none!important}
body.${PRINTING}>#${HOLDER}{display:block}
${docCss(`#${HOLDER} `)}
#${HOLDER} :is(.cs-doc,p){max-width:none}
}`;
  document.head.append(h('style', { id: STYLES }, css));
}

let finishLast = (): void => {};

/**
 * Resolves to true if the print dialog opened, whatever the user then did in it. A failure shows a toast. It resolves to
 * false if the device was erased meanwhile.
 */
export async function printElement(element: HTMLElement): Promise<boolean> {
  finishLast();
  ensurePrintCss();
  const holder = h('div', { id: HOLDER }, element);
  document.body.append(holder);
  document.body.classList.add(PRINTING);

  const over = new AbortController();
  const finish = (): void => {
    if (over.signal.aborted) return;
    over.abort();
    clearTimeout(late);
    holder.remove();
    document.body.classList.remove(PRINTING);
  };
  addEventListener('afterprint', finish, { signal: over.signal });
  const late = setTimeout(finish, OVER_BY);
  finishLast = finish;

  await new Promise(resolve => setTimeout(resolve, LAID_OUT));
  // A newer print has replaced this one.
  if (over.signal.aborted) return false;
  try {
    if (isApp) {
      if (!has('DocumentPicker')) throw new Error('The phone shell has no print service');
      await files.print();
      finish();
    } else await whileBlocked(() => window.print());
    return !wasErased();
  } catch {
    finish();
    toast('Printing is not available here; use Save PDF');
    return false;
  }
}
