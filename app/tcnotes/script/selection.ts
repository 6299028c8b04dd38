/** Finds the words that the user selected in a script. */
import { scriptLineIdOf } from './lines';

export interface SelectedWords {
  readonly lineId: string;
  readonly start: number;
  readonly end: number;
}

/**
 * Returns the selected characters of the line in which the selection begins, or null if that is none of the script's.
 * The badges inside a line don't count as its text.
 */
export function selectedWords(script: HTMLElement): SelectedWords | null {
  const selection = getSelection();
  if (!selection?.rangeCount || selection.isCollapsed) return null;
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  const line = (
    startContainer instanceof Element ? startContainer : startContainer.parentElement
  )?.closest<HTMLElement>('.sc-text');
  if (!line || !script.contains(line)) return null;
  const lineId = scriptLineIdOf(line);
  const start = charactersBefore(line, startContainer, startOffset);
  const end = line.contains(endContainer)
    ? charactersBefore(line, endContainer, endOffset)
    : charactersBefore(line, line, line.childNodes.length);
  return lineId && end > start ? { lineId, start, end } : null;
}

function charactersBefore(line: HTMLElement, node: Node, offset: number): number {
  const range = new Range();
  range.setStart(line, 0);
  range.setEnd(node, offset);
  const text = range.cloneContents();
  for (const badge of text.querySelectorAll('.sc-badge')) badge.remove();
  return text.textContent.length;
}
