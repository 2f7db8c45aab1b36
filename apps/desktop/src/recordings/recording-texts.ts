/** Every table of texts of this floor that pages load only when they need it. */
import { audioTexts } from './audio/audio-texts';
import { captureTexts } from './capture/capture-texts';
import { meetingAlertTexts } from './capture/meeting-alert-texts';
import { dictationTexts } from './dictation/dictation-texts';
import { processingTexts } from './inline-processing/processing-texts';
import { inputTexts } from './inputs/input-texts';
import { backupTexts } from './live/backup/backup-texts';
import { liveTexts } from './live/live-texts';
import { meetingBlockTexts } from './meeting/meeting-block-texts';
import { meetingTexts } from './meeting/meeting-texts';
import { readingTexts } from './reading/reading-texts';
import { linkTexts } from './transcription/links/link-texts';
import { mediaBatchTexts } from './transcription/media-batch-texts';
import { optionTexts } from './transcription/options/option-texts';
import { transcriptionTexts } from './transcription/transcription-texts';

export const RECORDING_TEXTS = {
  audio: audioTexts,
  backup: backupTexts,
  capture: captureTexts,
  dictation: dictationTexts,
  input: inputTexts,
  link: linkTexts,
  live: liveTexts,
  mediaBatch: mediaBatchTexts,
  meeting: meetingTexts,
  meetingAlert: meetingAlertTexts,
  meetingBlock: meetingBlockTexts,
  processing: processingTexts,
  reading: readingTexts,
  transcription: transcriptionTexts,
  transcriptionOptions: optionTexts,
};
