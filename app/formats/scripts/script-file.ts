/** A script in whatever kind of file a person has it. */
import { decode, isBinary } from '../decode';
import { docxToLines } from './docx';
import { fdxToLines } from './fdx';
import { pdfToLines } from './pdf-text';
import { textToLines, type ScriptLine } from './script';

export const SCRIPT_ACCEPT =
  '.docx,.pdf,.fdx,.fountain,.txt,.md,text/plain,application/pdf,application/vnd.openxmlformats-officedocument.wordprocessingml.document';

const MAX_TEXT = 20_000_000;

type ScriptKind = 'docx' | 'pdf' | 'fdx' | 'text';

export function scriptKind({ name, type }: Pick<File, 'name' | 'type'>): ScriptKind {
  const ending = /\.\w+$/.exec(name.toLowerCase())?.[0];
  if (ending === '.fdx') return 'fdx';
  if (ending === '.docx' || type.includes('wordprocessingml')) return 'docx';
  return ending === '.pdf' || type === 'application/pdf' ? 'pdf' : 'text';
}

/** Fails with the sentence to show. */
export async function readScriptFile(file: File): Promise<ScriptLine[]> {
  switch (scriptKind(file)) {
    case 'docx':
      return docxToLines(file);
    case 'pdf':
      return pdfToLines(file);
    case 'fdx':
      return fdxToLines(file);
    case 'text':
      return textToLines(await textOf(file));
  }
}

async function textOf(file: File): Promise<string> {
  if (file.size > MAX_TEXT) throw new Error('This file is too big to be a script');
  const bytes = new Uint8Array(await file.arrayBuffer());
  const text = decode(bytes);
  // Old Word files and pictures are no text. Rich text is, but full of commands.
  if (isBinary(bytes) || text.startsWith('{\\rtf'))
    throw new Error(
      'This is not a script that Zarn can read. Choose a Word (.docx), Final Draft, PDF or text file, or paste the text.',
    );
  return text;
}
