/**
 * Styles for every document that leaves the app: printouts, saved web pages and the public invoice page. The rules are
 * emitted under a prefix, so that they don't affect the page around the document. This module must not import the store.
 */

const SECTION_HEADING =
  'margin:0 0 4px;color:#6b655c;font-size:11px;font-weight:600;letter-spacing:.06em;text-transform:uppercase';

/** The first rule has no selector: it styles the prefix's own element. Selectors are split at every comma. */
const RULES: [selectors: string, declarations: string][] = [
  [
    '',
    'margin:0;background:#fff;color:#1d1a16;font:13px/1.45 system-ui,-apple-system,"Segoe UI",Roboto,sans-serif',
  ],
  [
    '.cs-doc',
    'box-sizing:border-box;max-width:760px;margin:0 auto;padding:24px min(24px,4vw);overflow-wrap:break-word',
  ],
  ['.cs-doc p', 'margin:0'],
  [
    '.cs-head',
    'display:flex;justify-content:space-between;align-items:flex-start;gap:16px;padding-bottom:8px;border-bottom:2px solid #1d1a16',
  ],
  // A long word in the name breaks, so that the dates beside it stay on a phone's screen.
  ['.cs-head>:first-child', 'min-width:0'],
  ['.cs-brand', 'font-size:15px;font-weight:700'],
  ['.cs-kicker', 'color:#6b655c;font-size:11px;font-weight:400;letter-spacing:.14em'],
  ['.cs-when', 'flex:none;max-width:55%;font-size:12px;text-align:right'],
  ['.cs-when b', 'display:block;font-size:14px;text-wrap:balance'],
  ['.cs-doc h2', 'margin:14px 0 0;font-size:22px;font-weight:700;line-height:1.25'],
  ['.cs-sub', 'color:#6b655c;text-wrap:balance'],
  [
    '.cs-times',
    'display:grid;grid-template-columns:repeat(auto-fit,minmax(110px,1fr));gap:8px;margin-top:12px',
  ],
  ['.cs-time', 'padding:6px 10px;border:1px solid #cfc9bf;border-radius:6px'],
  [
    '.cs-time span',
    'display:block;color:#6b655c;font-size:10px;letter-spacing:.06em;text-transform:uppercase',
  ],
  ['.cs-time b', 'font-size:18px'],
  ['.cs-sec', 'margin:16px 0 0;break-inside:avoid'],
  // A long section may break across printed pages, between its tables or inside a table of 15 rows or more. Keeping it
  // whole would leave the previous page half empty.
  ['.cs-sec:has(table~table),.cs-sec:has(tr:nth-child(15))', 'break-inside:auto'],
  ['.cs-sec table:not(:has(tr:nth-child(15)))', 'break-inside:avoid'],
  ['.cs-sec h4', `${SECTION_HEADING};padding-bottom:3px;border-bottom:1px solid #cfc9bf;break-after:avoid`],
  [
    '.cs-kv',
    'display:grid;grid-template-columns:140px minmax(0,1fr);gap:8px;padding:2px 0;break-inside:avoid',
  ],
  ['.cs-kv>span', 'color:#6b655c'],
  ['.cs-kv b', 'font-weight:600'],
  ['.cs-doc a', 'color:#1a4e8a;overflow-wrap:anywhere'],
  ['table', 'width:100%;border-collapse:collapse'],
  [
    'th,td',
    'padding:4px 6px;border-bottom:1px solid #e2ddd4;font-size:12.5px;text-align:left;vertical-align:top',
  ],
  ['th', 'color:#6b655c;font-size:10px;font-weight:600;letter-spacing:.06em;text-transform:uppercase'],
  ['table+.cs-kv', 'margin-top:6px'],
  ['tr', 'break-inside:avoid'],
  ['td.free', 'overflow-wrap:anywhere'],
  ['.fact', 'display:inline-block;max-width:100%;vertical-align:top'],
  ['.fact-dot', 'white-space:nowrap'],
  // Fixed widths keep the columns of one day's table in line with the next day's.
  ['.cs-schedule th:first-child', 'width:72px'],
  // An address that wraps is hard to copy from paper.
  ['.cs-crew th:nth-child(4)', 'width:20%'],
  ['.cs-crew th:nth-child(5)', 'width:30%'],
  ['.cs-scenes th', 'width:11%'],
  ['.cs-scenes th:nth-child(3)', 'width:45%'],
  ['.cs-schedule td,.cs-scenes td:nth-child(3),.cs-contacts td', 'overflow-wrap:anywhere'],
  // On a phone the sender and client blocks stack, so that an e-mail address doesn't wrap.
  [
    '.money-parties',
    'display:grid;grid-template-columns:repeat(auto-fit,minmax(220px,1fr));gap:16px;margin-top:16px',
  ],
  ['.money-parties h4', SECTION_HEADING],
  ['.money-doc>table', 'margin-top:12px'],
  // A long description would otherwise squeeze the other columns until "half day" wraps.
  ['.money-doc th.free', 'width:50%'],
  ['.money-totals', 'max-width:320px;margin:8px 0 0 auto;padding:0 6px;break-inside:avoid'],
  [
    '.money-totals .cs-kv',
    'grid-template-columns:minmax(0,1fr) minmax(104px,auto);align-items:baseline;text-align:right',
  ],
  ['.money-totals .total b', 'font-size:15px;font-weight:700'],
  ['th.num,td.num', 'text-align:right;white-space:nowrap'],
  ['.cs-doc .cs-day', 'margin-top:10px;font-weight:700;break-after:avoid'],
  ['.cs-doc .cs-pre', 'margin:6px 0;white-space:pre-wrap;orphans:5;widows:5'],
  ['.cs-end', 'break-inside:avoid'],
  ['.cs-end:has(tr:nth-child(15)),.cs-end:has(.long),.cs-sec:has(.long)', 'break-inside:auto'],
  // The end of a document takes the block above it to the next sheet, or four rows of a long table, so that the sheet
  // isn't nearly empty. Chromium can't do this for a table that began two sheets earlier: it would leave the footer alone.
  ['.cs-doc>:not(:has(tr:nth-child(30)))+.cs-end', 'break-before:avoid'],
  ['tbody tr:nth-last-child(-n+3)', 'break-before:avoid'],
  [
    '.cs-foot',
    'break-before:avoid;margin-top:24px;padding-top:6px;border-top:1px solid #cfc9bf;color:#6b655c;font-size:11px',
  ],
  ['.cs-doc .cs-check', 'margin-top:4px'],
  ['.sb-doc table', 'table-layout:fixed;overflow-wrap:anywhere'],
  // A strip's colour carries meaning, and browsers drop backgrounds in print unless told not to.
  ['.sb-row td', 'vertical-align:top;print-color-adjust:exact;-webkit-print-color-adjust:exact'],
  ['.sb-int-day td', 'background:#fbfaf6'],
  ['.sb-ext-day td', 'background:#f6dc5c'],
  ['.sb-int-night td', 'background:#35609f;color:#fff'],
  ['.sb-ext-night td', 'background:#226b43;color:#fff'],
  ['.sb-banner td', 'background:#6b5640;color:#fff;font-weight:700;text-align:center'],
  ['.pay-buttons', 'display:flex;flex-wrap:wrap;gap:8px;margin:8px 0'],
  [
    '.pay-btn',
    'padding:12px 16px;border:1.5px solid #1a4e8a;border-radius:8px;color:#1a4e8a;font-size:13px;font-weight:700;text-decoration:none',
  ],
  ['.pay-qr', 'display:flex;align-items:center;gap:12px;margin:8px 0;break-inside:avoid'],
  [
    '.pay-qr svg',
    'display:block;width:112px;max-width:none;height:112px;box-sizing:content-box;padding:8px;border:1px solid #e2ddd4;background:#fff',
  ],
  ['.cs-doc .pay-ref', 'margin-top:8px;color:#6b655c;font-size:12px'],
  [
    '.cs-doc .paid-stamp',
    'display:inline-block;margin:8px 0;padding:6px 14px;border:2px solid #2a8a4a;border-radius:6px;color:#2a8a4a;font-weight:700;letter-spacing:.08em;text-transform:uppercase',
  ],
];

/** The rules as CSS. The prefix is written directly before each selector, so ".paper " needs its trailing space. */
export const docCss = (prefix = ''): string =>
  RULES.map(([selectors, declarations]) => {
    const under = selectors
      ? selectors.split(',').map(selector => prefix + selector)
      : [prefix.trim() || 'body'];
    return `${under.join()}{${declarations}}`;
  }).join('\n');

/** Print rules for a page that shows one document. Paper can't be tapped, so each Pay button prints its address. */
export const docPrintCss = `@page{margin:14mm}
@media print{
.cs-doc{padding:0!important}
.cs-doc .cs-foot{margin-top:12px!important}
.cs-doc .on-screen,.pay-btn small{display:none!important}
.cs-doc a{color:inherit!important;text-decoration:none!important}
.pay-btn{flex:100%;padding:3px 10px!important}
.pay-btn::after{content:" " attr(href);font-size:11px;font-weight:400;overflow-wrap:anywhere}
}`;
