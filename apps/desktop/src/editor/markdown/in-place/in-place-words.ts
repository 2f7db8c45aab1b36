/** What takes the place of words in a block's old text, whether the block was read at once or in parts. */
import type { Node } from '@milkdown/kit/prose/model';
import type { SourceRecord } from '../source-record';

export interface InPlaceTools {
  /** Reads a stretch of the note; null when it can't be read. */
  readonly read: (text: string, record: SourceRecord) => readonly Node[] | null;
  /** Writes blocks in the note's style. */
  readonly write: (nodes: readonly Node[], record: SourceRecord) => string;
}

/** The words that take the place of a stretch of the block's text. */
export interface Replacement {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/** Indents changed text: each line as before, new ones as the quotes and lists around them need it. */
export function indentLike(old: string, now: string, signs: string): string {
  const [before, [first = '', ...others]] = [old.split('\n'), withOldCode(old, now).split('\n')];
  const isSameCount = before.length === others.length + 1;
  const container = signs.replace(/\[[ xX]\][ \t]+$/, '').replace(/[^\s>]/g, ' ');
  const indented = others.map((line, index) =>
    isSameCount ? (/^[ \t>]*/.exec(before[index + 1] ?? '')?.[0] ?? '') + line.trimStart() : container + line,
  );
  return [first, ...indented].join('\n');
}

const CODE = /(?<!`)(`+)(?!`)[^]*?[^`]\1(?!`)/g;

/** Code that went over several lines does so again, and has its signs. */
function withOldCode(old: string, now: string): string {
  const pieces = (old.match(CODE) ?? []).map((code) => code.replace(/\r?\n[ \t>]*/g, '\n'));
  if (!pieces.some((code) => code.includes('\n'))) return now;
  const wordsOf = (code: string) => code.replace(/^`+|\s+|`+$/g, '');
  return now.replace(CODE, (code) => {
    const known = pieces.findIndex((piece) => wordsOf(piece) === wordsOf(code));
    return known < 0 ? code : (pieces.splice(0, known + 1).at(-1) ?? code);
  });
}

/** Blanks at the ends of lines are never written. */
export function lettersOf(node: Node): string {
  return node.textContent.replace(/\s+/g, '');
}
