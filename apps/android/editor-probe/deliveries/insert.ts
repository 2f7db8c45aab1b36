/**
 * Texts that the app writes into the open note. Each has an id and lands once, however often it is sent: the request that
 * brings the app the edit tells it the id, too.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isRecord, nonEmptyTextOr, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { applyBesideTyping, asOwnStep, endComposition } from '@/editor/document/changes';
import type { SessionHandle } from '@/editor/session/session-handle';
import { isNode } from '@/text/note-schema/note-types';
import { findAudioLinkParagraph } from '@/text/transcript/audio-link';
import type { BlockGroup } from '../blocks/groups';
import { groupWithBlock } from '../blocks/move-group';
import { deliveries, forgetDelivery, markDelivered } from '../bridge/deliveries';
import { flushDurableNote } from '../bridge/durability';
import { codeOf, sendEditorEvent } from '../bridge/events';
import { page } from '../page/state';
import { transcriptSectionWithId } from '../transcripts';
import { wordsBetween } from '@/editor/document/words-in-place';
import { deliveryPlaces, rememberPlace, withPlaces } from './places';
import { insertPlainText } from './plain-text';
import { replaceNoteIfUnchanged } from './reviewed-version';
import { insertTranscript } from './transcript';

const underway = new Map<string, Promise<void>>();

/** Every command is answered, also one that comes again while its text is on the way. */
export async function insertDelivery(command: UnknownRecord, handle: SessionHandle): Promise<void> {
  const deliveryId = String(command['deliveryId']);
  const delivery = underway.get(deliveryId) ?? deliver(deliveryId, command, handle);
  underway.set(deliveryId, delivery);
  try {
    await delivery;
    sendEditorEvent('inserted', { deliveryId });
  } catch (failure) {
    sendEditorEvent('inserted', { deliveryId, error: codeOf(failure, 'insert_failed') });
  } finally {
    underway.delete(deliveryId);
  }
}

async function deliver(id: string, command: UnknownRecord, handle: SessionHandle): Promise<void> {
  const { delivered, pending } = deliveries;
  const isThere = delivered.has(id);
  if (!isThere) {
    markDelivered([id]);
    try {
      await write(id, command, handle);
    } catch (failure) {
      forgetDelivery(id);
      throw failure;
    }
  }
  if (pending.has(id)) await flushDurableNote();
  if (isThere && pending.has(id)) throw new Error('durable_pending');
}

/** A failure leaves the note as it was. */
async function write(id: string, command: UnknownRecord, handle: SessionHandle): Promise<void> {
  const base = textOrNull(command['replace']);
  const text = nonEmptyTextOr(command['text'], '');
  const title = nonEmptyTextOr(command['title'], '');
  if (base !== null) replaceNoteIfUnchanged(handle, text, base);
  if (title) {
    page.title = title;
    sendEditorEvent('titleChanged', { title });
  }
  const isWritten = base !== null || title !== '' || (await insertText(id, text, command, handle));
  if (!isWritten) throw new Error('insert_failed');
}

/** Answers false for a text that the note didn't take. */
async function insertText(
  id: string,
  text: string,
  { block, markdown, beforeBlock, slot: given }: UnknownRecord,
  handle: SessionHandle,
): Promise<boolean> {
  const slot = nonEmptyTextOr(given, '');
  if (isRecord(block)) return insertTranscript(handle.view, takePlaceBetweenBlocks(handle.view, slot), block);
  if (text.trim() === '') return true;
  if (markdown === true) return insertMarkdown(handle, text, slot, nonEmptyTextOr(beforeBlock, ''));
  return insertWords(handle, id, text, slot);
}

function insertWords({ view }: SessionHandle, id: string, text: string, slot: string): boolean {
  const placeIn = ({ doc }: { readonly doc: Node }) => deliveryPlaces(view.state).slots.get(slot) ?? endOfText(doc);
  // A keyboard would write the whole word once more into a line that changed under it.
  const isInLine = view.state.doc.resolve(placeIn(view.state)).sameParent(view.state.selection.$head);
  if (view.composing && isInLine) endComposition(view);

  const from = placeIn(view.state);
  const transaction = insertPlainText(view.state, from, text);
  if (!transaction) return false;
  const to = transaction.mapping.map(from);
  withPlaces(transaction, ({ slots, inserted }) => ({
    slots: slot ? new Map(slots).set(slot, to) : slots,
    inserted: new Map(inserted).set(id, { from, to, text: wordsBetween(transaction.doc, { from, to }) }),
  }));
  return applyBesideTyping(view, () => transaction);
}

function insertMarkdown(handle: SessionHandle, text: string, slot: string, above: string): boolean {
  const { view } = handle;
  const { doc } = view.state;
  const section = above ? transcriptSectionWithId(view.state, above) : null;
  const place = section ? groupAt(doc, section.pos).from : takePlaceBetweenBlocks(view, slot);
  return asOwnStep(view, () => handle.insertMarkdownAt(place, text));
}

/**
 * The place behind the block that was remembered, or the note's end. The next text for the same place goes behind this
 * one.
 */
function takePlaceBetweenBlocks(view: EditorView, slot: string): number {
  const { doc } = view.state;
  const $place = doc.resolve(deliveryPlaces(view.state).slots.get(slot) ?? doc.content.size);
  // Below a transcript its recording belongs to it.
  const recording = $place.depth > 0 ? findAudioLinkParagraph(doc, $place.before(1)) : null;
  const place = recording?.to ?? ($place.depth === 0 ? $place.pos : groupAt(doc, $place.pos).to);
  if (slot) rememberPlace(view, slot, place);
  return place;
}

function groupAt(doc: Node, position: number): BlockGroup {
  return groupWithBlock(doc, doc.resolve(position).index(0)).moving;
}

function endOfText({ lastChild, content }: Node): number {
  return isNode(lastChild, 'paragraph') ? content.size - 1 : content.size;
}
