/** How a view of a section takes what the server says of its speakers. */
import type { Node } from '@milkdown/kit/prose/model';
import { translateNow } from '@/foundation/i18n/translate';
import type { SpeakerSeparationSink } from '@/recordings/transcription/speakers/section-writes';
import { applySpeakerSeparation, transcriptTurnStats } from '@/text/transcript/voices/speaker-voices';
import type { ShownSection } from '../shown-section';
import { replaceTranscriptBlockGuarded, withMeetingAudio } from './replace-section';

export function speakerSink(section: ShownSection): SpeakerSeparationSink {
  return {
    async saveAudio({ jobId, audioUrl }) {
      // The rest of the section's record may be newer: missing words may have come back in the meantime.
      const remember = (block: Node) => withMeetingAudio(block, (audio) => ({ ...audio, jobId, audioUrl }));
      await replaceTranscriptBlockGuarded(section, remember, { isRecord: true });
    },
    async apply(segments) {
      const speaker = translateNow('editor.meeting.speaker');
      const separate = (block: Node) => applySpeakerSeparation(block, segments, speaker);
      return transcriptTurnStats(await replaceTranscriptBlockGuarded(section, separate));
    },
  };
}
