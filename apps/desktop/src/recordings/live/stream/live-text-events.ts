/** Reads what the server's messages say of the text. Places and speakers become those of the whole capture. */
import { fieldsOf, listOf, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { mapSegmentId, mapSpeaker, mapStreamTime, mapTurnOrder } from './connection-epochs';
import { isNumber, type LiveStreamEvent, type LiveTranscript, type LiveTranscriptSegment } from './live-protocol';

/** Undefined for messages that say nothing of it. */
export function textEventOf(message: UnknownRecord): LiveStreamEvent | undefined {
  const { type } = message;
  // Read before the switch, because both a speaker revision and an utterance end carry it.
  const channel = channelOf(message);
  switch (type) {
    case 'transcript':
      return readTranscript(message);
    case 'transcript_translation':
      return {
        type,
        segmentId: mapSegmentId(message['segment_id']),
        translatedText: textOrNull(message['translated_text']) ?? '',
        translationLanguage: textOrNull(message['translation_language']) ?? undefined,
      };
    case 'speaker_revision': {
      const turnOrder = mapTurnOrder(message['turn_order']);
      const segments = listOf(message['segments']).map(fieldsOf).map(readSegment);
      // A revision whose turn can't be placed is dropped whole, with all its segments.
      return turnOrder === undefined ? undefined : { type, turnOrder, channel, segments };
    }
    case 'utterance_end':
      return { type, channel };
    default:
      return undefined;
  }
}

/**
 * Only a literal true counts as final. The translation fields go in together, and only with a
 * translation language: without one, a source language is left out too, while with one a missing
 * translation becomes an empty text.
 */
function readTranscript(message: UnknownRecord): LiveTranscript {
  const translationLanguage = textOrNull(message['translation_language']);
  const sourceLanguage = textOrNull(message['source_language']);
  return {
    type: 'transcript',
    ...readSegment(message),
    isFinal: message['is_final'] === true,
    speechFinal: message['speech_final'] === true,
    channel: channelOf(message),
    turnOrder: mapTurnOrder(message['turn_order']),
    ...(translationLanguage && {
      translatedText: textOrNull(message['translated_text']) ?? '',
      translationLanguage,
      ...(sourceLanguage && { sourceLanguage }),
    }),
  };
}

/**
 * Shared by transcripts and by each entry of a speaker revision, so both are mapped to the whole
 * capture in the same way. A segment without text stays, with an empty one.
 */
function readSegment(message: UnknownRecord): LiveTranscriptSegment {
  return {
    text: textOrNull(message['text']) ?? '',
    speaker: mapSpeaker(message['speaker']),
    startMs: mapStreamTime(message['start']),
    endMs: mapStreamTime(message['end'], true),
    segmentId: mapSegmentId(message['segment_id']),
  };
}

/**
 * Checked as a number and not for truth, so that channel 0 isn't taken for a missing one.
 */
function channelOf({ channel }: UnknownRecord): number | undefined {
  return isNumber(channel) ? channel : undefined;
}
