/** Makes of the words of a meeting what stands in its note and beside it: the turns of the speakers, the section and its record. */
import {
  makeTranscriptId,
  meetingProvenance,
  type TranscriptionProvenance,
} from '@/domain/sound/transcription-provenance';
import { rememberMeetingNextSteps } from '@/recordings/transcription/next-steps';
import { translateNow } from '@/recordings/translate';
import type { MeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import {
  buildTranscriptTurns,
  dropChannelSpeakers,
  type LiveSegment,
  type TranscriptTurn,
} from '@/text/transcript/turns';
import type { MeetingType } from '@/workspace/notes/notes-actions';
import { meetingOwesNextSteps } from './meeting-summary-texts';
import type { MeetingSnapshot, MeetingTarget } from './recovery/snapshot';

type Source = MeetingSnapshot['source'];

interface PayloadOptions {
  /**
   * Still the bare name: `meetingTranscriptPayload` puts it through `makeTranscriptId` itself.
   */
  readonly blockId: string;
  /** As an ISO time. */
  readonly capturedAt: string;
  readonly meetingMode: MeetingType;
}

/** The record of a meeting's transcript, as it is kept beside the note. */
export function meetingTranscriptPayload(
  turns: readonly TranscriptTurn[],
  source: Source,
  finalSegments: readonly LiveSegment[] | null,
  { blockId, capturedAt, meetingMode }: PayloadOptions,
) {
  // The language is that of the first turn that has a target language, and one turn with a speaker
  // id is enough for `diarization`. An empty list of final segments still counts as given, so the
  // segments are then empty rather than made from the turns; null alone leads to `turnSegment`.
  return {
    source,
    language: turns.find(({ targetLanguage }) => targetLanguage)?.targetLanguage ?? 'auto',
    diarization: turns.some(({ speakerId }) => speakerId !== ''),
    text: turns.map(turnLine).join('\n'),
    segments: finalSegments ? dropChannelSpeakers(finalSegments).map(finalSegment) : turns.map(turnSegment),
    audio_url: null,
    block_id: makeTranscriptId(blockId),
    provenance: provenanceOf(source, capturedAt, meetingMode),
  };
}

function provenanceOf(source: Source, capturedAt: string, mode: MeetingType): TranscriptionProvenance {
  const channel = source === 'system' ? 'microphone_and_system' : 'microphone';
  return meetingProvenance({ capturedAt, channel, mode: mode === 'presencial' ? 'in_person' : 'virtual' });
}

function turnLine({ name, text, sourceText, translationText }: TranscriptTurn): string {
  // A translated turn takes two lines: "Speaker 1: Hello", then "Original: Hola". Without a
  // translation it is the one line "Speaker 1: Hola", and without a name the prefix falls away.
  const prefix = name ? `${name}: ` : '';
  const said = sourceText || text;
  return translationText ? `${prefix}${translationText}\nOriginal: ${said}` : prefix + said;
}

function finalSegment(segment: LiveSegment) {
  // Milliseconds become seconds, so 1500 gives 1.5. A missing start counts as 0, while a missing
  // end leaves `end` out; an end of 0 is kept.
  const { start_ms: start, end_ms: end, translated_text: translation, source_text: source, text } = segment;
  // The spread has to come first, as `text` is replaced by the translation where there is one. The
  // fields in milliseconds and both texts stay beside the new ones.
  return {
    ...segment,
    start: (start ?? 0) / 1000,
    ...(end != null && { end: end / 1000 }),
    text: translation || source || text,
  };
}

function turnSegment(turn: TranscriptTurn, index: number, turns: readonly TranscriptTurn[]) {
  const { speakerId, name, audioSource, translationText, sourceText, text } = turn;
  // A turn lasts until the next one begins: starts of 0, 4 and 9 give ends of 4 and 9, and the
  // last turn has none. This needs the whole list in its order, which `map` hands over as third
  // argument.
  const end = turns[index + 1]?.start;
  return {
    start: turn.start,
    ...(end !== undefined && { end }),
    text: translationText || sourceText || text,
    ...(speakerId && { speaker: name }),
    ...(audioSource && { channel: audioSource === 'system' ? 1 : 0 }),
    turn_id: turn.turnId,
    source_text: sourceText,
    translated_text: translationText,
    source_language: turn.sourceLanguage,
    target_language: turn.targetLanguage,
    source_revision: turn.sourceRevision,
    translation_epoch: turn.translationEpoch,
    translation_status: turn.translationStatus,
  };
}

/** The person is to be offered next steps for the text in the note. */
export function rememberMeetingSummary(
  targetType: MeetingTarget,
  documentId: string | null,
  transcript: string,
  { blockId, durationMs }: { readonly blockId?: string | null; readonly durationMs?: number | null },
): void {
  if (targetType !== 'document' || documentId === null || transcript.trim() === '') return;
  // The offer is remembered in either case; length and text merely decide whether it is
  // `automatic`.
  rememberMeetingNextSteps(documentId, { blockId, automatic: meetingOwesNextSteps(transcript, durationMs) });
}

/** `breaksMs`: moments at which a new turn begins in any case. */
export function transcriptOfMeeting(snapshot: MeetingSnapshot, now: number, breaksMs: readonly number[] = []) {
  const { startedAt, source, recoverySessions, missingGaps, renames } = snapshot;
  // Interims go behind the finished segments, so that words cut off by a crash still reach the
  // turns and the record.
  const segments = dropChannelSpeakers([...snapshot.segments, ...unfinishedSegments(snapshot, now)]);
  const turns = buildTranscriptTurns(segments, {
    startedAt,
    renames: new Map(Object.entries(renames)),
    speaker: translateNow('editor.meeting.speaker'),
    breaksMs,
  });
  // `??` keeps a start of 0 and falls back to `now` just where the start is missing.
  const record = meetingTranscriptPayload(turns, source, segments, {
    blockId: sectionName(snapshot, now),
    capturedAt: new Date(startedAt ?? now).toISOString(),
    meetingMode: source === 'system' ? 'virtual' : 'presencial',
  });
  const meetingAudio: MeetingAudioMetadata = { sessions: recoverySessions, ...(missingGaps && { missingGaps }) };
  // The section takes its id and provenance from the record, so the two can't drift apart.
  const { block_id: blockId, provenance } = record;
  return { record, section: { source, blockId, provenance, meetingAudio, turns } };
}

/**
 * With a recording id or a start the name is the same at each call. Lacking both it hangs on
 * `now`, and then `meetingBlockId` finds the section of `transcriptOfMeeting` only if it gets the
 * same `now`.
 */
const sectionName = ({ recordingId, startedAt }: MeetingSnapshot, now: number) =>
  recordingId ?? `recovery-${startedAt ?? now}`;

/** The id of the meeting's section in a note. */
export function meetingBlockId(snapshot: MeetingSnapshot, now: number): string {
  return makeTranscriptId(sectionName(snapshot, now));
}

/** The last words of each side, which aren't said to their end. */
function unfinishedSegments({ interims }: MeetingSnapshot, now: number): LiveSegment[] {
  return interims.map(({ text, channel, startMs, endMs, createdAt }, index) => {
    // Made from the moment and the place in the list: the second interim at 5 is
    // `recovery-interim-5-1`.
    const id = `recovery-interim-${now}-${index}`;
    return { id, text, channel, start_ms: startMs, end_ms: endMs, created_at: createdAt };
  });
}
