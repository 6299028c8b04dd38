/** Detects the type of a script file and passes it to the matching reader. */
import { docxToLines } from './docx';
import { fdxToLines } from './fdx';
import { pdfToLines } from './pdf-text';
import { textToLines, type ScriptLine } from './script';
import { readTextFile } from './text-file';

export const SCRIPT_ACCEPT =
  '.docx,.pdf,.fdx,.fountain,.txt,.md,text/plain,application/pdf,application/vnd.openxmlformats-officedocument.wordprocessingml.document';

const REFUSALS = {
  tooBig: 'This file is too big to be a script',
  notText:
    'This is not a script that Zarn can read. Choose a Word (.docx), Final Draft, PDF or text file, or paste the text.',
};

type ScriptKind = 'docx' | 'pdf' | 'fdx' | 'text';

export function scriptKind({ name, type }: Pick<File, 'name' | 'type'>): ScriptKind {
  const ending = /\.\w+$/.exec(name.toLowerCase())?.[0];
  if (ending === '.fdx') return 'fdx';
  if (ending === '.docx' || type.includes('wordprocessingml')) return 'docx';
  return ending === '.pdf' || type === 'application/pdf' ? 'pdf' : 'text';
}

/** Matches more accents on one letter than any language has. Browsers hang when they render thousands of them. */
const PILED_ACCENTS = /\p{M}{50}/u;

/** Rejects with a message that can be shown to the user. */
export async function readScriptFile(file: File): Promise<ScriptLine[]> {
  const lines = await linesOf(file);
  if (lines.some(({ text }) => PILED_ACCENTS.test(text))) throw new Error(REFUSALS.notText);
  return lines;
}

async function linesOf(file: File): Promise<ScriptLine[]> {
  switch (scriptKind(file)) {
    case 'docx':
      return docxToLines(file);
    case 'pdf':
      return pdfToLines(file);
    case 'fdx':
      return fdxToLines(file);
    case 'text':
      return textToLines(await readTextFile(file, REFUSALS));
  }
}
