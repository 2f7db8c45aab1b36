/**
 * Shows the controls of the heading or the code that holds the caret: without a pointer over them they are hidden. They get
 * a class by hand, because a decoration on one of the note's blocks makes each key look at all the others.
 */
import { Plugin, PluginKey, type PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isSamePlace } from '../../document/caret-place';

export const caretControlsPlugin = $prose(() => new Plugin({ key: new PluginKey('qv-caret-controls'), view: follow }));

const CONTROLS = ':scope > :is(.qv-code-block-toolbar, .qv-h-fold)';

function follow(editor: EditorView): PluginView {
  let shown: Element | null = null;
  const show = (view: EditorView) => {
    const { dom } = view;
    // They stay while the keyboard is with one of them, or with the handle of the block beside the note.
    const isInHand = dom.parentElement?.contains(document.activeElement);
    // To tell where a selection is, the browser lays out the page.
    const caret = isInHand ? getSelection()?.focusNode : null;
    const element = caret instanceof Element ? caret : caret?.parentElement;
    const block = element?.closest('.qv-code-block, h1, h2, h3, h4, h5, h6');
    const controls = block && dom.contains(block) ? block.querySelector(CONTROLS) : null;
    if (controls === shown) return;
    shown?.classList.remove('qv-at-caret');
    controls?.classList.add('qv-at-caret');
    shown = controls;
  };
  show(editor);
  return {
    update: (view, before) => {
      const isWriting = view.state.doc !== before.doc && isSamePlace(before, view.state);
      if (!isWriting || shown?.isConnected === false) show(view);
    },
  };
}
