/** Stands where the transcript of a meeting will land while it is being recorded. */
import { liveBlock } from './live-block';

export const meetingRecordingBlock = liveBlock('meeting_recording_block', {
  className: 'qv-live-block',
  attributes: { recordingId: ['data-recording-id', ''] },
});
