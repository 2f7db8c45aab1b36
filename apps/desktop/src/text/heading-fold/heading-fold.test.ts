/*
 * Checks which sibling blocks a folded heading hides and how its stored size follows edits and
 * pastes. Short text marks are turned into ProseMirror documents, and the results are compared as
 * child indexes, positions or sizes. Positions count tokens, so a one-letter paragraph or heading
 * takes 3 and a blockquote adds one on either side. Edits run on a Transform, which leaves the
 * starting note unchanged, so one note can serve several cases.
 */
import { foldSchema as schema } from '@dev/testing/fold-schema';
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import { Transform } from '@milkdown/kit/prose/transform';
import { expect, test } from 'vitest';
import {
  foldRangeAt,
  foldedChildIndexes,
  foldedRanges,
  holdsLiveCaptureBlock,
  isCollapsedHeading,
  unfoldHeadingAt,
  unfoldOverlapping,
} from './ranges';
import { clampSliceFoldSizes, remapFoldSizes, syncFoldSize } from './sizes';

/** "#" is a heading, "#+" a folded one, "#+2" one that hides two blocks at most; other texts are paragraphs. */
function blocks(...lines: (string | Node)[]): Node[] {
  return lines.map((line) => {
    if (typeof line !== 'string') return line;
    const [, marks, fold, size] = /^(#+)(\+?)(\d*)/.exec(line) ?? [];
    if (!marks) return schema.node('paragraph', null, schema.text(line));
    // Without digits the size is null and the fold runs to the end of its section; "#+0" still
    // gives 0, since the text "0" is truthy.
    const attrs = { level: marks.length, collapsed: fold === '+', foldSize: size ? Number(size) : null };
    return schema.node('heading', attrs, schema.text('H'));
  });
}

const doc = (...lines: (string | Node)[]): Node => schema.node('doc', null, blocks(...lines));
const quote = (...lines: string[]): Node => schema.node('blockquote', null, blocks(...lines));
const hidden = (...lines: (string | Node)[]): Set<number> => foldedChildIndexes(doc(...lines));

test('a fold ends at its size, at the next heading of its rank, or with its parent', () => {
  expect(hidden('#+', 'a', '##', 'b', '#', 'c')).toEqual(new Set([1, 2, 3]));
  expect(hidden('##+', 'a', '#', 'b')).toEqual(new Set([1]));
  expect(hidden('#+2', 'a', 'b', 'c')).toEqual(new Set([1, 2]));
  // The 9 is only an upper limit: the next heading of rank 1 ends the fold after one block, and a
  // size of 0 hides nothing.
  expect(hidden('#+9', 'a', '#+0', 'b')).toEqual(new Set([1]));
  // The first fold covers just index 1, but the folded heading there still hides 2 and 3, so the
  // result is the union of both.
  expect(hidden('#+1', '##+', 'a', 'b')).toEqual(new Set([1, 2, 3]));
  expect(hidden('#', 'a')).toEqual(new Set([]));
});

test('the comments around a desktop block on the phone count for nothing, and stay with their block', () => {
  const [start, end] = ['start', 'end'].map((side) =>
    schema.node('html_comment', { value: `<!--qv-android-source-${side}:1-->` }),
  ) as [Node, Node];
  expect(hidden('#+1', start, 'a', end, 'b')).toEqual(new Set([1, 2, 3]));
  // The size is used up at "a", so the start marker stays visible along with the block it
  // introduces.
  expect(hidden('#+1', 'a', start, 'b', end)).toEqual(new Set([1]));
  // The section stops at the heading at index 3, and the end then steps back over the start marker
  // at index 2.
  expect(hidden('#+', 'a', start, '#', end)).toEqual(new Set([1]));
  expect(hidden(start, '#+1', end, 'a', 'b')).toEqual(new Set([2, 3]));

  const folding = new Transform(doc('#+', start, 'a', end, 'b', '#'));
  syncFoldSize(folding, 0);
  expect(folding.doc.firstChild?.attrs['foldSize']).toBe(2);
});

test('folds are found at every depth, and opened where a change would stay hidden', () => {
  // The quote opens at 7, so its heading stands at 8 and "cd" fills 11 to 15.
  const note = doc('#+1', 'ab', quote('##+', 'cd'), 'ef');
  const folds = foldedRanges(note);
  expect(folds).toEqual([
    { pos: 0, from: 3, to: 7 },
    { pos: 8, from: 11, to: 15 },
  ]);
  expect(foldRangeAt(note, 8)).toEqual(folds[1]);
  expect([3, -1, 999].map((pos) => foldRangeAt(note, pos))).toEqual([null, null, null]);

  const opened = (from: number, to: number): number[] => {
    const change = new Transform(note);
    const any = unfoldOverlapping(change, [{ from, to }]);
    const left = foldedRanges(change.doc).map(({ pos }) => pos);
    // With two folds in the note, fewer than two left means that at least one was opened.
    expect(any).toBe(left.length < 2);
    return [0, 8].filter((pos) => !left.includes(pos));
  };
  expect(opened(5, 5)).toEqual([0]);
  // An empty range on the edge of a fold, here 3, hides nothing, so both folds stay closed.
  expect(opened(3, 3)).toEqual([]);
  expect(opened(0, 3)).toEqual([]);
  // The range 6 to 12 cuts into 3 to 7 and into 11 to 15, so both open.
  expect(opened(6, 12)).toEqual([0, 8]);

  const change = new Transform(doc('#+1', 'a'));
  unfoldHeadingAt(change, 3);
  unfoldHeadingAt(change, 99);
  expect(change.docChanged).toBe(false);
  unfoldHeadingAt(change, 0);
  expect(change.doc.firstChild?.attrs).toMatchObject({ collapsed: false, foldSize: null });
});

test('a fold grows and shrinks with the blocks inside it, and ends with its heading', () => {
  const note = doc('#+2', 'a', 'b', 'c', '#', 'd');
  const folds = foldedRanges(note);
  const sizeAfter = (edit: (change: Transform) => unknown): number | undefined => {
    const change = new Transform(note);
    edit(change);
    // The old ranges are carried through the mapping and the blocks counted anew; the stored
    // foldSize isn't rewritten here.
    return remapFoldSizes(folds, change.mapping, change.doc).get(0);
  };
  // The heading takes 0 to 3, "a" 3 to 6, "b" 6 to 9, "c" 9 to 12.
  expect(sizeAfter((change) => change.insert(6, blocks('new')))).toBe(3);
  // Position 9 is the end of the fold and maps with a bias to the left, so the new block lands
  // behind it.
  expect(sizeAfter((change) => change.insert(9, blocks('new')))).toBe(2);
  expect(sizeAfter((change) => change.delete(3, 6))).toBe(1);
  expect(sizeAfter((change) => change.insert(6, blocks('#')))).toBe(1);
  // Joining removes the boundary at 3 where the hidden blocks began, so the fold gets no entry.
  expect(sizeAfter((change) => change.join(3))).toBeUndefined();
  expect(sizeAfter((change) => change.delete(0, 3))).toBeUndefined();

  const moved = new Transform(note).insert(0, blocks('xyz'));
  expect([...remapFoldSizes(folds, moved.mapping, moved.doc)]).toEqual([[5, 2]]);
});

test('a pasted fold hides only what was pasted with it', () => {
  const paste = (...lines: (string | Node)[]): Slice => new Slice(Fragment.from(blocks(...lines)), 0, 1);
  const sizes = (slice: Slice): unknown[] => {
    const found: unknown[] = [];
    clampSliceFoldSizes(slice).content.descendants((node) => {
      if (isCollapsedHeading(node)) found.push(node.attrs['foldSize']);
    });
    return found;
  };
  expect(sizes(paste('#+9', 'a', 'b'))).toEqual([2]);
  // Each fold is limited by its own siblings: the one in the quote has one block below it, the
  // last one none.
  expect(sizes(paste('a', quote('#+', 'b'), '#+1'))).toEqual([1, 0]);
  const fitting = paste('#+1', 'a', 'b');
  // Identity matters here: a slice whose folds all fit is handed back without being rebuilt.
  expect(clampSliceFoldSizes(fitting)).toBe(fitting);
});

test('a block that holds a running recording is known at any depth', () => {
  const recording = schema.node('processing_block');
  expect(holdsLiveCaptureBlock(schema.node('blockquote', null, [quote('a'), recording]))).toBe(true);
  expect(holdsLiveCaptureBlock(quote('a'))).toBe(false);
});
