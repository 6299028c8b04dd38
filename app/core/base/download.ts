import { h } from './element';

/** How long the object URL stays valid, in ms. The browser reads it some time after the click. */
const READ_BY = 60_000;

export function download(file: File): void {
  const href = URL.createObjectURL(file);
  h('a', { href, download: file.name }).click();
  setTimeout(() => URL.revokeObjectURL(href), READ_BY);
}
