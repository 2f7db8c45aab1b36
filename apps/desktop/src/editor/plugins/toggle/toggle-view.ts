/**
 * How a toggle looks and folds. What is folded is a part of the note; the caret and a running recording are never hidden.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey, TextSelection } from '@milkdown/kit/prose/state';
import type { NodeViewConstructor } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { translateNow } from '@/foundation/i18n/translate';
import { holdsLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { setAttributes } from '@/text/note-schema/note-types';
import { showIcon } from '@/ui/Icon';
import { stepsStayInTextblocks } from '../../document/changed-ranges';
import { keepTexts } from '../../document/control-texts';
import { isTypingArea } from '../../markdown/empty-lines';
import { isFoldedToggle } from '../../schema/toggle-block';
import { blockButton, isButtonEvent, showExpanded } from '../block-button';
import { upkeepPlugin } from '../upkeep-plugin';

const KEY = new PluginKey('qv-toggle-view');

export const toggleViewPlugin = $prose(() => {
  const upkeep = upkeepPlugin(KEY, ({ ranges, transactions, state: { doc, selection, tr } }) => {
    // Changes that stay within textblocks skip the walk, which keeps plain typing cheap.
    if (transactions.every((transaction) => stepsStayInTextblocks(transaction))) return null;
    for (const { from, to } of ranges) {
      doc.nodesBetween(from, to, (node, position) => {
        const isCollapsed = isFoldedToggle(node);
        // Everything behind the first child. For a toggle at 0 with `Title` (size 7) and `body`
        // (size 6), this runs from 8 to 15, and a caret at the end of `body` stands at 13.
        const body = { from: position + 1 + (node.firstChild?.nodeSize ?? 0), to: position + node.nodeSize };
        // Backspace behind a folded toggle takes the line into it.
        const hidesCaret = isCollapsed && body.from < selection.head && selection.head < body.to;
        if (hidesCaret || (isCollapsed && holdsLiveCaptureBlock(node))) {
          // Changing an attribute leaves all sizes alone, so the positions of the walk stay valid
          // for the toggles that follow, nested ones included.
          setAttributes(tr, position, 'toggle_block', { collapsed: false });
        }
        return !node.isTextblock;
      });
    }
    return tr;
  });
  return new Plugin({ ...upkeep.spec, props: { nodeViews: { toggle_block: toggleView } } });
});

const toggleView: NodeViewConstructor = (toggle, editor, getPos) => {
  // Replaced on each update, so that the chevron's handler and `show` read the current node and
  // not the one the view was made with.
  let node: Node = toggle;
  const isCollapsed = () => isFoldedToggle(node);

  const dom = document.createElement('div');
  dom.className = 'qv-toggle qv-toggle--live';
  dom.dataset['quenvarlisBlock'] = 'toggle';
  const chevron = blockButton('qv-toggle-chevron', () => {
    const position = getPos();
    // A running recording forbids folding only; a toggle that is already folded can still be
    // opened.
    if (position === undefined || (!isCollapsed() && holdsLiveCaptureBlock(node))) return;
    const tr = setAttributes(editor.state.tr, position, 'toggle_block', { collapsed: !isCollapsed() });
    // `node` is still the old one until the dispatch, so this runs when the toggle is about to
    // fold. The caret goes to the end of the first line: for a toggle at 0 with `Title`, that is
    // 7.
    if (!isCollapsed()) tr.setSelection(TextSelection.create(tr.doc, position + node.child(0).nodeSize));
    editor.dispatch(tr);
  });
  showIcon(chevron, 'expand_more');
  const body = document.createElement('div');
  body.className = 'qv-toggle-body';
  dom.append(chevron, body);

  const show = () => {
    dom.dataset['collapsed'] = String(isCollapsed());
    dom.dataset['hasMore'] = String(node.childCount > 1);
    body.dataset['empty'] = String(node.childCount === 1 && isTypingArea(node.firstChild));
    showExpanded(chevron, !isCollapsed());
  };
  show();
  keepTexts(body, () => (body.dataset['placeholder'] = translateNow('editor.toggle.placeholder')));

  return {
    dom,
    contentDOM: body,
    update: (next) => {
      // Refusing another type makes the editor build a new view; for the same type the DOM stays.
      if (next.type !== node.type) return false;
      node = next;
      show();
      return true;
    },
    stopEvent: isButtonEvent,
    // Keeps the editor from reading the attributes that `show` sets, or changes around the
    // chevron, as edits. Child and text changes inside the body must still get through, and so
    // must selection changes.
    ignoreMutation: ({ type, target }) => type !== 'selection' && (type === 'attributes' || !body.contains(target)),
  };
};
