/**
 * PDF's own tables of Chinese, Japanese and Korean characters. Many files name one instead of holding it, and have no
 * readable text without it. Each is fetched when a file names it.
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
