/**
 * The arrow keys pass a divider. By themselves they would select it, and the next letter would take its place. The Enter that
 * ends the line "---" leads below it, where the caret is already.
 */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, NodeSelection, Plugin, PluginKey, Selection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { lettersOfRule } from './typed-rules';

export const dividerKeysPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-divider-keys'),
      props: {
        handleKeyDown: keydownHandler({
          ArrowUp: passDivider('up'),
          ArrowLeft: passDivider('left'),
          ArrowDown: passDivider('down'),
          ArrowRight: passDivider('right'),
          Enter: endDividerLine,
        }),
      },
    }),
);

const endDividerLine: Command = (state, dispatch) => {
  if (!/^[-_*]{3}\s?$/.test(lettersOfRule(state) ?? '')) return false;
  dispatch?.(state.tr.setSelection(state.selection));
  return true;
};

function passDivider(direction: 'up' | 'left' | 'down' | 'right'): Command {
  const side = direction === 'up' || direction === 'left' ? -1 : 1;
  return ({ doc, selection, tr }, dispatch, view) => {
    const { $head, empty } = selection;
    if (!empty || !$head.parent.isTextblock) return false;
    const $edge = doc.resolve(side < 0 ? $head.before() : $head.after());
    const next = Selection.findFrom($edge, side);
    if (!(next instanceof NodeSelection) || !isNode(next.node, 'hr') || !view?.endOfTextblock(direction)) return false;
    const place = Selection.findFrom($edge, side, true);
    if (place) dispatch?.(tr.setSelection(place).scrollIntoView());
    return true;
  };
}
