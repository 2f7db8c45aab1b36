/**
 * How a note's author writes Markdown: which bullet, which delimiter behind a number, how many tildes, whether addresses
 * stand in brackets. Changed blocks are written the same way. What a note doesn't show stays undefined, and the
 * serializer's own default holds.
 */
export interface NoteMarkdownStyle {
  readonly bullet?: Bullet;
  readonly bulletOrdered?: OrderedDelimiter;
  readonly strike?: '~' | '~~';
  /** Absent where addresses stand bare. */
  readonly address?: '<';
  /** Words in brackets, such as `[12:30]`, have no escapes, and nothing in the note makes a link of them. */
  readonly brackets?: 'bare';
  /** Absent where a backslash ends the line. */
  readonly lineBreak?: '  ';
  /** Which format stands around which where both hold the same words, as in `[**Install**](a)`: "link strong". */
  readonly nesting?: readonly string[];
}

export type Bullet = '-' | '*' | '+';
export type OrderedDelimiter = '.' | ')';

// Every pattern reads a line from its start and never looks at a blank twice, so that hostile text costs no more.
const BULLETS = /^[ \t]*(?:>[ \t]*)*([-*+])[ \t]+(?![-*+][ \t]*$)\S/gm;
const NUMBERS = /^[ \t]*(?:>[ \t]*)*\d{1,9}([.)])[ \t]+\S/gm;
const SINGLE_STRIKES = /(?<![~\\])~(?=[^\s~])[^~\r\n]*(?<=[^\s~])~(?!~)/g;
const DOUBLE_STRIKES = /(?<![~\\])~~(?=[^\s~])[^~\r\n]*(?<=[^\s~])~~(?!~)/g;
const ADDRESSES = /(?<![\w"'([<=])(<?)https?:\/\//gi;
const BRACKETS = /(?<!\\)(\\?)\[(?![ xX]\])[\p{L}\p{N} .,:;+-]+\\?\](?![[(:])/gu;
const DEFINITION = /^[ \t>*+\d.)-]*\[[^\][^][^\][]*\]:/m;
const LINE_BREAKS = /(?<=\S)( {2}|\\)(?= *\r?\n[ \t>]*[^\s>])/g;
const OPENING = /\[|~~?|\*\*(?!\*(?!\*))|__(?!_(?!_))|[*_]|<\w[^<>\r\n]*>/g;
// A bracket around mere words begins no link.
const NESTED_OPENINGS =
  /(?<![\w*_~\\[\]>])(?:\[(?![^\][\r\n]*\](?![[(]))|[~*_]|<(?:u|mark|su[bp]|span)\b[^<>\r\n]*>){2,}(?=[^\s*_~\]])/g;
const FORMAT_TYPES: ReadonlyMap<string, string> = new Map([
  ['[', 'link'],
  ['~', 'delete'],
  ['~~', 'delete'],
  ['**', 'strong'],
  ['__', 'strong'],
  ['*', 'emphasis'],
  ['_', 'emphasis'],
]);

export function detectNoteMarkdownStyle(text: string): NoteMarkdownStyle {
  const bullet = mostFrequent(text.matchAll(BULLETS)) as Bullet | undefined;
  const bulletOrdered = mostFrequent(text.matchAll(NUMBERS)) as OrderedDelimiter | undefined;
  const single = text.match(SINGLE_STRIKES)?.length ?? 0;
  const double = text.match(DOUBLE_STRIKES)?.length ?? 0;
  const nesting = nestingOf(text);
  return {
    ...(nesting.length > 0 && { nesting }),
    ...(bullet && { bullet }),
    ...(bulletOrdered && { bulletOrdered }),
    ...(mostFrequent(text.matchAll(ADDRESSES)) === '<' && { address: '<' }),
    ...(mostFrequent(text.matchAll(LINE_BREAKS)) === '  ' && { lineBreak: '  ' }),
    ...(mostFrequent(text.matchAll(BRACKETS)) === '' && !DEFINITION.test(text) && { brackets: 'bare' }),
    ...(single + double > 0 && { strike: single > double ? '~' : '~~' }),
  };
}

function nestingOf(text: string): string[] {
  const counts = new Map<string, number>();
  for (const [openings] of text.matchAll(NESTED_OPENINGS)) {
    const types = (openings.match(OPENING) ?? []).map((opening) => FORMAT_TYPES.get(opening) ?? 'qvInlineHtml');
    const nested = [...new Set(types)];
    nested.forEach((outer, index) => {
      for (const inner of nested.slice(index + 1)) {
        counts.set(`${outer} ${inner}`, (counts.get(`${outer} ${inner}`) ?? 0) + 1);
        counts.set(`${inner} ${outer}`, (counts.get(`${inner} ${outer}`) ?? 0) - 1);
      }
    });
  }
  return [...counts].flatMap(([pair, count]) => (count > 0 ? [pair] : []));
}

/** The marker that stands most often; of two that stand as often, the one that comes first. */
function mostFrequent(matches: Iterable<RegExpMatchArray>): string | undefined {
  const counts = new Map<string, number>();
  for (const [, marker = ''] of matches) counts.set(marker, (counts.get(marker) ?? 0) + 1);
  const most = Math.max(...counts.values());
  return [...counts].find(([, count]) => count === most)?.[0];
}
