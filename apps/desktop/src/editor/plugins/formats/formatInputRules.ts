/**
 * Makes a format of `*word*`, `**word**` and `~~word~~` while a person types. The delimiters must stand close at the
 * words, as Markdown wants them: the framework's own rules take the stars out of "5 * 3 * 2".
 */
import { emphasisSchema, strongSchema } from '@milkdown/kit/preset/commonmark';
import { strikethroughSchema } from '@milkdown/kit/preset/gfm';
import { markRule } from '@milkdown/kit/prose';
import { $inputRule } from '@milkdown/kit/utils';

export const formatInputRules = [
  $inputRule((ctx) =>
    markRule(/(?<![\w:/*])\*(?![\s*])([^*]*[^\s*])\*$/, emphasisSchema.type(ctx), { getAttr: () => ({ marker: '*' }) }),
  ),
  $inputRule((ctx) =>
    markRule(/(?<![\w:/])(\*\*|__)(?!\s)([^*_]*[^\s*_])\1$/, strongSchema.type(ctx), {
      getAttr: ([, delimiter]) => ({ marker: delimiter?.charAt(0) }),
    }),
  ),
  $inputRule((ctx) => markRule(/(?<![\w:/~])(~{1,2})(?![\s~])(.*?[^\s~])\1$/, strikethroughSchema.type(ctx))),
];
