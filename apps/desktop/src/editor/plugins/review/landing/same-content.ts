/** Whether two stretches of a note look the same: what is folded, and how a format is written in Markdown, shows nowhere. */
import { Fragment, type Mark, type Node, type Slice } from '@milkdown/kit/prose/model';
import { isMark } from '@/text/note-schema/note-types';
import { sameAttrsIgnoringFold } from '../../../document/changed-ranges';
import { isTypingArea } from '../../../markdown/empty-lines';
import { withoutConventionMarks } from '../../../schema/markdown-convention';

/**
 * Equal content is not enough: both ends must also be cut open to the same depth.
 */
export function sameSlice(a: Slice, b: Slice): boolean {
  return a.openStart === b.openStart && a.openEnd === b.openEnd && sameContent(a.content, b.content);
}

/** The empty line at a note's end belongs to the editor. */
export function sameNote(a: Node, b: Node): boolean {
  return sameContent(withoutTypingArea(a), withoutTypingArea(b));
}

export function sameContent(a: Fragment, b: Fragment): boolean {
  // An edit shares the nodes it leaves alone, so untouched parts end here without a walk through
  // them.
  if (a === b) return true;
  // Has to come before the children are counted, as hidden marks can split one text into several
  // nodes.
  const [shown, other] = [a, b].map(withVisibleMarks) as [Fragment, Fragment];
  return (
    shown.childCount === other.childCount && shown.content.every((node, index) => sameNode(node, other.child(index)))
  );
}

function sameNode(a: Node, b: Node): boolean {
  if (a === b) return true;
  const isSameKind = a.type === b.type && a.text === b.text && sameAttrsIgnoringFold(a, b);
  // The lengths are compared here because `sameMarks` walks only the first list: one mark against
  // the same mark plus another would pass.
  return (
    isSameKind && a.marks.length === b.marks.length && sameMarks(a.marks, b.marks) && sameContent(a.content, b.content)
  );
}

/** Text that only such marks part becomes one again. */
function withVisibleMarks(fragment: Fragment): Fragment {
  const isText = fragment.content.some((node) => node.isInline && node.marks.length > 0);
  // `Fragment.from` joins neighbouring texts with equal marks: "ab" and "cd", both strong but with
  // different attributes, become one "abcd".
  return isText ? Fragment.from(fragment.content.map((node) => node.mark(visibleMarks(node)))) : fragment;
}

export function visibleMarks({ marks }: Node): Mark[] {
  return withoutConventionMarks(marks).map((mark) => {
    const hasMarker = isMark(mark, 'strong') || isMark(mark, 'emphasis');
    // Created anew with default attributes, so `eq` sees no difference between two of a kind.
    // Other marks keep theirs, and a difference there counts.
    return hasMarker ? mark.type.create() : mark;
  });
}

function sameMarks(a: readonly Mark[], b: readonly Mark[]): boolean {
  return a.every((mark, index) => b[index] && mark.eq(b[index]));
}

function withoutTypingArea({ content, lastChild, childCount }: Node): Fragment {
  // At most one block is dropped, and a note's sole block stays.
  return lastChild && childCount > 1 && isTypingArea(lastChild)
    ? content.cut(0, content.size - lastChild.nodeSize)
    : content;
}
