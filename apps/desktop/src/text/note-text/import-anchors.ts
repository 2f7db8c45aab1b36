/** Takes out what the converters of office files, PDF and web archives left in the Markdown to find their parts again. */
export function stripImportAnchors(markdown: string): string {
  return markdown
    .replace(EMPTY_LINK, '')
    .replace(EMPTY_ELEMENT, '')
    .replace(INLINE_COMMENT, '')
    .replace(COMMENT_LINE, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

const EMPTY_LINK = /\[\]\(quenvarlis-(?:office|odf):(?:p|end|blocks|mark|grid):[^\s()]+\)/gi;
const EMPTY_ELEMENT =
  /<a\s(?:[^<>]*\s)?href=(?:"quenvarlis-(?:office|odf):(?:p|end|blocks|mark|grid):[^\s")]+"|'quenvarlis-(?:office|odf):(?:p|end|blocks|mark|grid):[^\s')]+')[^<>]*>\s*<\/a>/gi;
const INLINE_COMMENT = /<!--\s*quenvarlis-(?:office|odf)-(?:p|end):\d+\s*-->/gi;
const COMMENT_LINE =
  /(?:^|(?<=\n))[ \t]*<!--\s*quenvarlis-(?:pdf-layout:v\d+|pdf-block:[\da-f]{20}|structured:[a-z]+:[\w-]+|mhtml:v\d+|mhtml-t:\d+|(?:office|odf):v\d+|office-p:\d+)\s*-->[ \t]*(?:\r?\n|$)/gi;
