/**
 * Whether a plain text was written as Markdown: only then may its line breaks join, and its signs become formats. A
 * letter, an address or a poem stays as it is.
 */
export function looksLikeMarkdown(text: string): boolean {
  return (
    SYNTAX.some((pattern) => pattern.test(text)) || FORMATS.some(([opening, closing]) => isPair(text, opening, closing))
  );
}

const SYNTAX = [
  // Headings, list items and quotes
  /^[ \t]{0,3}(?:#{1,6}|[-*+]|\d{1,9}[.)])[ \t]+\S/m,
  /^[ \t]{0,3}>[ \t]?\S/m,
  // Code blocks and horizontal rules
  /^[ \t]{0,3}(?:```|~~~)/m,
  /^[ \t]{0,3}([-*_])(?:[ \t]*\1){2,}[ \t]*$/m,
  // The line below the header of a table
  /^[ \t]{0,3}\|?[ \t]*:?-+:?[ \t]*\|[-:| \t]*$/m,
  // Links. The classes leave out the bracket that begins one, so that no text makes each start a long search.
  /\[[^[\]\n]+\]\([^)[\n]+\)/,
];

const FORMATS = [
  [/\*\*[^\s*]/, /\*\*/],
  [/(?<!\w)__[^\s_]/, /__(?!\w)/],
  [/~~[^\s~]/, /~~/],
] as const;

function isPair(text: string, opening: RegExp, closing: RegExp): boolean {
  const start = text.search(opening);
  return start >= 0 && closing.test(text.slice(start + 3));
}
