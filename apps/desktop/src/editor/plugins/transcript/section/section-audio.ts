/** What is known of a section's recording: whether there is one, where it is, and whether it can be deleted. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { nonEmptyTextOr } from '@/domain/unknown-value';
import { openLocalMeetingPlayback } from '@/recordings/playback/local-meeting-playback';
import { isServerAudioGone, isServerAudioUrl, parseTranscriptAudioUrl } from '@/recordings/playback/server-audio';
import { type MeetingAudioMetadata, parseMeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { type TranscriptAudio, transcriptAudioProviderFor } from './audio-providers';
import type { SectionNode } from './shown-section';

export function meetingAudioOf({ attrs }: SectionNode): MeetingAudioMetadata | null {
  return parseMeetingAudioMetadata(attrs.meetingAudio);
}

export function blockIdOf({ attrs }: SectionNode): string | undefined {
  return nonEmptyTextOr(attrs.blockId, '') || undefined;
}

/** The address of the recording as the note knows it, or else the host. */
export function audioUrlOf(editor: EditorView, section: SectionNode): string | undefined {
  return meetingAudioOf(section)?.audioUrl ?? transcriptAudioProviderFor(editor)?.get(blockIdOf(section))?.audioUrl;
}

export function hasTranscriptRecording(editor: EditorView, section: SectionNode): boolean {
  if (section.attrs.audioDeleted === true) return false;
  const audio = meetingAudioOf(section);
  if (audio && audio.sessions.length > 0) return true;
  const url = audioUrlOf(editor, section);
  if (url) return !isServerAudioGone(url);
  // Where nobody knows better, the recording is looked for when it is to be played.
  return !audio && !transcriptAudioProviderFor(editor);
}

/** The address of the recording that the server keeps, if it can be deleted there. */
export function deletableServerAudio(editor: EditorView, section: SectionNode): string | null {
  const url = section.attrs.audioDeleted === true ? undefined : audioUrlOf(editor, section);
  return url && isServerAudioUrl(url) ? url : null;
}

/** Finds a section's recording to play; null without one, or when another account signed in meanwhile. */
export async function resolveBlockAudio(editor: EditorView, section: SectionNode): Promise<TranscriptAudio | null> {
  const audio = meetingAudioOf(section);
  const sessions = audio?.sessions ?? [];
  if (audio?.audioUrl && !isServerAudioGone(audio.audioUrl)) return { audioUrl: audio.audioUrl };
  const kept = transcriptAudioProviderFor(editor)?.get(blockIdOf(section));
  if (kept?.audioUrl && !(sessions.length > 0 && isServerAudioGone(kept.audioUrl))) return kept;
  return sessions.length > 0 ? openLocalMeetingPlayback(sessions) : null;
}

/** The account whose recording this is on the server. */
export function transcriptAudioOwnerId(url: string): string | null {
  return parseTranscriptAudioUrl(url)?.path.split('/')[0] || null;
}
