/**
 * Which formats the selection has. One counts only where it covers all that is selected: half a bold sentence isn't bold,
 * and a press on "Bold" makes it so.
 */
import type { Mark, Node } from '@milkdown/kit/prose/model';
import type { EditorState, Selection } from '@milkdown/kit/prose/state';
import { oneOf } from '@/domain/unknown-value';
import {
  attributesOf,
  isMark,
  isNode,
  type MarkName,
  type NoteAttributes,
  type NoteNode,
} from '@/text/note-schema/note-types';
import { BLOCK_ALIGNMENTS, type BlockAlignment } from '../schema/block-layout';
import { reachesPlaceBelow } from './selected-blocks';

/**
 * Inline formats come from the marks of the selected pieces, the others from the textblocks and
 * what stands around them. `null` means no value as well as differing values, and `align` falls
 * back to 'left' in the same way.
 */
export interface EditorFormatState {
  readonly bold: boolean;
  readonly italic: boolean;
  readonly strike: boolean;
  readonly underline: boolean;
  readonly spoiler: boolean;
  readonly subscript: boolean;
  readonly superscript: boolean;
  readonly code: boolean;
  readonly link: boolean;
  /** 0 unless every selected block is a heading of one level. */
  readonly heading: number;
  readonly bulletList: boolean;
  readonly orderedList: boolean;
  readonly taskList: boolean;
  readonly blockquote: boolean;
  readonly codeBlock: boolean;
  readonly textColor: string | null;
  readonly highlight: string | null;
  readonly fontFamily: string | null;
  readonly fontSize: string | null;
  readonly inTable: boolean;
  readonly align: BlockAlignment;
}

export const DEFAULT_FORMAT_STATE: EditorFormatState = {
  bold: false,
  italic: false,
  strike: false,
  underline: false,
  spoiler: false,
  subscript: false,
  superscript: false,
  code: false,
  link: false,
  heading: 0,
  bulletList: false,
  orderedList: false,
  taskList: false,
  blockquote: false,
  codeBlock: false,
  textColor: null,
  highlight: null,
  fontFamily: null,
  fontSize: null,
  inTable: false,
  align: 'left',
};

export function computeFormatState(state: EditorState): EditorFormatState {
  const marks = selectedMarks(state);
  // `every` is true for an empty list. Without the check of the length, a selection of nothing but
  // empty paragraphs would have all inline formats at once.
  const covers = (name: MarkName) => marks.length > 0 && marks.every((set) => markOf(set, name));
  const shared = <Name extends MarkName>(name: Name, attribute: keyof NoteAttributes<Name>) => {
    // A missing mark and an empty attribute both become `null`. Red and red give 'red'; red and
    // uncoloured give ['red', null] and so `null`. With no pieces the first value is undefined,
    // which the test for a string turns into `null` too.
    const values = marks.map((set) => markOf(set, name)?.attrs[attribute] || null);
    return typeof values[0] === 'string' && values.every((value) => value === values[0]) ? values[0] : null;
  };
  const blocks = selectedBlocks(state);
  const all = (test: (block: SelectedBlock) => boolean) => blocks.length > 0 && blocks.every(test);
  const [first] = blocks;
  return {
    bold: covers('strong'),
    italic: covers('emphasis'),
    strike: covers('strike_through'),
    underline: covers('underline'),
    spoiler: covers('spoiler'),
    subscript: covers('subscript'),
    superscript: covers('superscript'),
    code: covers('inlineCode'),
    link: covers('link'),
    heading: first && all(({ heading }) => heading === first.heading) ? first.heading : 0,
    bulletList: all(({ list }) => list === 'bullet'),
    orderedList: all(({ list }) => list === 'ordered'),
    taskList: all(({ list }) => list === 'task'),
    blockquote: all(({ blockquote }) => blockquote),
    codeBlock: all(({ codeBlock }) => codeBlock),
    textColor: shared('textColor', 'color'),
    highlight: shared('highlight', 'color'),
    fontFamily: shared('fontFamily', 'value'),
    fontSize: shared('fontSize', 'value'),
    inTable: all(({ inTable }) => inTable),
    align: first && all(({ align }) => align === first.align) ? first.align : 'left',
  };
}

export function markOf(marks: readonly Mark[], name: MarkName): Mark | undefined {
  return marks.find((mark) => isMark(mark, name));
}

/** The marks of each selected piece of text or image. At a caret it is one set: what is typed next gets it. */
export function selectedMarks({ doc, selection, storedMarks }: EditorState): (readonly Mark[])[] {
  // An empty list of stored marks is an answer of its own: the formats were switched off at the
  // caret. Only `null` falls back to the marks of the text there.
  if (selection.empty) return [storedMarks ?? selection.$from.marks()];
  return selectedLeaves(doc, selection).map(({ marks }) => marks);
}

/** Selected text and images, piece by piece: each piece has one set of marks. Touching its edge is not enough. */
function selectedLeaves(doc: Node, { ranges }: Pick<Selection, 'ranges'>): Node[] {
  const leaves: Node[] = [];
  // A selection of table cells has several ranges, and what lies between them isn't selected.
  for (const { $from, $to } of ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, position) => {
      // In "half **bold**" the first piece goes from 1 to 6 and the bold one from 6 to 10. With 6
      // to 10 selected, the first ends where the selection starts and is left out, so bold covers
      // all.
      const isSelected = position < $to.pos && position + node.nodeSize > $from.pos;
      // A block without content, such as a rule, has no text formats. Its empty set would switch
      // off those of the text around it.
      if (isSelected && node.isInline && node.isLeaf) leaves.push(node);
    });
  }
  return leaves;
}

/** What a textblock is, and what stands around it. */
interface SelectedBlock extends Surroundings {
  readonly heading: number;
  readonly align: BlockAlignment;
}

interface Surroundings {
  readonly list: 'bullet' | 'ordered' | 'task' | null;
  readonly blockquote: boolean;
  readonly codeBlock: boolean;
  readonly inTable: boolean;
}

const NOTHING_AROUND: Surroundings = { list: null, blockquote: false, codeBlock: false, inTable: false };

/** Every selected textblock; where there is none, the place of the caret. Each node of the way is looked at once. */
function selectedBlocks({ doc, selection }: EditorState): SelectedBlock[] {
  const { $from, empty, ranges } = selection;
  const blocks: SelectedBlock[] = [];
  // Goes down to the textblocks and hands each child what surrounds it. `start` is the document
  // position where the parent's content begins, so a child's own content begins at `position + 1`.
  const visit = (parent: Node, start: number, from: number, to: number, around: Surroundings) => {
    parent.forEach((node, offset) => {
      const position = start + offset;
      // Compares the outer edges of the node. Of two headings at 0 to 5 and 5 to 10, the second
      // counts as soon as the selection ends at 6, before its first letter.
      if (position >= to || position + node.nodeSize <= from) return;
      const inside = surroundingsIn(node, parent, around);
      if (node.isTextblock) blocks.push(blockOf(node, inside));
      else visit(node, position + 1, from, to, inside);
    });
  };
  if (!empty) for (const range of ranges) visit(doc, 0, range.$from.pos, range.$to.pos, NOTHING_AROUND);
  // The empty line at the end would otherwise take the list or heading format from a note that is
  // selected as a whole. Where it is the only block, it stays.
  if (blocks.length > 1 && reachesPlaceBelow({ doc, selection })) blocks.pop();
  // What follows is for a caret, and for a selection that holds no textblock.
  if (blocks.length > 0) return blocks;

  let around = NOTHING_AROUND;
  // Depth 0 is the document itself, so the walk begins below it and ends with the caret's parent.
  // In "> ## quoted" depth 1 sets `blockquote`, and depth 2 is the heading that `blockOf` reads.
  for (let depth = 1; depth <= $from.depth; depth += 1) {
    around = surroundingsIn($from.node(depth), $from.node(depth - 1), around);
  }
  return [blockOf($from.parent, around)];
}

function blockOf(block: Node, around: Surroundings): SelectedBlock {
  // A level that is no number becomes 0, the same as no heading.
  const heading = isNode(block, 'heading') ? Number(block.attrs.level) || 0 : 0;
  // Headings are aligned as paragraphs are; a code block has no alignment.
  return { ...around, heading, align: oneOf(BLOCK_ALIGNMENTS, attributesOf(block, 'paragraph').align, 'left') };
}

/**
 * Returns a copy with one field changed, so siblings and the shared `NOTHING_AROUND` stay
 * untouched. Outer surroundings are kept, but a nearer list item replaces the kind of list: a
 * bullet item inside an ordered one counts as 'bullet' only.
 */
function surroundingsIn(node: Node, parent: Node, around: Surroundings): Surroundings {
  if (isNode(node, 'list_item')) return { ...around, list: listKindOf(node, parent) };
  if (isNode(node, 'blockquote')) return { ...around, blockquote: true };
  if (isNode(node, 'table')) return { ...around, inTable: true };
  if (isNode(node, 'code_block')) return { ...around, codeBlock: true };
  return around;
}

function listKindOf(item: NoteNode<'list_item'>, list: Node): Surroundings['list'] {
  // Comes before the look at the checkbox: an item of an ordered list counts as ordered even if it
  // has one.
  if (isNode(list, 'ordered_list')) return 'ordered';
  return item.attrs.checked === null ? 'bullet' : 'task';
}
