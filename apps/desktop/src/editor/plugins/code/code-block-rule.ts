/** Makes code of a line that begins with "```", a language if there is one, and a blank or Enter. */
import { InputRule } from '@milkdown/kit/prose/inputrules';
import { $inputRule } from '@milkdown/kit/utils';
import { noteTypes } from '@/text/note-schema/note-types';
import { writeOutForCode } from '../../document/code-text';
import { noteMarkdown } from '../../markdown/note-markdown';

export const codeBlockRule = $inputRule(
  (ctx) =>
    new InputRule(/^```([a-z]*)\s$/, ({ doc, schema, tr }, [, language], start, end) => {
      const { code_block: type } = noteTypes({ schema });
      const $start = doc.resolve(start);
      const index = $start.index(-1);
      if (!$start.node(-1).canReplaceWith(index, index + 1, type)) return null;
      writeOutForCode(tr.delete(start, end), $start.before(), noteMarkdown(ctx));
      return tr.setBlockType(start, start, type, { language });
    }),
);
