/** The block of a running meeting in its open note. It is no part of the note's text: it is neither saved nor undone. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';
import { TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import { noteTypes } from '@/text/note-schema/note-types';
import { findRecordingBlockPos } from '@/text/transcript/shots/extract';
import { type BlockPlace, placeForBlock, removeBlockAt } from './block-place';

export function findMeetingRecordingBlock({ state }: EditorView, recordingId: string): BlockPlace | null {
  const pos = findRecordingBlockPos(state.doc, recordingId);
  return pos === null ? null : { pos, size: state.doc.nodeAt(pos)?.nodeSize ?? 0 };
}

/** Gives its place, also when it was there before. Null when the note takes none. */
export function insertMeetingRecordingBlock(view: EditorView, position: number, recordingId: string): number | null {
  const present = findMeetingRecordingBlock(view, recordingId);
  if (present) return present.pos;
  const { doc, tr } = view.state;
  const { meeting_recording_block: type, paragraph } = noteTypes(view.state);
  const $wanted = doc.resolve(clamp(position, 0, doc.content.size));
  // In a list, a box or another transcript its own transcript couldn't stand.
  const place = $wanted.depth > 1 ? $wanted.after(1) : placeForBlock(doc, position, type);
  tr.insert(place, type.create({ recordingId }));
  // Somebody writes while they listen, above as well as below.
  if (place === 0) tr.insert(0, paragraph.create());
  if (tr.doc.lastChild?.type === type) tr.insert(tr.doc.content.size, paragraph.create());
  view.dispatch(tr.setMeta(TRANSIENT_ANCHOR_META, recordingId).setMeta('addToHistory', false).scrollIntoView());
  return findMeetingRecordingBlock(view, recordingId)?.pos ?? null;
}

/** Gives the position that the block had, or null when there was none or the note refused. */
export function removeMeetingRecordingBlock(view: EditorView, recordingId: string): number | null {
  const place = view.isDestroyed ? null : findMeetingRecordingBlock(view, recordingId);
  if (!place) return null;
  removeBlockAt(view, place, recordingId);
  return findMeetingRecordingBlock(view, recordingId) ? null : place.pos;
}
