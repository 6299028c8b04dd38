/** Text made safe for a file name. `fallback` replaces empty text only: text without Latin letters or digits gives "". */
export const slug = (text: string | undefined, fallback: string): string =>
  (text || fallback)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40);
