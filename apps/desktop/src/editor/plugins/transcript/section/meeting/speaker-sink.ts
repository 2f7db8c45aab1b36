/** How a view of a section takes what the server says of its speakers. */
import { translateNow } from '@/foundation/i18n/translate';
import type { SpeakerSeparationSink } from '@/recordings/transcription/speakers/section-writes';
import { parseMeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { applySpeakerSeparation, transcriptTurnStats } from '@/text/transcript/voices/speaker-voices';
import type { ShownSection } from '../shown-section';
import { replaceTranscriptBlockGuarded, withMeetingAudio } from './replace-section';

export function speakerSink(section: ShownSection): SpeakerSeparationSink {
  return {
    async saveAudio({ jobId, audioUrl }) {
      // The rest of the record may be newer: missing words may have come back in the meantime.
      const remember = (audio: unknown) => {
        const { jobId: _job, audioUrl: _url, ...rest } = parseMeetingAudioMetadata(audio) ?? { sessions: [] };
        return { ...rest, ...(jobId && { jobId }), ...(audioUrl && { audioUrl }) };
      };
      await replaceTranscriptBlockGuarded(
        section,
        (block) => withMeetingAudio(block, remember(block.attrs['meetingAudio'])),
        { isRecord: true },
      );
    },
    async apply(segments) {
      const speaker = translateNow('editor.meeting.speaker');
      const separate = (block: Parameters<typeof applySpeakerSeparation>[0]) =>
        applySpeakerSeparation(block, segments, speaker);
      return transcriptTurnStats(await replaceTranscriptBlockGuarded(section, separate));
    },
  };
}
