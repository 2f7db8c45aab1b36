/** Writes a changed text into the note word by word, so that the words that stay keep their formats. */
import type { Node } from '@milkdown/kit/prose/model';
import { canSplit, type Transform } from '@milkdown/kit/prose/transform';
import { diffWords } from '@/domain/text-compare/text-diff';
import type { TextRange } from '@/domain/text-ranges';
import { withoutConventionMarks } from '../../../schema/markdown-convention';
import type { ReviewInnerChange } from '../review-model';

export function applyTextMinimally(transform: Transform, change: ReviewInnerChange): void {
  const words = changedWords(transform.doc, change) ?? [change];
  for (const word of words.toReversed()) replaceWithText(transform, word);
}

/** From the last to the first, so that none moves the place of another. */
export function fromLastToFirst<Range extends TextRange>(ranges: readonly Range[]): Range[] {
  return ranges.toSorted((a, b) => a.from - b.from || a.to - b.to).toReversed();
}

/** Null where the passage is more than words in one line, or the words don't add up to the new text. */
function changedWords(document: Node, { from, to, newText }: ReviewInnerChange): ReviewInnerChange[] | null {
  const oldText = plainLine(document, { from, to });
  if (oldText === null || oldText.trim() === '' || newText.trim() === '' || newText.includes('\n')) return null;
  let end = 0;
  let rebuilt = '';
  const words = diffWords(oldText, newText, { exactWhitespace: true });
  for (const word of words) {
    rebuilt += oldText.slice(end, word.start) + word.replace;
    end = word.end;
  }
  if (rebuilt + oldText.slice(end) !== newText) return null;
  return words.map(({ start, end: wordEnd, replace }) => ({
    from: from + start,
    to: from + wordEnd,
    newText: replace,
  }));
}

/** The text of a range that holds nothing else, inside one textblock. */
function plainLine(document: Node, { from, to }: TextRange): string | null {
  const $from = document.resolve(from);
  if (!$from.parent.isTextblock || !$from.sameParent(document.resolve(to))) return null;
  const [start, end] = [$from.parentOffset, $from.parentOffset + to - from];
  let isPlain = true;
  $from.parent.nodesBetween(start, end, (node) => void (isPlain &&= node.isText));
  return isPlain ? $from.parent.textBetween(start, end) : null;
}

function replaceWithText(transform: Transform, { from, to, newText }: ReviewInnerChange): void {
  if (newText === '') {
    // A heading that goes doesn't leave its format to the paragraph behind it.
    if (from < to) transform.deleteRange(from, to);
    return;
  }
  const $from = transform.doc.resolve(from);
  const around = from < to ? (transform.doc.nodeAt(from)?.marks ?? []) : $from.marks();
  const marks = withoutConventionMarks(around);
  const { schema } = transform.doc.type;
  if (from < to) transform.delete(from, to);
  if ($from.parent.type.spec.code) {
    transform.insert(from, schema.text(newText));
    return;
  }

  let at = from;
  const write = (text: string) => {
    if (text === '') return;
    transform.insert(at, schema.text(text, marks));
    at += text.length;
  };
  newText.split('\n').forEach((line, index) => {
    if (index > 0 && canSplit(transform.doc, at)) {
      transform.split(at);
      at += 2;
    } else if (index > 0) {
      write(' ');
    }
    write(line);
  });
}
