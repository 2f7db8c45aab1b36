/**
 * A star or a tilde that has no partner in its line is a letter: "=B1*2", "~10 ms". The Markdown serializer looks at one piece
 * of text at a time and escapes it.
 */
import { type SyntaxNode, TEXT_BLOCKS, textOf } from './syntax-tree';

export function withoutLoneSigns(escaped: string, parent: SyntaxNode | undefined): string {
  if (!/\\[*~]/.test(escaped) || !parent || !TEXT_BLOCKS.has(parent.type)) return escaped;
  const line = lineOf(parent);
  const starred = line.indexOf('*') === line.lastIndexOf('*') ? escaped.replace(ONLY_STAR, '$1*') : escaped;
  return CLOSING_TILDE.test(line) ? starred : starred.replaceAll('\\~', '~');
}

const CLOSING_TILDE = /[\p{L}\p{N}]~|\S~(?![\p{L}\p{N}])/u;
const ONLY_STAR = /^([^*]*[^\s*\\])\\\*(?=[^\s*][^*]*$)/;

const lines = new WeakMap<SyntaxNode, string>();

/** The letters of a paragraph, with signs for its formats. */
function lineOf(paragraph: SyntaxNode): string {
  const lettersOf = (node: SyntaxNode): string => {
    const sign = SIGNS.get(node.type) ?? '';
    return sign + (node.children?.map(lettersOf).join('') ?? textOf(node)) + sign;
  };
  const line = lines.get(paragraph) ?? lettersOf(paragraph);
  lines.set(paragraph, line);
  return line;
}

const SIGNS: ReadonlyMap<string, string> = new Map([
  ['strong', '**'],
  ['emphasis', '*'],
  ['delete', '~~'],
]);
