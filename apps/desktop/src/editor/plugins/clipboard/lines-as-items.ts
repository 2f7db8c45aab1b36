/** Several lines that are pasted into an item of a list are as many items, and tasks among tasks. */
import { Fragment, type Node, type ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import { isList, isNode, noteTypes } from '@/text/note-schema/note-types';
import { isListItem } from '../../schema/lists';

/** Turns pasted lines into items of the list at this place. A text from outside may part them by mere line breaks. */
export function linesAsItems(slice: Slice, $place: ResolvedPos, isForeign: boolean): Slice {
  const around = $place.depth > 1 && $place.index(-1) === 0 ? $place.node(-1) : null;
  if (!around || !isListItem(around)) return slice;
  const isTask = around.attrs.checked !== null;
  const asTask = (item: Node) =>
    item.attrs['checked'] === null ? item.type.create({ ...item.attrs, checked: false }, item.content) : item;
  const blocks = slice.content.content;
  const [list, ...others] = blocks;
  if (isForeign && isTask && others.length === 0 && list && isList(list)) {
    return new Slice(
      Fragment.from(list.copy(Fragment.from(list.children.map(asTask)))),
      slice.openStart,
      slice.openEnd,
    );
  }

  const all = isForeign ? linesIn(slice.content) : blocks;
  const lines = all.filter(({ content }) => content.size > 0);
  if (lines.length < 2 || !all.every((line) => isNode(line, 'paragraph'))) return slice;
  const items = lines.map((line) => around.type.create({ ...around.attrs, checked: isTask ? false : null }, line));
  return new Slice(Fragment.from(items), 2, 2);
}

function linesIn(content: Fragment): readonly Node[] {
  const { firstChild } = content;
  if (!firstChild?.isInline) return content.content.flatMap(linesOfParagraph);
  return linesOfParagraph(noteTypes(firstChild.type).paragraph.create(null, content));
}

function linesOfParagraph(block: Node): readonly Node[] {
  if (!isNode(block, 'paragraph')) return [block];
  const lines: Node[][] = [[]];
  for (const node of block.children) {
    if (isNode(node, 'hardbreak')) lines.push([]);
    else lines.at(-1)?.push(node);
  }
  return lines.map((line) => block.copy(Fragment.from(line)));
}
