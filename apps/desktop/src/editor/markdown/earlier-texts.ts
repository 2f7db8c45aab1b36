/** How blocks were written before they changed. Whoever takes a change back finds the old text again, letter by letter. */
import type { Node } from '@milkdown/kit/prose/model';
import type { ReadStretch } from './seams';
import { blockText, type SourceRecord } from './source-record';

const MOST_REMEMBERED = 50;
/** Longer ones with links in them would take too long to prove. */
const LONGEST_PROVEN = 100_000;

interface EarlierText {
  readonly node: Node;
  readonly text: string;
}

export function createEarlierTexts(read: ReadStretch) {
  /** The latest first. */
  const remembered: EarlierText[] = [];

  const remember = (record: SourceRecord, index: number) => {
    const [node, ...others] = record.blocks[index]?.nodes ?? [];
    if (!node || others.length > 0 || remembered.some((earlier) => earlier.node === node)) return;
    remembered.unshift({ node, text: blockText(record, index) });
    remembered.splice(MOST_REMEMBERED);
  };

  /** Links may lean on definitions that are others by now. */
  const readsSo = ({ text }: EarlierText, now: Node, record: SourceRecord): boolean => {
    if (!text.includes('[')) return true;
    const nodes = text.length > LONGEST_PROVEN ? null : read(text, record);
    return nodes?.length === 1 && nodes[0]?.eq(now) === true;
  };

  /** The text of the block that took the place of another; null unless it says what one said before. */
  return (record: SourceRecord, index: number, now: Node): string | null => {
    remember(record, index);
    const earlier = remembered.find(({ node }) => node.nodeSize === now.nodeSize && node.eq(now));
    return earlier && readsSo(earlier, now, record) ? earlier.text : null;
  };
}
