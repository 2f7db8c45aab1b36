/**
 * Puts a finished transcript into a note that is open. The answer is true once the note holds the section for good: one
 * that is there already isn't put in again.
 */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';
import { TRANSCRIPT_REPLACEMENT_META } from '@/domain/transaction-meta';
import { noteTypes } from '@/text/note-schema/note-types';
import { transcriptPublicationOf } from './publications';
import type { PlainSectionInput, TurnSectionInput } from './section-markdown';
import { buildPlainTranscriptBlockNode, buildTranscriptBlockNode } from './section-nodes';

export function insertTranscriptTurnsBlock(
  view: EditorView,
  position: number,
  section: TurnSectionInput,
): Promise<boolean> {
  return insertSection(view, position, buildTranscriptBlockNode(view.state.schema, section));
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

async function insertSection(view: EditorView, position: number, section: Node | null): Promise<boolean> {
  if (!section) return false;
  const transaction = placeTranscriptBlock(view, position, section);
  const publication = transaction ? transcriptPublicationOf(transaction) : underway.get(view);
  if (publication) underway.set(view, publication);
  return isTranscriptPresent(view.state.doc, section) && ((await publication) ?? true);
}

/** Null when the section is in the note already. */
export function placeTranscriptBlock(view: EditorView, position: number, section: Node): Transaction | null {
  const { doc, tr } = view.state;
  if (section.attrs['blockId'] && isTranscriptPresent(doc, section)) return null;
  const place = clamp(position, 0, doc.content.size);
  const blocks = Fragment.from([section, noteTypes(view.state).paragraph.create()]);
  const transaction = tr
    .replace(place, place, new Slice(blocks, 0, 0))
    .setMeta(TRANSCRIPT_REPLACEMENT_META, true)
    .scrollIntoView();
  view.dispatch(transaction);
  return transaction;
}

/** Sections are told apart by their ids, and by all that they say when they have none. */
function isTranscriptPresent(document: Node, section: Node): boolean {
  const { blockId } = section.attrs;
  let isPresent = false;
  document.descendants((node) => {
    if (node.type === section.type) isPresent ||= blockId ? node.attrs['blockId'] === blockId : node.eq(section);
    return !isPresent && !node.isTextblock;
  });
  return isPresent;
}
