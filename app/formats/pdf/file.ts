/*
 * Builds the whole PDF as one string in which each character stands for one byte, and converts it
 * at the end. String lengths therefore serve as stream lengths and file offsets, which holds only
 * while the page contents stay below character 256. An object's number is its position in the
 * list, so the order of the list and the written references depend on each other.
 */
import { encTitle, escaped } from './characters';
import { PAGE, type LinkArea } from './paper';

/** Serialises a PDF 1.4 file. Each of `pages` is the content stream of one page. */
export function pdfFile(pages: string[], title: string, links: LinkArea[]): Uint8Array<ArrayBuffer> {
  // Objects 1 to 4 are the catalog, the page tree and the two fonts. Page 0 is then object 5 with
  // its content in 6, and page 1 is 7 with 8.
  const pageAt = (i: number) => 5 + 2 * i;
  const font = (name: string) =>
    `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`;
  // The first 14 digits of the ISO time run from the year to the seconds, in UTC, hence the "Z"
  // below.
  const now = new Date().toISOString().replace(/\D/g, '').slice(0, 14);
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${pages.map((_, i) => `${pageAt(i)} 0 R`).join(' ')}] /Count ${pages.length} >>`,
    font('Helvetica'),
    font('Helvetica-Bold'),
    ...pages.flatMap((content, i) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${PAGE.width} ${PAGE.height}] ` +
        annotations(links.filter(({ page }) => page === i)) +
        `/Resources << /Font << /F1 3 0 R /F2 4 0 R >> >> /Contents ${pageAt(i) + 1} 0 R >>`,
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]),
    `<< /Title (${escaped(encTitle(title))}) /Producer (Zarn) /CreationDate (D:${now}Z) >>`,
  ];

  // The bytes above 127 in the second line mark the file as binary for programs that transfer it.
  let file = '%PDF-1.4\n%\xe2\xe3\xcf\xd3\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  for (const [i, object] of objects.entries()) {
    // The offset must be taken before the object is appended. Each entry has to be exactly 20
    // bytes long, including the space before the line break.
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${i + 1} 0 obj\n${object}\nendobj\n`;
  }
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R /Info ${objects.length} 0 R >>\n`;
  // The table directly follows the objects, so the length of `file` is also the table's offset.
  return bytes(`${file}${table}${trailer}startxref\n${file.length}\n%%EOF\n`);
}

function annotations(links: LinkArea[]): string {
  const entries = links.map(
    ({ rect, href }) =>
      `<< /Type /Annot /Subtype /Link /Rect [${rect}] /Border [0 0 0] /A << /S /URI /URI (${escaped(asAscii(href))}) >> >>`,
  );
  return entries.length ? `/Annots [${entries.join(' ')}] ` : '';
}

/** PDF allows only ASCII in a URL. Unlike `encodeURI`, this leaves existing percent escapes alone. */
const asAscii = (href: string): string =>
  href.replace(/[^!-~]+/g, run =>
    Array.from(new TextEncoder().encode(run), byte => `%${byte.toString(16).padStart(2, '0')}`).join(''),
  );

function bytes(text: string): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) all[i] = text.charCodeAt(i);
  return all;
}
