/** The text of a range as the app has it: line breaks between blocks, and one character for each image or chip. */
import type { Node } from '@milkdown/kit/prose/model';

export function wordsBetween(doc: Node, from: number, to: number): string {
  return doc.textBetween(from, to, '\n', '\ufffc');
}
