/** Makes a table of a line "| a | b |" when Enter ends the one below it, "| - | - |". The caret goes into the first empty cell. */
import { InputRule } from '@milkdown/kit/prose/inputrules';
import { TextSelection } from '@milkdown/kit/prose/state';
import { $inputRule } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { noteMarkdown } from '../../markdown/note-markdown';

export const tableRule = $inputRule(
  (ctx) =>
    new InputRule(/^\|?(?:[ \t]*:?-+:?[ \t]*\|)+(?:[ \t]*:?-+:?[ \t]*)?\n$/, ({ doc, tr }, [typed], start) => {
      const $line = doc.resolve(start);
      const above = doc.resolve($line.before()).nodeBefore;
      const isPlain = above?.children.every(({ isText, marks }) => isText && marks.length === 0);
      if (!isNode(above, 'paragraph') || !isPlain || `${$line.parent.textContent}\n` !== typed) return null;
      const rows = [above.textContent, typed.trimEnd(), '| |'];
      const table = noteMarkdown(ctx).read(rows.join('\n'), 'insertion').firstChild;
      const index = $line.index(-1);
      if (!isNode(table, 'table') || !$line.node(-1).canReplaceWith(index - 1, index + 1, table.type)) return null;
      const from = $line.before() - above.nodeSize;
      const made = tr.replaceWith(from, $line.after(), table);
      const secondRow = from + 1 + table.child(0).nodeSize;
      return made.setSelection(TextSelection.near(made.doc.resolve(secondRow + 1)));
    }),
);
