/** What a file that another app handed over can become, judged by its name and its media type. */

type Named = Pick<File, 'name' | 'type'>;

const TABLE_TYPE =
  /^(text\/csv|text\/comma-separated-values|application\/csv|text\/tab-separated-values|application\/vnd\.openxmlformats-officedocument\.spreadsheetml\.sheet)/i;

export const looksLikeBackup = ({ name }: Named): boolean => /\.json$/i.test(name);

export const isWorkbook = ({ name, type }: Named): boolean =>
  /\.xlsx$/i.test(name) || /spreadsheetml\.sheet/i.test(type);

export const isTable = ({ name, type }: Named): boolean =>
  /\.(csv|tsv|xlsx)$/i.test(name) || TABLE_TYPE.test(type);

/** These formats are read only as scripts. */
export const isScriptOnly = ({ name, type }: Named): boolean =>
  /\.(pdf|fdx)$/i.test(name) || /^application\/pdf/i.test(type);

export const isDocx = ({ name, type }: Named): boolean =>
  /\.docx$/i.test(name) || /wordprocessingml/i.test(type);

const ZIP = [0x50, 0x4b, 0x03, 0x04];

export async function isZip(file: Blob): Promise<boolean> {
  try {
    const start = new Uint8Array(await file.slice(0, ZIP.length).arrayBuffer());
    return ZIP.every((byte, place) => start[place] === byte);
  } catch {
    return false;
  }
}
