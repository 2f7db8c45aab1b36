/**
 * Draws a review into the note: what would go is struck out, what would come stands beside it, with buttons to take or leave
 * it. Where words can't show that, two texts stand beside each other, or the whole note gives way to them. Nothing of it
 * changes the note.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { hashText36 } from '@/domain/text-hash';
import { isNode } from '@/text/note-schema/note-types';
import { hasVisibleChange } from '@/text/spellcheck/editorial-hunks';
import { comparePanel, decisionCard, inlineInsertion, insertedBlock } from './assistant-diff-widgets';
import { documentPreview, documentPreviewKey } from './document-preview';
import { hunkDisplay } from '../hunk-display';
import { hunksDecidedWith, leadingHunks, visibleChangesOf } from '../hunk-groups';
import { textOfPassage } from '../passage';
import { type AssistantDiffState, type ReviewHunk, type ReviewProposal, reviewStateOf } from '../review-model';
import { actionBar, type Decision } from './review-controls';
import { isForControl, isForNote, isForNoteFromPreview } from './review-keys';

interface DrawnReview {
  readonly doc: Node;
  readonly decorations: DecorationSet;
}

const drawnReviews = new WeakMap<AssistantDiffState, DrawnReview>();

export function drawReview(editor: EditorState): DecorationSet {
  const { doc } = editor;
  const state = reviewStateOf(editor);
  if (!state || state.hunks.length === 0) return DecorationSet.empty;
  const known = drawnReviews.get(state);
  if (known?.doc === doc) return known.decorations;
  const preview = previewedProposal(doc, state);
  const decorations = DecorationSet.create(doc, preview ? drawPreview(doc, state, preview) : drawHunks(doc, state));
  drawnReviews.set(state, { doc, decorations });
  return decorations;
}

/** Takes the drawing along with an edit beside the changes. */
export function keepDrawing({ doc, mapping }: Transaction, before: AssistantDiffState, now: AssistantDiffState): void {
  const known = drawnReviews.get(before);
  if (known) drawnReviews.set(now, { doc, decorations: known.decorations.map(mapping, doc) });
}

/** The proposal that is read in place of the note, which is hidden then. */
export function previewedProposal(doc: Node, state: AssistantDiffState): ReviewProposal | null {
  const { hunks, review, viewMode } = state;
  if (!review || review.concurrent || hunks.length === 0 || hunks.some(({ conflict }) => conflict)) return null;
  const isStructural = viewMode !== 'inline' || hunks.some((hunk) => hunkDisplay(doc, hunk) === 'structural');
  return isStructural ? review : null;
}

function drawPreview(doc: Node, state: AssistantDiffState, review: ReviewProposal): Decoration[] {
  const preview = Decoration.widget(0, (view) => documentPreview(view, review, state), {
    key: documentPreviewKey(review, state.viewMode),
    side: -10,
    ignoreSelection: true,
    stopEvent: (event) => !isForNoteFromPreview(event),
  });
  const hidden: Decoration[] = [];
  doc.forEach((block, position) => {
    hidden.push(Decoration.node(position, position + block.nodeSize, { class: 'qv-diff-source-hidden' }));
  });
  return [preview, ...hidden];
}

interface ShownHunk {
  readonly doc: Node;
  readonly state: AssistantDiffState;
  readonly hunk: ReviewHunk;
  /** Carries the buttons of its group. */
  readonly isLeading: boolean;
}

function drawHunks(doc: Node, state: AssistantDiffState): Decoration[] {
  const { hunks, review } = state;
  const isPlanned = review?.reviewPlan && !review.concurrent && !hunks.some(({ conflict }) => conflict);
  const leading = leadingHunks(hunks);
  const draw = isPlanned ? drawPlanned : drawAlone;
  return hunks.filter(hasVisibleChange).flatMap((hunk) => draw({ doc, state, hunk, isLeading: leading.has(hunk) }));
}

/** A change of an organised proposal: each decision has a card that says what it is about. */
function drawPlanned(shown: ShownHunk): Decoration[] {
  const { doc, hunk, isLeading } = shown;
  if (hunkDisplay(doc, hunk) === 'block') return [drawBlock(shown)];
  const words = drawWords(shown, 'review-inner');
  const hasCard = isLeading && hunk.reviewGroup?.kind !== 'automatic';
  return hasCard ? [...words, drawDecision(shown, `qv-diff-${hunk.id}-decision`, decisionCard)] : words;
}

function drawAlone(shown: ShownHunk): Decoration[] {
  const { doc, state, hunk, isLeading } = shown;
  const { id, conflict, replacement } = hunk;
  if (conflict || replacement) return [drawDecision(shown, `qv-concurrent-${id}`, comparePanel)];
  const ownPanel = (kind: string) => (isLeading ? [drawDecision(shown, `qv-diff-${id}-${kind}`, comparePanel)] : []);
  if (state.viewMode === 'compare') return ownPanel('compare');
  const display = hunkDisplay(doc, hunk);
  if (display === 'block') return [drawBlock(shown)];
  if (display === 'structural') return ownPanel('structural');
  const words = drawWords(shown, 'inner');
  return isLeading ? [...words, drawActions(shown)] : words;
}

function drawWords({ doc, state, hunk }: ShownHunk, kind: 'inner' | 'review-inner'): Decoration[] {
  const { id } = hunk;
  const oldClass = state.viewMode === 'result' ? 'qv-diff-result-hidden' : 'qv-diff-del';
  return visibleChangesOf(hunk).flatMap((change, index) => {
    const { from, to, newText } = change;
    const look = { class: oldClass, role: 'deletion', 'data-hunk-id': id };
    const old = from < to ? [Decoration.inline(from, to, look)] : [];
    if (newText === '') return old;
    const key = keyOf(`qv-diff-${id}-${kind}-${index}`, newText);
    return [...old, inLine(to, 1, key, (view) => inlineInsertion(view, { hunk, doc, labels: state.labels }, change))];
  });
}

function drawActions(shown: ShownHunk): Decoration {
  const { hunk } = shown;
  const { decision, texts } = decisionOf(shown);
  const end = Math.max(...visibleChangesOf(hunk).map(({ to }) => to));
  const key = keyOf(`qv-diff-${hunk.id}-actions`, texts, hunk.reviewGroup?.title);
  return inLine(end, 2, key, (view) => actionBar(view, decision, { withGroupTitle: true }));
}

function drawBlock(shown: ShownHunk): Decoration {
  const { doc, hunk, isLeading } = shown;
  const { decision, texts } = decisionOf(shown);
  const key = keyOf(`qv-diff-${hunk.id}-block`, hunk.newText, isLeading && texts);
  return panel(anchorOf(doc, hunk), key, (view) => insertedBlock(view, decision, isLeading));
}

function drawDecision(
  shown: ShownHunk,
  name: string,
  draw: (view: EditorView, decision: Decision) => HTMLElement,
): Decoration {
  const { doc, hunk } = shown;
  const { decision, texts } = decisionOf(shown);
  const key = keyOf(name, texts, hunk.reviewGroup?.title, hunk.applyBlocked, hunk.replacement?.toJSON());
  return panel(anchorOf(doc, hunk), key, (view) => draw(view, decision));
}

/** What a change's buttons decide on, with the texts that they tell of. */
function decisionOf({ doc, state: { hunks: all, labels }, hunk }: ShownHunk) {
  const hunks = hunksDecidedWith(hunk, all);
  const texts = hunks.map((each) => [textOfPassage(doc, each), each.newText]);
  return { decision: { hunk, hunks, doc, labels }, texts };
}

/** The editor keeps an element while its key stays the same, also when another review uses the same ids. */
function keyOf(name: string, ...look: readonly unknown[]): string {
  return `${name}:${hashText36(JSON.stringify(look))}`;
}

type Draw = (view: EditorView) => HTMLElement;

/** Draws something among the words of a line. A press on it puts the caret beside it. */
function inLine(position: number, side: number, key: string, draw: Draw): Decoration {
  return Decoration.widget(position, draw, { key, side, stopEvent: isForControl });
}

/** Draws a panel between blocks. Its text can be selected, to copy it. */
function panel(position: number, key: string, draw: Draw): Decoration {
  const stopEvent = (event: Event) => !isForNote(event);
  return Decoration.widget(position, draw, { key, side: -2, ignoreSelection: true, stopEvent });
}

/** Where a panel stands: behind the block of the change, or behind the table around it. */
function anchorOf(doc: Node, { from, to }: ReviewHunk): number {
  const $to = doc.resolve(Math.min(to, doc.content.size));
  for (let depth = 1; depth <= $to.depth; depth += 1) {
    if (isNode($to.node(depth), 'table')) return $to.after(depth);
  }
  if (!$to.parent.isTextblock) return $to.pos;
  const isAtStart = from === to && $to.parentOffset === 0;
  return isAtStart ? $to.before() : $to.after();
}
