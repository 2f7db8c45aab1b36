/** The arrow keys pass a divider. By themselves they would select it, and the next letter would take its place. */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, NodeSelection, Plugin, PluginKey, Selection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';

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
        }),
      },
    }),
);

function passDivider(direction: 'up' | 'left' | 'down' | 'right'): Command {
  const side = direction === 'up' || direction === 'left' ? -1 : 1;
  return ({ doc, selection, tr }, dispatch, view) => {
    const { $head, empty } = selection;
    // A selected range, or a caret that isn't in a text, is left to the other handlers.
    if (!empty || !$head.parent.isTextblock) return false;
    const $edge = doc.resolve(side < 0 ? $head.before() : $head.after());
    const next = Selection.findFrom($edge, side);
    // The caret must also be on the outermost line or letter: ArrowUp in the second line of a
    // paragraph still moves to the first.
    if (!(next instanceof NodeSelection) || !isNode(next.node, 'hr') || !view?.endOfTextblock(direction)) return false;
    // Looking for text alone skips the divider, and further ones right behind it.
    const place = Selection.findFrom($edge, side, true);
    // With no text beyond, the caret stays where it is. The key is taken all the same, or the
    // divider would get selected.
    if (place) dispatch?.(tr.setSelection(place).scrollIntoView());
    return true;
  };
}
