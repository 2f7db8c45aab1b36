/**
 * The part of a note's text that nobody reads: byte-order mark, front matter and the line with the preferences of its text.
 * Whatever is done to a note leaves it as it is.
 */
export interface NoteHeadAndBody {
  readonly head: string;
  readonly body: string;
}

const OPENING = /---(?:\r\n|\n|\r)/y;
const CLOSING = /[\r\n]---[ \t]*(?:\r\n|\n|\r|$)/g;
const PREFERENCES = /\s*<!--\s*qv-text\b[^>]*?-->[ \t]*\r?\n*/y;

export function splitNoteHead(text: string): NoteHeadAndBody {
  let at = text.startsWith('\uFEFF') ? 1 : 0;
  let hasFrontMatter = false;
  for (;;) {
    const frontMatterEnd: number | null = hasFrontMatter ? null : endOfFrontMatter(text, at);
    const end: number | null = frontMatterEnd ?? endOfPreferences(text, at);
    if (end === null) return { head: text.slice(0, at), body: text.slice(at) };
    hasFrontMatter ||= frontMatterEnd !== null;
    at = end;
  }
}

export function endOfFrontMatter(text: string, at: number): number | null {
  OPENING.lastIndex = at;
  if (!OPENING.test(text)) return null;
  // The line break of the opening line may be the one before the closing line.
  CLOSING.lastIndex = OPENING.lastIndex - 1;
  return CLOSING.test(text) ? CLOSING.lastIndex : null;
}

export function endOfPreferences(text: string, at: number): number | null {
  PREFERENCES.lastIndex = at;
  return PREFERENCES.test(text) ? PREFERENCES.lastIndex : null;
}

/**
 * A dividing line that comes to stand first would be read as front matter, and take the text below it out of the note. A blank
 * behind the dashes prevents that and changes nothing else.
 */
export function withoutFenceAtStart(body: string): string {
  return body.replace(/^\s*---(?=[\r\n])/, '$& ');
}
