/** The block handle asks for its block's menu: here the app shows its own. */
import { NodeSelection, Selection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { BLOCK_MENU_EVENT, type BlockMenuRequest } from '@/editor/plugins/blocks/block-handle';
import { blockInfo } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';

export function leaveBlockMenuToApp(view: EditorView): void {
  const ask = (event: Event) => {
    event.stopPropagation();
    const { pos, node } = (event as CustomEvent<BlockMenuRequest>).detail;
    const { doc, tr } = view.state;
    // The menu works on what is selected, and nothing can be selected inside a divider.
    const selection = node.isLeaf ? NodeSelection.create(doc, pos) : Selection.near(doc.resolve(pos + 1));
    view.dispatch(tr.setSelection(selection));
    const { top, bottom } = (event.target as Element).getBoundingClientRect();
    sendEditorEvent('context', { kind: 'block', top, bottom, ...blockInfo(view.state) });
  };
  document.addEventListener(BLOCK_MENU_EVENT, ask, true);
}
