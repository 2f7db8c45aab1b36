/** Makes a divider of a line "---". The line itself stays below it, as the place to write on. */
import { InputRule } from '@milkdown/kit/prose/inputrules';
import { $inputRule } from '@milkdown/kit/utils';
import { isNode, noteTypes } from '@/text/note-schema/note-types';

export const dividerRule = $inputRule(
  () =>
    new InputRule(/^(?:---|___\s|\*\*\*\s)$/, (state, _match, start, end) => {
      const { hr } = noteTypes(state);
      const $start = state.doc.resolve(start);
      const index = $start.index(-1);
      if (!isNode($start.parent, 'paragraph') || !$start.node(-1).canReplaceWith(index, index, hr)) return null;
      return state.tr.delete(start, end).insert($start.before(), hr.create());
    }),
);
