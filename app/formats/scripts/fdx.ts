/** Reads Final Draft (.fdx) files, in which each paragraph has a type and each text run has a style. */
import type { LineKind, TextMark } from '../../core/store/model';
import { decode } from '../decode';
import { trimmed } from './marks';
import type { ScriptLine } from './script';
import { readXml, XmlError, type XmlHandler, type XmlTag } from '../xml';

const MAX_BYTES = 30_000_000;

/** Maps paragraph types to line kinds. Any other type is a plain paragraph. */
const FDX = new Map<string, LineKind>([
  ['scene heading', 'heading'],
  ['character', 'character'],
  ['dialogue', 'dialogue'],
  ['parenthetical', 'paren'],
  ['transition', 'transition'],
  ['new act', 'heading'],
  ['end of act', 'heading'],
]);

const NOT_FINAL_DRAFT = 'This is not a Final Draft (.fdx) file';
const TOO_BIG = 'This Final Draft file is too big to open';

export async function fdxToLines(file: Blob): Promise<ScriptLine[]> {
  if (file.size > MAX_BYTES) throw new Error(TOO_BIG);
  const draft = new Draft();
  try {
    await readXml(decode(new Uint8Array(await file.arrayBuffer())), draft);
  } catch (failure) {
    if (!(failure instanceof XmlError)) throw failure;
    throw new Error(failure.code === 'big' ? TOO_BIG : NOT_FINAL_DRAFT);
  }
  const lines = draft.paragraphs.flatMap(paraOf);
  if (!lines.length) throw new Error('No script found in this Final Draft file');
  return lines;
}

interface Paragraph {
  type: string;
  text: string;
  marks: TextMark[];
  /** True for the wrapper of a dual dialogue. It has no text of its own: the two speeches are nested paragraphs. */
  container?: boolean;
}

class Draft implements XmlHandler {
  readonly paragraphs: Paragraph[] = [];
  /** The stack of open paragraphs, innermost last. */
  private readonly nested: Paragraph[] = [];
  private script?: XmlTag;
  /** The open `<Text>` run: its offset in the paragraph and its emphasis letters. */
  private stretch?: { start: number; letters: string };

  open(tag: XmlTag): boolean | void {
    const { name, parent, attributes } = tag;
    if (!parent) {
      if (name !== 'FinalDraft') throw new XmlError(NOT_FINAL_DRAFT);
      return;
    }
    if (!parent.parent) {
      // Read only the first `<Content>`. Its siblings are the title page, notes and program settings.
      if (name !== 'Content' || this.script) return false;
      this.script = tag;
    }
    // Private notes and scene properties (index cards, character arcs) are not part of the script's text.
    if (name === 'ScriptNote' || name === 'SceneProperties') return false;
    if (name === 'Paragraph') {
      const type = (attributes.get('Type') ?? 'general').toLowerCase();
      const paragraph = { type, text: '', marks: [] };
      this.paragraphs.push(paragraph);
      this.nested.push(paragraph);
    }
    if (parent.name !== 'Paragraph') return;
    const paragraph = this.nested.at(-1);
    if (!paragraph) return;
    if (name === 'DualDialogue') paragraph.container = true;
    if (name === 'Text')
      this.stretch = { start: paragraph.text.length, letters: lettersOf(attributes.get('Style')) };
  }

  text(text: string): void {
    const paragraph = this.nested.at(-1);
    if (this.stretch && paragraph) paragraph.text += text;
  }

  close({ name, parent }: XmlTag): void {
    if (name === 'Paragraph') this.nested.pop();
    if (name !== 'Text' || parent?.name !== 'Paragraph' || !this.stretch) return;
    const paragraph = this.nested.at(-1);
    const { start, letters } = this.stretch;
    this.stretch = undefined;
    if (paragraph && letters && paragraph.text.length > start)
      paragraph.marks.push([start, paragraph.text.length, letters]);
  }
}

/** Converts a style attribute to emphasis letters: "Bold+Underline" becomes "bu". */
function lettersOf(style = ''): string {
  const set = style.toLowerCase();
  return ['bold', 'italic', 'underline'].map(word => (set.includes(word) ? word.charAt(0) : '')).join('');
}

function paraOf({ type, text, marks, container }: Paragraph): ScriptLine[] {
  const kept = trimmed(text, marks);
  if (container || type === 'cast list' || !kept.text) return [];
  const line: ScriptLine = { text: kept.text, kind: FDX.get(type) ?? 'para' };
  if (type === 'shot') line.dir = true;
  if (kept.marks) line.marks = kept.marks;
  return [line];
}
