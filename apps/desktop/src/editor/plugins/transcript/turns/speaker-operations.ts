/** A speaker's id names them within one section of a note only. What is done to a speaker stays in that section. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isServerAudioGone } from '@/recordings/playback/server-audio';
import { isNode, type NoteNode, setAttributes } from '@/text/note-schema/note-types';
import type { MeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { applyAsOwnStep } from '../../../document/changes';
import { depthAround } from '../../../document/depth-around';
import { audioUrlOf, blockIdOf, meetingAudioOf } from '../section/section-audio';
import { provenanceOf } from '../section/section-source';
import { isTranscriptBlockLinked } from '../transcript-link-rule';

/** The innermost section around a position, or null. The place right before a turn is in that turn's section. */
export function enclosingTranscriptionBlock(
  doc: Node,
  position: number,
): { readonly pos: number; readonly size: number } | null {
  if (position < 0 || position > doc.content.size) return null;
  const place = doc.resolve(position);
  const depth = depthAround(place, (node) => isNode(node, 'transcription_block'));
  return depth > 0 ? { pos: place.before(depth), size: place.node(depth).nodeSize } : null;
}

/** Positions of a speaker's turns: of those in the section around a place or, outside of every section, of those beside them. */
export function turnsOfSpeaker(doc: Node, speakerId: unknown, position: number): number[] {
  const section = enclosingTranscriptionBlock(doc, position);
  const { pos, size } = section ?? { pos: 0, size: doc.content.size };
  const turns: number[] = [];
  doc.nodesBetween(pos, pos + size, (node, place) => {
    if (isNode(node, 'transcript_turn') && node.attrs.speakerId === speakerId) turns.push(place);
    return !node.isTextblock && (section !== null || !isNode(node, 'transcription_block'));
  });
  return turns;
}

/** Gives a speaker another name in all turns that `turnsOfSpeaker` finds. Undo takes that back at once. */
export function renameSpeakerInBlock(view: EditorView, speakerId: string, newName: string, position: number): void {
  const name = newName.trim();
  if (!name || !speakerId) return;
  applyAsOwnStep(view, ({ doc, tr }) => {
    for (const turn of turnsOfSpeaker(doc, speakerId, position)) {
      if (doc.nodeAt(turn)?.attrs['name'] !== name) setAttributes(tr, turn, 'transcript_turn', { name });
    }
    return tr.docChanged ? tr : null;
  });
}

/** The sound with which a meeting's speakers can be told apart. Null where that is done already, or can't be done now. */
export function speakerSeparationTarget(
  view: EditorView,
  section: NoteNode<'transcription_block'>,
  position: number | undefined,
): { readonly audio: MeetingAudioMetadata; readonly remoteAudioUrl?: string } | null {
  const audio = meetingAudioOf(section);
  const isMeeting = audio !== null || provenanceOf(section)?.source_type === 'meeting';
  if (!isMeeting || !blockIdOf(section) || audio?.separated || position === undefined || !view.editable) return null;
  if (!isTranscriptBlockLinked(view.state, position, section)) return null;
  const url = audioUrlOf(view, section);
  const hasSound = (audio && audio.sessions.length > 0) || (url && !isServerAudioGone(url));
  return hasSound ? { audio: audio ?? { sessions: [] }, ...(url && { remoteAudioUrl: url }) } : null;
}
