/**
 * Puts a finished transcript into a note that is open. The answer is true once the note holds the section for good: one
 * that is there already isn't put in again.
 */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';
import { PRESERVE_SCROLL_META, TRANSCRIPT_REPLACEMENT_META } from '@/domain/transaction-meta';
import { isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { transcriptPublicationOf } from './publications';
import type { PlainSectionInput, TurnSectionInput } from './section-markdown';
import { extractMeetingShots } from './shots/extract';
import { withShotsInterleaved } from './shots/timeline';
import { buildPlainTranscriptBlockNode, buildTranscriptBlockNode } from './section-nodes';

/** The screenshots of that recording move from the note in between the turns, which begin anew at their moments. */
export function insertTranscriptTurnsBlock(
  view: EditorView,
  position: number,
  section: TurnSectionInput,
  recordingId?: string,
): Promise<boolean> {
  return insertSection(view, position, buildTranscriptBlockNode(view.state.schema, section), recordingId);
}

export function insertPlainTranscriptBlock(
  view: EditorView,
  position: number,
  section: PlainSectionInput,
): Promise<boolean> {
  return insertSection(view, position, buildPlainTranscriptBlockNode(view.state.schema, section));
}

/** The last section put into each note: the host may not keep it yet when it is delivered again. */
const underway = new WeakMap<EditorView, Promise<boolean>>();

async function insertSection(
  view: EditorView,
  position: number,
  section: Node | null,
  recordingId?: string,
): Promise<boolean> {
  if (!section) return false;
  const transaction = placeTranscriptBlock(view, position, section, recordingId);
  const publication = transaction ? transcriptPublicationOf(transaction) : underway.get(view);
  if (publication) underway.set(view, publication);
  return isTranscriptPresent(view.state.doc, section) && ((await publication) ?? true);
}

/** Null when the section is in the note already. */
export function placeTranscriptBlock(
  view: EditorView,
  position: number,
  section: Node,
  recordingId?: string,
): Transaction | null {
  const { doc, tr } = view.state;
  if (section.attrs['blockId'] && isTranscriptPresent(doc, section)) return null;
  const shots = recordingId === undefined ? [] : extractMeetingShots(tr, recordingId);
  const place = tr.mapping.map(clamp(position, 0, doc.content.size));
  const line = isLineBehind(tr.doc, place) ? [] : [noteTypes(view.state).paragraph.create()];
  const blocks = Fragment.from([withShotsInterleaved(section, shots), ...line]);
  const isSeen = isInSight(view, position);
  const transaction = tr
    .replace(startWithPlaceAbove(tr, place), place, new Slice(blocks, 0, 0))
    .setMeta(TRANSCRIPT_REPLACEMENT_META, true);
  // The person sees the transcript come in the place of the recording. The caret may be far away.
  if (recordingId === undefined) transaction.scrollIntoView();
  else transaction.setMeta(PRESERVE_SCROLL_META, isSeen);
  view.dispatch(transaction);
  return transaction;
}

function isInSight(view: EditorView, position: number): boolean {
  const block = view.nodeDOM(position);
  const { top, bottom } = block instanceof Element ? block.getBoundingClientRect() : new DOMRect();
  return bottom > 0 && top < window.innerHeight;
}

/**
 * Where the block of work under way at this position begins, together with the empty line above it at the note's start. That is there
 * to write on, and would stay behind as a part of the text. The line that holds the caret is the person's own.
 */
export function startWithPlaceAbove({ doc, selection }: Transaction, position: number): number {
  const { firstChild } = doc;
  const isAbove = isNode(firstChild, 'paragraph') && firstChild.childCount === 0 && position === firstChild.nodeSize;
  const isLeft = selection.from > position && isLiveCaptureBlock(doc.nodeAt(position));
  return isAbove && isLeft ? 0 : position;
}

/** Whether there is an empty line to write on already, behind the block whose place the transcript takes. */
function isLineBehind(document: Node, position: number): boolean {
  const { nodeAfter } = document.resolve(position);
  if (nodeAfter && isLiveCaptureBlock(nodeAfter)) return isLineBehind(document, position + nodeAfter.nodeSize);
  return isNode(nodeAfter, 'paragraph') && nodeAfter.childCount === 0;
}

/** Sections are told apart by their ids, and by all that they say when they have none. */
function isTranscriptPresent(document: Node, section: Node): boolean {
  const { blockId } = section.attrs;
  return blockId ? hasTranscriptBlock(document, String(blockId)) : hasBlock(document, (node) => node.eq(section));
}

export function hasTranscriptBlock(document: Node, blockId: string): boolean {
  return hasBlock(document, (node) => isNode(node, 'transcription_block') && node.attrs['blockId'] === blockId);
}

function hasBlock(document: Node, isMeant: (node: Node) => boolean): boolean {
  let isPresent = false;
  document.descendants((node) => {
    isPresent ||= isMeant(node);
    return !isPresent && !node.isTextblock;
  });
  return isPresent;
}
