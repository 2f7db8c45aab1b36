/**
 * Makes a format of `*word*`, `_word_`, `**word**` and `~~word~~` while a person types, and a link of `[word](address)`. The
 * delimiters must stand close at the words, as Markdown wants them: the framework's own rules take the stars out of "5 * 3 * 2".
 */
import { emphasisSchema, strongSchema } from '@milkdown/kit/preset/commonmark';
import { strikethroughSchema } from '@milkdown/kit/preset/gfm';
import { markRule } from '@milkdown/kit/prose';
import { InputRule } from '@milkdown/kit/prose/inputrules';
import { $inputRule } from '@milkdown/kit/utils';
import { isSafeLinkHref } from '@/domain/link-schemes';
import { noteMarks } from '@/text/note-schema/note-types';

/** An address may hold brackets in pairs. In "f[0](x)" and "[1](2)" there is none. */
const LINK = /(?<![\w!\\[\])])\[([^[\]]*[^[\]\s])\]\(((?=[^\s)]*[./:#])(?:[^\s()]|\([^\s()]*\))+)\)$/;

const linkRule = new InputRule(LINK, ({ doc, schema, tr }, [, words = '', href = ''], start, end) => {
  const { link, inlineCode } = noteMarks({ schema });
  if (!isSafeLinkHref(href) || doc.rangeHasMark(start, end, inlineCode)) return null;
  const behind = start + 1 + words.length;
  return tr
    .delete(behind, end)
    .delete(start, start + 1)
    .addMark(start, behind - 1, link.create({ href }));
});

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
  $inputRule(() => linkRule),
];

/**
 * Whether a delimiter at the end of `typed` may close a format, with `next` behind it: not where it begins a quoted word, and
 * inside a word only a star or a tilde right behind a letter.
 */
export function mayEndFormat(typed: string, next: string): boolean {
  if (/(?:[([{“‘«]|\s["'])[*_~]+$/.test(typed)) return false;
  return !/^[\p{L}\p{N}]/u.test(next) || !/(?:_|[^\p{L}\p{N}\s*~][*~]+)$/u.test(typed);
}
