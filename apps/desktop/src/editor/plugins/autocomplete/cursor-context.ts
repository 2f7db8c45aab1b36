/** What stands around the caret. Of a long note only these windows are read. */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, TextSelection } from '@milkdown/kit/prose/state';
import { wholeCharacters } from '@/domain/whole-characters';

/** In letters. What stands behind the caret comes first, the text before it gets the rest. */
export interface CursorWindow {
  readonly total: number;
  readonly afterCap: number;
}

export const AUTOCOMPLETE_WINDOW: CursorWindow = { total: 6_000, afterCap: 3_000 };
/** For a suggestion that the person asked for. */
export const FORCED_AUTOCOMPLETE_WINDOW: CursorWindow = { total: 12_000, afterCap: 6_000 };

export interface CursorText {
  readonly before: string;
  readonly after: string;
}

export interface CursorContext extends CursorText {
  /** Of the caret. */
  readonly pos: number;
}

/** Null where nothing can be suggested: in code, at a selection, and where less than `minChars` letters stand before. */
export function plainCursorContext(
  { doc, selection }: EditorState,
  minChars: number,
  { total, afterCap }: CursorWindow = AUTOCOMPLETE_WINDOW,
): CursorContext | null {
  const { $head, head: pos, empty } = selection;
  if (!(selection instanceof TextSelection) || !empty || $head.parent.type.spec.code) return null;
  const after = textAfter(doc, pos, afterCap);
  const { text, isCut } = textBefore(doc, pos, total - after.length);
  const whole = isCut ? withoutCutWord(text, minChars) : text;
  return whole.trim().length < minChars ? null : { before: whole, after, pos };
}

function textAfter(doc: Node, pos: number, length: number): string {
  const { size } = doc.content;
  return wholeCharacters(readEnough(length, (reach) => [pos, Math.min(size, pos + reach)], doc).slice(0, length));
}

function textBefore(doc: Node, pos: number, length: number): { readonly text: string; readonly isCut: boolean } {
  const text = readEnough(length + 1, (reach) => [Math.max(0, pos - reach), pos], doc);
  return { text: wholeCharacters(text.slice(Math.max(0, text.length - length))), isCut: text.length > length };
}

/** Blocks take room, too, so a stretch of a note may hold fewer letters than it is long. */
function readEnough(length: number, stretch: (reach: number) => [number, number], doc: Node): string {
  for (let reach = length + 500; ; reach *= 2) {
    const [from, to] = stretch(reach);
    const text = doc.textBetween(from, to, '\n');
    if (text.length >= length || to - from < reach) return text;
  }
}

function withoutCutWord(text: string, minChars: number): string {
  const whole = text.replace(/^\S*\s+/, '');
  return whole.trim().length >= minChars ? whole : text;
}
