import { docCss, docPrintCss } from '../core/base/document-styles';
import phoneCss from './saved-page.css?inline';

/** A standalone web page that holds one document. It has no script and fetches nothing, so it opens on any phone. */
export function htmlDocument(title: string, element: HTMLElement): string {
  const escaped = title.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
  return `<!doctype html>
<html lang="en"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escaped}</title>
<style>${docCss()}
${docPrintCss}
${phoneCss}</style></head>
<body>${element.outerHTML}</body></html>`;
}
