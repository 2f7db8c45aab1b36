/**
 * Makes a format of `*word*`, `_word_`, `**word**` and `~~word~~` while a person types. The delimiters must stand close at
 * the words, as Markdown wants them: the framework's own rules take the stars out of "5 * 3 * 2".
 */
import { emphasisSchema, strongSchema } from '@milkdown/kit/preset/commonmark';
import { strikethroughSchema } from '@milkdown/kit/preset/gfm';
import { markRule } from '@milkdown/kit/prose';
import { $inputRule } from '@milkdown/kit/utils';

export const formatInputRules = [
  $inputRule((ctx) =>
    markRule(/(?<![\w:/.*])\*(?![\s*])([^*]*[^\s*])\*$/, emphasisSchema.type(ctx), {
      getAttr: () => ({ marker: '*' }),
    }),
  ),
  $inputRule((ctx) =>
    markRule(/(?<![\w:/.])_(?![\s_])(.*?[^\s_])_$/, emphasisSchema.type(ctx), { getAttr: () => ({ marker: '_' }) }),
  ),
  $inputRule((ctx) =>
    markRule(/(?<![\w:/])(\*\*|(?<!\.)__)(?!\s)([^*_]*[^\s*_])\1$/, strongSchema.type(ctx), {
      getAttr: ([, delimiter]) => ({ marker: delimiter?.charAt(0) }),
    }),
  ),
  $inputRule((ctx) => markRule(/(?<![\w:/~])(~{1,2})(?![\s~])(.*?[^\s~])\1$/, strikethroughSchema.type(ctx))),
];

/**
 * Whether a delimiter at the end of `typed` may close a format, with `next` behind it: not where it begins a quoted word, and
 * inside a word only a star or a tilde right behind a letter.
 */
export function mayEndFormat(typed: string, next: string): boolean {
  if (/(?:[([{“‘«]|\s["'])[*_~]+$/.test(typed)) return false;
  return !/^[\p{L}\p{N}]/u.test(next) || !/(?:_|[^\p{L}\p{N}\s*~][*~]+)$/u.test(typed);
}
