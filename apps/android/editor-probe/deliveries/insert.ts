/**
 * Texts that the app writes into the open note. Each has an id and lands once, however often it is sent: the request that
 * brings the app the edit tells it the id, too.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { nonEmptyTextOr, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { asOwnStep, endComposition } from '@/editor/document/changes';
import type { SessionHandle } from '@/editor/session/session-handle';
import { isNode } from '@/text/note-schema/note-types';
import { deliveries, forgetDelivery, markDelivered } from '../bridge/deliveries';
import { flushDurableNote } from '../bridge/durability';
import { codeOf, sendEditorEvent } from '../bridge/events';
import { page } from '../page/state';
import { wordsBetween } from '../words-between';
import { deliveryPlaces, rememberPlace, withPlaces } from './places';
import { insertPlainText } from './plain-text';
import { replaceNoteIfUnchanged } from './reviewed-version';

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
      write(id, command, handle);
    } catch (failure) {
      forgetDelivery(id);
      throw failure;
    }
  }
  if (pending.has(id)) await flushDurableNote();
  if (isThere && pending.has(id)) throw new Error('durable_pending');
}

/** A failure leaves the note as it was. */
function write(id: string, command: UnknownRecord, handle: SessionHandle): void {
  const base = textOrNull(command['replace']);
  const text = nonEmptyTextOr(command['text'], '');
  const title = nonEmptyTextOr(command['title'], '');
  if (base !== null) replaceNoteIfUnchanged(handle, text, base);
  if (title) {
    page.title = title;
    sendEditorEvent('titleChanged', { title });
  }
  if (base !== null || title || text.trim() === '') return;

  const slot = nonEmptyTextOr(command['slot'], '');
  const isWritten =
    command['markdown'] === true
      ? insertMarkdown(handle, text, slot, nonEmptyTextOr(command['beforeBlock'], ''))
      : insertWords(handle, id, text, slot);
  if (!isWritten) throw new Error('insert_failed');
}

// Each answers whether the note changed.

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
    inserted: new Map(inserted).set(id, { from, to, text: wordsBetween(transaction.doc, from, to) }),
  }));
  return asOwnStep(view, () => view.dispatch(transaction));
}

function insertMarkdown({ view, insertMarkdownAt }: SessionHandle, text: string, slot: string, above: string): boolean {
  const { doc } = view.state;
  const section = above ? positionOfTranscript(doc, above) : null;
  const remembered = deliveryPlaces(view.state).slots.get(slot) ?? doc.content.size;
  const place = section === null ? behindBlock(doc, remembered) : doc.resolve(section + 1).before(1);
  // What comes next for the same place belongs behind this text, and not behind the block above it.
  if (slot && section === null) rememberPlace(view, slot, place);
  return asOwnStep(view, () => insertMarkdownAt(place, text));
}

function endOfText({ lastChild, content }: Node): number {
  return isNode(lastChild, 'paragraph') ? content.size - 1 : content.size;
}

function behindBlock(doc: Node, position: number): number {
  const $position = doc.resolve(position);
  return $position.depth === 0 ? position : $position.after(1);
}

function positionOfTranscript(doc: Node, blockId: string): number | null {
  let found: number | null = null;
  doc.descendants((node, position) => {
    if (isNode(node, 'transcription_block') && node.attrs.blockId === blockId) found ??= position;
    return found === null && !node.isTextblock;
  });
  return found;
}
