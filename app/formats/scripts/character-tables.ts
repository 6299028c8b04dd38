/**
 * The URLs of the predefined CMaps for Chinese, Japanese and Korean. Many PDFs refer to one by name instead of
 * embedding it, and their text can't be extracted without it. Each CMap is fetched on demand.
 */
const addresses = import.meta.glob<string>('../../../node_modules/pdfjs-dist/cmaps/*.bcmap', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});

export async function characterTable(name: string): Promise<Uint8Array> {
  const address = addresses[`../../../node_modules/pdfjs-dist/cmaps/${name}`];
  if (!address) throw new Error(`No table of characters named ${name}`);
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${name}: ${answer.status}`);
  return new Uint8Array(await answer.arrayBuffer());
}
