/** Blocks of Markdown that go on over blank lines until their end comes: code, formulas, comments and raw HTML. */
export interface OpenBlock {
  readonly end?: RegExp;
  /** Whether the block ended above this line. */
  readonly endsBefore?: (line: string) => boolean;
  /** Lines after which nobody can tell, without parsing, whether the block still goes on. */
  readonly doubt?: (line: string) => boolean;
}

/** The block that begins in this line and doesn't end there. */
export function blockOpenedBy(line: string): OpenBlock | null {
  if (FENCE_IN_LIST.test(line)) return { endsBefore: (next) => /^[^ \t]/.test(next) };
  const [, indent = '', fence] = /^([ \t]*)(`{3,}(?=[^`]*$)|~{3,})/.exec(line) ?? [];
  if (fence) return fenceOpenedBy(indent, fence);
  // To the parser a formula is text, so another block can begin in it.
  if (/^ {0,3}\$\$(?!.*\$\$)/.test(line)) return { end: /^ {0,3}\$\$/, doubt: (next) => blockOpenedBy(next) !== null };
  const ending = HTML_ENDINGS.find(({ unclosed }) => unclosed.test(line));
  if (ending) return ending;
  const isRawHtml = /^ {0,3}<(?:script|pre|style|textarea)(?:[\s>]|$)/i.test(line);
  return isRawHtml && !RAW_HTML_END.test(line) ? { end: RAW_HTML_END } : null;
}

/** Code that begins in the line of its list item. It ends with the list, at the latest. */
const FENCE_IN_LIST = /^[ \t]*(?:(?:[*+-]|\d{1,9}[.)])[ \t]+)+(?:`{3,}[^`]*$|~{3})/;

/** An indented fence may stand in a list; then it ends with the list too, and its indent counts from there. */
function fenceOpenedBy(indent: string, fence: string): OpenBlock {
  const closing = `${fence.charAt(0)}{${fence.length},}[ \\t]*$`;
  if (!indent) return { end: new RegExp(`^ {0,3}${closing}`) };
  return {
    end: new RegExp(`^${indent}${closing}`),
    doubt: (line) => !line.startsWith(indent) || line.trimStart().startsWith(fence),
  };
}

/** Comments, processing instructions, CDATA and declarations. */
const HTML_ENDINGS = [
  { unclosed: /^ {0,3}<!--(?!.*-->)/, end: /-->/ },
  { unclosed: /^ {0,3}<\?(?!.*\?>)/, end: /\?>/ },
  { unclosed: /^ {0,3}<!\[CDATA\[(?!.*\]\]>)/, end: /\]\]>/ },
  { unclosed: /^ {0,3}<![a-z](?!.*>)/i, end: />/ },
];

const RAW_HTML_END = /<\/(?:script|pre|style|textarea)>/i;
