/**
 * Puts another text for the note on screen up for review: words that differ by themselves, and blocks that differ in more than words as
 * a whole.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { Transform } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { commonSubsequence, type DiffSpan, diffWords } from '@/domain/text-compare/text-diff';
import { collectTextSegments } from '@/text/note-text/text-segments';
import { sizeOfChildren } from '../../document/changed-ranges';
import { readNote } from '../../document/note-head';
import { isTypingArea } from '../../markdown/empty-lines';
import { applyTextMinimally } from './landing/minimal-text-apply';
import { type ReviewMarkdown, reviewMarkdownOf } from './landing/proposal-markdown';
import { type ReviewHunk, type ReviewMeta, type ReviewProposal, reviewStateOf, withReviewMeta } from './review-model';
import { translatedReviewLabels } from './view/translated-labels';

/**
 * Within this module the name hides the global Set.
 */
type Set = Extract<ReviewMeta, { kind: 'set' }>;

/** Both are whole note texts. Answers the changes that are on review now. */
export function propose(
  view: EditorView,
  original: string,
  proposed: string,
  adapt: (review: Set) => Set = (review) => review,
): readonly ReviewHunk[] {
  const [originalMarkdown, proposedMarkdown] = [readNote(original).body, readNote(proposed).body];
  const { doc, tr } = view.state;
  const markdown = reviewMarkdownOf(view.state);
  // Nothing has been dispatched yet, so the editor stays as it was.
  if (!markdown) throw new Error('This editor reviews no proposals.');
  const next = markdown.parseMarkdown(proposedMarkdown);
  const review: ReviewProposal = {
    originalText: collectTextSegments(doc).text,
    proposedText: collectTextSegments(next).text,
    originalMarkdown,
    proposedMarkdown,
    organizerError: null,
    warnings: [],
    concurrent: false,
    excludedHunks: 0,
  };
  const set: Set = { kind: 'set', hunks: hunksBetween(doc, next, markdown), review, labels: translatedReviewLabels() };
  view.dispatch(withReviewMeta(tr, adapt(set)));
  // Read back from the new state, since adapt may have changed the hunks; without a review state
  // the answer is empty.
  return reviewStateOf(view.state)?.hunks ?? [];
}

type Change = Omit<ReviewHunk, 'id' | 'stableId'>;

function hunksBetween(doc: Node, next: Node, { writeMarkdown }: ReviewMarkdown): ReviewHunk[] {
  // An empty last line for typing is no part of the note; left in, it would count as a deleted
  // block.
  const blocks = isTypingArea(doc.lastChild) ? doc.children.slice(0, -1) : doc.children;
  const changes: Change[] = [];
  let [from, nextFrom] = [0, 0];
  const kept = commonSubsequence(blocks.map(nameOf), next.children.map(nameOf));
  // Each pair names a block that both texts share, and the gap before it is compared. The added
  // last pair closes the gap behind the final shared block. With A B C against A X C, the only gap
  // that isn't empty sets B against X.
  for (const [to, nextTo] of [...kept, [blocks.length, next.childCount] as const]) {
    let at = sizeOfChildren(doc, 0, from);
    for (const [old, now] of inPairs(blocks.slice(from, to), next.children.slice(nextFrom, nextTo))) {
      const end = at + old.reduce((size, { nodeSize }) => size + nodeSize, 0);
      const changed = { from: at, to: end, newText: writeMarkdown(next.copy(Fragment.from(now))).trimEnd() };
      // An insertion has no old blocks, so wordChanges answers null and the whole change stands
      // with from equal to to.
      changes.push(...(wordChanges(doc, at, old, now) ?? [changed]));
      at = end;
    }
    // Steps over the shared block itself.
    [from, nextFrom] = [to + 1, nextTo + 1];
  }
  return changes.map((change, index) => {
    const id = `editorial-hunk-${index + 1}`;
    return { ...change, id, stableId: id };
  });
}

type Blocks = readonly Node[];

/** Blocks and what takes their place: one for one where each stays what it is, so that the person can decide on each by itself. */
function inPairs(old: Blocks, now: Blocks): readonly (readonly [old: Blocks, now: Blocks])[] {
  if (old.length + now.length === 0) return [];
  // Two paragraphs against two paragraphs give two pairs. A paragraph and a heading against two
  // paragraphs give a single pair with all four blocks.
  const areSame = old.length === now.length && old.every(({ type }, index) => type === now[index]?.type);
  return areSame ? old.map((block, index) => [[block], now.slice(index, index + 1)]) : [[old, now]];
}

/**
 * The JSON holds type, attributes, marks and content, so blocks with the same words but another
 * format get different names.
 */
function nameOf(block: Node): string {
  return JSON.stringify(block);
}

/** Null where the blocks differ in more than their words. */
function wordChanges(doc: Node, start: number, old: readonly Node[], next: readonly Node[]): Change[] | null {
  if (old.length !== next.length) return null;
  const changes: Change[] = [];
  // One past the start of the block, where its text begins. Adding nodeSize later keeps that
  // distance: a block at 10 with five letters has size 7, so 11 becomes 18.
  let at = start + 1;
  for (const [index, block] of old.entries()) {
    const target = next[index];
    const text = block.textContent;
    // Pictures and links between notes have no letters to compare.
    if (!target || !block.isTextblock || text.length !== block.content.size) return null;
    const own = changesOfBlock(at, text, target.textContent);
    // A trial on the unchanged document, begun anew for each block so that positions still fit.
    // Only if the word changes alone yield exactly the target are they used; a word that merely
    // became bold fails here, and the blocks are then replaced whole.
    const written = new Transform(doc);
    // From the last to the first, so that a change doesn't shift the positions of those still to
    // come.
    for (const { innerChanges = [] } of own.toReversed()) {
      for (const change of innerChanges.toReversed()) applyTextMinimally(written, change);
    }
    const result = written.doc.resolve(at).parent;
    if (nameOf(result) !== nameOf(target)) return null;
    changes.push(...own);
    at += block.nodeSize;
  }
  return changes;
}

function changesOfBlock(start: number, oldText: string, newText: string): Change[] {
  const spans = diffWords(oldText, newText, { exactWhitespace: true });
  // The first span of a group stands for the hunk; the others appear only among its innerChanges.
  const isFirst = ({ group }: DiffSpan, index: number) => group !== spans[index - 1]?.group;
  // Offsets in the text become document positions by adding start, which holds because wordChanges
  // lets through only blocks whose content is as long as their text. With start 11, offset 4 is
  // position 15.
  return spans.filter(isFirst).map(({ group, hunkStart, hunkEnd, hunkReplace }) => ({
    from: start + hunkStart,
    to: start + hunkEnd,
    newText: hunkReplace,
    innerChanges: spans
      .filter((span) => span.group === group)
      .map((span) => ({ from: start + span.start, to: start + span.end, newText: span.replace })),
  }));
}
