/** Changes only the words that others changed in the lines around the caret, so that what was written there can still be undone. */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transform } from '@milkdown/kit/prose/transform';
import type { Places } from '@/domain/merging/common-places';
import { compareLines } from '@/domain/merging/line-changes';
import { longTextDiff } from '@/domain/text-compare/word-diff';
import {
  canBecome,
  findDifference,
  placedText,
  replaceAttributes,
  type ReplaceBlocks,
  replaceWhole,
} from './replace-document';

export const replaceReworded: ReplaceBlocks = (change, end, old, now) => {
  let [place, rest, restNow] = [end, old.length, now.length];
  const replaceBehind = (index: number, indexNow: number) => {
    const blocks = old.slice(index + 1, rest);
    replaceWhole(change, place, blocks, now.slice(indexNow + 1, restNow));
    place -= blocks.reduce((sum, { nodeSize }) => sum + nodeSize, 0);
  };
  for (const [index, indexNow] of rewordedBlocks(old, now).toReversed()) {
    const [block, next] = [old[index], now[indexNow]];
    if (!block || !next) continue;
    replaceBehind(index, indexNow);
    place -= block.nodeSize;
    replaceBlock(change, place, block, next);
    [rest, restNow] = [index, indexNow];
  }
  replaceBehind(-1, -1);
};

/** Where more blocks were reworded than this, all from the first to the last of them are replaced. */
const MOST_REWORDED = 100;

/** Which blocks go on as which others, as they were or reworded. */
function rewordedBlocks(old: readonly Node[], now: readonly Node[]): readonly Places[] {
  const linesOf = (blocks: readonly Node[]) => blocks.map(({ content }) => ({ text: placedText(content), breaks: '' }));
  let reworded = 0;
  const pairs = compareLines(linesOf(old), linesOf(now)).pairs.filter(([index, indexNow]) => {
    const [block, next] = [old[index], now[indexNow]];
    if (!block || !next || block.eq(next)) return true;
    reworded += 1;
    return !block.isLeaf && canBecome(block.type, next.type);
  });
  return reworded > MOST_REWORDED ? [] : pairs;
}

function replaceBlock(change: Transform, place: number, block: Node, next: Node): void {
  if (block.eq(next)) return;
  if (block.isTextblock) replaceWords(change, place + 1, block, next);
  else replaceReworded(change, place + block.nodeSize - 1, block.children, next.children);
  if (block.type === next.type) replaceAttributes(change, place, block, next);
  else change.setNodeMarkup(place, next.type, next.attrs);
}

/** `start` is the place before the first letter of the line. */
function replaceWords(change: Transform, start: number, line: Node, next: Node): void {
  const replace = (from: number, to: number, [first, last]: readonly [number, number]) =>
    change.insert(start + to, next.content.cut(first, last)).delete(start + from, start + to);
  let [from, to] = [line.content.size, next.content.size];
  for (const { type, text } of longTextDiff(placedText(line.content), placedText(next.content)).toReversed()) {
    const [end, endNow] = [from, to];
    if (type !== 'add') from -= text.length;
    if (type !== 'del') to -= text.length;
    if (type !== 'same') {
      replace(from, end, [to, endNow]);
      continue;
    }
    const format = findDifference(line.cut(from, end), next.cut(to, endNow));
    if (format) replace(from + format.from, from + format.to, [to + format.from, to + format.end]);
  }
}
