/**
 * Puts a new section in the place of one that somebody may be writing in. It is made from the text as it stands at that moment, in one
 * step that undo takes back, and the caret stays with the words around it.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { TRANSCRIPT_LINK_META } from '@/domain/transaction-meta';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '@/recordings/translate';
import { isNode, type NoteAttributes } from '@/text/note-schema/note-types';
import { type MeetingAudioMetadata, parseMeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { sizeOfChildren } from '../../../../document/changed-ranges';
import { applyBesideTyping, updateAttributes } from '../../../../document/changes';
import { wordTaken } from '../../../upkeep-plugin';
import { isTranscriptBlockLinked } from '../../transcript-link-rule';
import type { ShownSection } from '../shown-section';

/**
 * Gives the new section. Rejects, and changes nothing, once the section is gone, locked, or no longer linked to its recording.
 * `isRecord` is for what the app keeps there for itself: undo passes over it.
 */
export async function replaceTranscriptBlockGuarded(
  section: ShownSection,
  transform: (block: Node) => Node,
  { isRecord = false } = {},
): Promise<Node> {
  const { editor } = section;
  await wordTaken(editor);
  const { block, position } = freshLinkedBlock(section);
  const next = transform(withAttributes(block, { linked: true }));
  if (next.eq(block)) return next;
  const replace = (state: EditorState) => replaceSection(state, position, next);
  if (isRecord) editor.dispatch(replace(editor.state).setMeta('addToHistory', false));
  else applyBesideTyping(editor, replace);
  // Whoever guards the note may refuse the change.
  if (!editor.state.doc.nodeAt(position)?.eq(next)) throw interrupted();
  return next;
}

function freshLinkedBlock({ editor, node, position, isGone }: ShownSection): {
  readonly block: Node;
  readonly position: number;
} {
  const place = isGone() || !editor.editable ? undefined : position();
  const block = place === undefined ? null : editor.state.doc.nodeAt(place);
  const isOwn = isNode(block, 'transcription_block') && block.attrs.blockId === node().attrs.blockId;
  if (place === undefined || !isOwn || !isTranscriptBlockLinked(editor.state, place, block)) throw interrupted();
  return { block, position: place };
}

function interrupted(): PersonFacingError {
  return new PersonFacingError(translateNow('editor.meeting.separateInterrupted'));
}

/** The block with these changes of what it knows of its sound. */
export function withMeetingAudio(block: Node, change: (audio: MeetingAudioMetadata) => MeetingAudioMetadata): Node {
  const audio = parseMeetingAudioMetadata(block.attrs['meetingAudio']) ?? { sessions: [] };
  // What is undefined there isn't part of the record.
  return withAttributes(block, { meetingAudio: parseMeetingAudioMetadata(change(audio)) });
}

function withAttributes(block: Node, values: Partial<NoteAttributes<'transcription_block'>>): Node {
  return block.type.create({ ...block.attrs, ...values }, block.content, block.marks);
}

/** The transaction that does it: only children that differ are written anew. */
export function replaceSection({ doc, tr, selection }: EditorState, position: number, next: Node): Transaction {
  const old = doc.nodeAt(position);
  if (!old) return tr;
  const first = sameChildren(old.children, next.children);
  const last = sameChildren(old.children.slice(first).reverse(), next.children.slice(first).reverse());
  const start = position + 1;
  const from = start + sizeOfChildren(old, 0, first);
  const to = start + sizeOfChildren(old, 0, old.childCount - last);
  const children = next.children.slice(first, next.childCount - last);
  if (from < to || children.length > 0) tr.replaceWith(from, to, children);
  updateAttributes(tr, position, old, next.attrs);

  const isTouched = (place: number) => place > from && place < to;
  const follow = (place: number) =>
    isTouched(place) ? start + placeInNext(old, next, place - start) : tr.mapping.map(place);
  if (isTouched(selection.anchor) || isTouched(selection.head)) {
    tr.setSelection(
      TextSelection.between(tr.doc.resolve(follow(selection.anchor)), tr.doc.resolve(follow(selection.head))),
    );
  }
  return tr.setMeta(TRANSCRIPT_LINK_META, true);
}

/** How many are the same at the start of both. */
function sameChildren(old: readonly Node[], next: readonly Node[]): number {
  const different = old.findIndex((child, index) => child !== next[index]);
  return different < 0 ? old.length : different;
}

/** Where the text at a place of the old section stands in the new one. Both places are counted from the first child. */
function placeInNext(old: Node, next: Node, place: number): number {
  const caret = old.resolve(place);
  const index = caret.index(0);
  const child = old.child(index);
  const same = next.children.findIndex(
    (other) => other === child || (child.childCount > 0 && other.content === child.content),
  );
  if (same >= 0) return sizeOfChildren(next, 0, same) + place - sizeOfChildren(old, 0, index);

  // The turn was divided. Its letters are all there; blanks may have gone where it was cut.
  const before = textOf(old, 0, place);
  const isAtStart = caret.parentOffset === 0;
  let letters = before.replace(/\s/g, '').length + (isAtStart ? 1 : 0);
  let found = 0;
  next.descendants((node, at) => {
    if (letters === 0) return false;
    for (const { index: own } of (node.text ?? '').matchAll(/\S/g)) {
      letters -= 1;
      found = at + own + 1;
      if (letters === 0) break;
    }
    return true;
  });
  if (isAtStart && letters === 0) return found - 1;
  const blanks = before.length - before.trimEnd().length;
  const behind = textOf(next, found, Math.min(found + blanks, next.content.size));
  return found + (behind.length - behind.trimStart().length);
}

function textOf(section: Node, from: number, to: number): string {
  return section.textBetween(from, to, '', '\n');
}
