/**
 * The look of everything the app puts on paper: one list of rules for the classes that its documents are made of. They
 * stand under a prefix, so that they leave the page around a document alone.
 */

/** The first has no selector: it dresses the paper itself. */
const RULES: [selectors: string, declarations: string][] = [
  [
    '',
    'margin:0;background:#fff;color:#1d1a16;font:13px/1.45 system-ui,-apple-system,"Segoe UI",Roboto,sans-serif',
  ],
  ['.cs-doc', 'max-width:760px;margin:0 auto'],
  [
    '.cs-head',
    'display:flex;justify-content:space-between;align-items:flex-start;gap:16px;padding-bottom:8px;border-bottom:2px solid #1d1a16',
  ],
  ['.cs-brand', 'font-size:15px;font-weight:700'],
  ['.cs-kicker', 'color:#6b655c;font-size:11px;font-weight:400;letter-spacing:.14em'],
  ['.cs-when', 'flex:none;font-size:12px;text-align:right'],
  ['.cs-when b', 'display:block;font-size:14px'],
  ['.cs-sec', 'margin:16px 0 0;break-inside:avoid'],
  [
    '.cs-sec h4',
    'margin:0 0 4px;padding-bottom:3px;border-bottom:1px solid #cfc9bf;color:#6b655c;font-size:11px;font-weight:600;letter-spacing:.06em;text-transform:uppercase;break-after:avoid',
  ],
  ['table', 'width:100%;border-collapse:collapse'],
  [
    'th,td',
    'padding:4px 6px;border-bottom:1px solid #e2ddd4;font-size:12.5px;text-align:left;vertical-align:top',
  ],
  ['th', 'color:#6b655c;font-size:10px;font-weight:600;letter-spacing:.06em;text-transform:uppercase'],
  ['.cs-foot', 'margin-top:24px;padding-top:6px;border-top:1px solid #cfc9bf;color:#6b655c;font-size:11px'],
  ['.sb-doc table', 'table-layout:fixed;overflow-wrap:anywhere'],
  // A cast number stays with its name.
  ['.sb-doc p span', 'display:inline-block'],
  // A long shooting day may go on over the page.
  ['.sb-doc .cs-sec:has(tr:nth-child(15))', 'break-inside:auto'],
  // A strip is one piece, and its colour says what it is: printers leave backgrounds out unless told not to.
  ['.sb-row', 'break-inside:avoid'],
  ['.sb-row td', 'vertical-align:top;print-color-adjust:exact;-webkit-print-color-adjust:exact'],
  ['.sb-int-day td', 'background:#fbfaf6'],
  ['.sb-ext-day td', 'background:#f6dc5c'],
  ['.sb-int-night td', 'background:#35609f;color:#fff'],
  ['.sb-ext-night td', 'background:#226b43;color:#fff'],
  ['.sb-banner td', 'background:#6b5640;color:#fff;font-weight:700;text-align:center'],
];

/**
 * @param prefix stands right before every selector, so "#paper " needs its space; without one, the first rule is the
 * page's own
 */
export const docCss = (prefix = ''): string =>
  RULES.map(([selectors, declarations]) => {
    const under = selectors
      ? selectors.split(',').map(selector => prefix + selector)
      : [prefix.trim() || 'body'];
    return `${under.join()}{${declarations}}`;
  }).join('\n');
