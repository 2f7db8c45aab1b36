/**
 * Marks the block that holds the caret. Browsers skip what is off the screen, and take a block that has just come in for
 * such: a word composed into it would begin twice. The styles skip every block but the marked one.
 */
import { Plugin, PluginKey, type Selection } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

const KEY = new PluginKey<DecorationSet>('qv-caret-block');

export const caretBlockPlugin = $prose(
  () =>
    new Plugin<DecorationSet>({
      key: KEY,
      state: {
        init: (_config, { selection }) => markBlock(selection),
        apply: (transaction, marked) => {
          if (!transaction.docChanged && !transaction.selectionSet) return marked;
          const { selection, mapping, doc } = transaction;
          const moved = marked.map(mapping, doc);
          const [block] = moved.find();
          const { $head } = selection;
          const isMarked = $head.depth > 0 && block?.from === $head.before(1) && block.to === $head.after(1);
          return isMarked ? moved : markBlock(selection);
        },
      },
      props: { decorations: (state) => KEY.getState(state) },
    }),
);

function markBlock({ $head }: Selection): DecorationSet {
  if ($head.depth === 0) return DecorationSet.empty;
  const mark = Decoration.node($head.before(1), $head.after(1), { class: 'qv-caret-block' });
  return DecorationSet.create($head.doc, [mark]);
}
