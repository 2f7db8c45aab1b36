/** Deletes the line that the cursor stands in: the block, the list item, or only the text where the block belongs there. */
import { Selection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isListItem } from '../schema/lists';
import { applyAsOwnStep } from '../document/changes';
import { deleteTopLevelBlock } from './block-commands';

/** False leaves the key to others. */
export function deleteCurrentLine(view: EditorView): boolean {
  const { selection, tr } = view.state;
  const { $head } = selection;
  const { parent, depth } = $head;
  if (!parent.isTextblock || parent.type.spec.code) return false;
  if (depth === 1) return deleteTopLevelBlock(view, $head.before());

  const item = $head.node(-1);
  if (isListItem(item) && item.childCount === 1) {
    const list = depth - 2;
    const isOnlyItem = $head.node(list).childCount === 1;
    if (isOnlyItem && list === 1) return deleteTopLevelBlock(view, $head.before(list));
    const gone = isOnlyItem ? list : list + 1;
    tr.delete($head.before(gone), $head.after(gone));
    tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map($head.before(gone)))));
    return applyAsOwnStep(view, () => tr.scrollIntoView());
  }

  return parent.content.size > 0 && applyAsOwnStep(view, () => tr.delete($head.start(), $head.end()));
}
