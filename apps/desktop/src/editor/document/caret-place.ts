/** Tells whether somebody only writes on where they are, for what depends on the place of the caret and not on its words. */
import { Mark } from '@milkdown/kit/prose/model';
import type { EditorState } from '@milkdown/kit/prose/state';

/** True while the caret stays in its text, and all around it is what it was: blocks, their attributes, and formats. */
export function isSamePlace(before: EditorState, now: EditorState): boolean {
  const [{ $head: $old, empty: wasCaret }, { $head: $new, empty: isCaret }] = [before.selection, now.selection];
  if (!wasCaret || !isCaret || $old.depth !== $new.depth || $old.start() !== $new.start()) return false;
  for (let { depth } = $new; depth > 0; depth -= 1) {
    const [old, node] = [$old.node(depth), $new.node(depth)];
    if (old.type !== node.type || old.attrs !== node.attrs) return false;
  }
  return Mark.sameSet(before.storedMarks ?? $old.marks(), now.storedMarks ?? $new.marks());
}
