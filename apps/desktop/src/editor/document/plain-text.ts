/** A document's text as `textContent` gives it. Each block is read once, so a long note costs its changes only. */
import type { Node } from '@milkdown/kit/prose/model';

const texts = new WeakMap<Node, string>();

export function plainTextOf(document: Node): string {
  return document.children.map(textOfBlock).join('');
}

function textOfBlock(block: Node): string {
  const text = texts.get(block) ?? block.textContent;
  texts.set(block, text);
  return text;
}
