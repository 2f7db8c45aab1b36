/** The same windows as Markdown, so that the assistant sees headings, lists, tasks and tables. */
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { wholeCharacters } from '@/domain/whole-characters';
import { isNode } from '@/text/note-schema/note-types';
import type { NoteMarkdown } from '../../markdown/note-markdown';
import type { CursorText, CursorWindow } from './cursor-context';

/** Letters that no note holds. They mark the caret's block in the written text. */
const BLOCK_START = '\ue010';
const BLOCK_END = '\ue011';

/** Null when the block can't be found in what is written. */
export function markdownCursorContext(
  { tr, selection: { $head } }: EditorState,
  write: NoteMarkdown['writeRange'],
  { total, afterCap }: CursorWindow,
): CursorText | null {
  const [start, end] = [$head.start(), $head.end()];
  const marked = tr.insertText(BLOCK_END, end).insertText(BLOCK_START, start);
  const { doc } = marked;
  const from = outsideBlock(doc.resolve(Math.max(0, start - total)), 'before');
  const to = outsideBlock(doc.resolve(Math.min(doc.content.size, end + 2 + afterCap)), 'after');
  renumberCutLists(marked, doc.resolve(from));
  const [written = '', own, following, ...others] = write(marked.doc, from, to).split(/[\ue010\ue011]/);
  if (own === undefined || following === undefined || others.length > 0) return null;

  const inBlock = (blockFrom: number, blockTo: number) => $head.parent.textBetween(blockFrom, blockTo, '\n');
  const after = (inBlock($head.parentOffset, $head.parent.content.size) + following).trimEnd();
  const shownAfter = wholeCharacters(after.slice(0, afterCap));
  const before = written + inBlock(0, $head.parentOffset);
  return { before: cutToLines(before, Math.max(0, total - shownAfter.length)), after: shownAfter };
}

/** Text is written by whole blocks. */
function outsideBlock($pos: ResolvedPos, side: 'before' | 'after'): number {
  return $pos.parent.isTextblock ? $pos[side]() : $pos.pos;
}

/** Items keep the numbers that they have in the note, also when those before them are left out. */
function renumberCutLists(marked: Transaction, $from: ResolvedPos): void {
  for (let depth = 1; depth <= $from.depth; depth += 1) {
    const list: Node = $from.node(depth);
    const left = $from.index(depth);
    const order: unknown = list.attrs['order'];
    if (!isNode(list, 'ordered_list') || left === 0) continue;
    marked.setNodeAttribute($from.before(depth), 'order', (typeof order === 'number' ? order : 1) + left);
  }
}

function cutToLines(text: string, length: number): string {
  if (text.length <= length) return text;
  const kept = length === 0 ? '' : wholeCharacters(text.slice(-length));
  const whole = kept.slice(kept.indexOf('\n') + 1);
  return whole.trim() === '' ? kept : whole;
}
