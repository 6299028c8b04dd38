/** Prints one element alone, from the page as it runs: no window opens, so it works the same in a tab and in a shell. */
import { docCss } from '../base/document-styles';
import { h } from '../base/element';
import { files, isApp } from '../native';
import { toast } from './messages';

const STYLES = 'cs-print-css';
const HOLDER = 'print-root';
const PRINTING = 'print-cs';
/** Some browsers never tell that printing ended. */
const OVER_BY = 90_000;
/** The page is laid out with the element in it first. */
const LAID_OUT = 60;

function ensurePrintCss(): void {
  if (document.getElementById(STYLES)) return;
  const css = `#${HOLDER}{display:none}
@media print{
@page{margin:14mm}
:root:has(>.${PRINTING}){color-scheme:light}
body.${PRINTING}{background:#fff!important}
body.${PRINTING}>:not(#${HOLDER}){display:none!important}
body.${PRINTING}>#${HOLDER}{display:block}
${docCss(`#${HOLDER} `)}
#${HOLDER} .cs-doc{padding:0}
#${HOLDER} :is(.cs-doc,p){max-width:none}
#${HOLDER} .pay-btn::after{content:" " attr(href);font-size:11px;font-weight:400;overflow-wrap:anywhere}
}`;
  document.head.append(h('style', { id: STYLES }, css));
}

let finishLast = (): void => {};

export function printElement(element: HTMLElement): void {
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
  const failed = (): void => {
    finish();
    toast('Printing is not available here; use Save PDF');
  };
  addEventListener('afterprint', finish, { signal: over.signal });
  const late = setTimeout(finish, OVER_BY);
  finishLast = finish;

  setTimeout(() => {
    if (over.signal.aborted) return;
    if (isApp) void files.print().then(finish, failed);
    else
      try {
        window.print();
      } catch {
        failed();
      }
  }, LAID_OUT);
}
