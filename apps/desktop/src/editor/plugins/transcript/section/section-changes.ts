/** Changes of a section as a whole. Each is one transaction that undo takes back alone, and none is the person's own text. */
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { TRANSCRIPT_LINK_META } from '@/domain/transaction-meta';
import { isNode, type NoteAttributes, setAttributes } from '@/text/note-schema/note-types';
import { findAudioLinkParagraph } from '@/text/transcript/audio-link';
import { parseMeetingAudioMetadata } from '@/text/transcript/meeting-audio';

/** The text stays, and so does the recording; the two no longer belong together. */
export function unlinkTranscript(state: EditorState, position: number): Transaction | null {
  return endLink(state, position, { linked: false, unlinkedManual: true });
}

/** For a recording that was deleted for good. */
export function forgetRecording(state: EditorState, position: number): Transaction | null {
  return endLink(state, position, { linked: false, unlinkedManual: true, audioDeleted: true, meetingAudio: null });
}

function endLink(
  { doc, tr }: EditorState,
  position: number,
  values: Partial<NoteAttributes<'transcription_block'>>,
): Transaction | null {
  if (!isNode(doc.nodeAt(position), 'transcription_block')) return null;
  setAttributes(tr, position, 'transcription_block', values);
  const link = findAudioLinkParagraph(doc, position);
  if (link) tr.delete(link.from, link.to);
  return tr.setMeta(TRANSCRIPT_LINK_META, true);
}

/** For an address behind which there is no recording any more. What else a meeting has of its sound stays. */
export function dropRecordingAddress({ doc, tr }: EditorState, position: number): Transaction | null {
  const section = doc.nodeAt(position);
  if (!isNode(section, 'transcription_block')) return null;
  const audio = parseMeetingAudioMetadata(section.attrs.meetingAudio);
  const isAllGone = !audio || (audio.sessions.length === 0 && !audio.missingGaps);
  if (audio?.audioUrl) {
    const { audioUrl: _gone, ...meetingAudio } = audio;
    setAttributes(tr, position, 'transcription_block', { meetingAudio });
  }
  if (isAllGone && section.attrs.audioDeleted !== true) {
    setAttributes(tr, position, 'transcription_block', { linked: false, unlinkedManual: true, audioDeleted: true });
  }
  return tr.docChanged ? tr.setMeta(TRANSCRIPT_LINK_META, true) : null;
}
