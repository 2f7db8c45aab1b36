/** Merges what a person changed in a text with how its author had spelled the rest: escapes, entities, links by reference. */
import type { TextRange } from '@/domain/text-ranges';
import { markdownDiff } from '@/domain/text-compare/word-diff';

/**
 * `written` and `now` are the text before and after the change, both as the serializer writes them, and `spelled` is the first
 * one as it stood in the note. Where both changed, `now` holds. Whoever calls it proves the result by reading it.
 */
export function withSpelling(written: string, spelled: string, now: string): string {
  const edits = changesBetween(written, now);
  const spellings = changesBetween(written, spelled).filter((one) => !edits.some((edit) => overlap(one, edit)));
  let text = '';
  let end = 0;
  for (const { from, to, words } of [...edits, ...spellings].toSorted((a, b) => a.from - b.from)) {
    text += written.slice(end, from) + words;
    end = to;
  }
  return text + written.slice(end);
}

function overlap(one: TextRange, other: TextRange): boolean {
  return one.from < other.to && other.from < one.to;
}

/** More words than these aren't compared: all of them count as changed. */
const MOST_WORDS = 1_000;

/** What stands in the other text in place of a stretch of this one. */
interface Change extends TextRange {
  readonly words: string;
}

function changesBetween(text: string, other: string): Change[] {
  const changes: Change[] = [];
  const segments = markdownDiff(text, other, MOST_WORDS);
  let from = 0;
  for (const [index, { type, text: words }] of segments.entries()) {
    const [before, next] = [segments[index - 1], segments[index + 1]];
    const to = type === 'add' ? from : from + words.length;
    if (type === 'del') changes.push({ from, to, words: next?.type === 'add' ? next.text : '' });
    if (type === 'add' && before?.type !== 'del') changes.push({ from, to, words });
    from = to;
  }
  return changes;
}
