/** Every table of texts of this floor that pages load only when they need it. */
import { audioTexts } from './audio/audio-texts';
import { processingTexts } from './inline-processing/processing-texts';
import { readingTexts } from './reading/reading-texts';
import { mediaBatchTexts } from './transcription/media-batch-texts';
import { transcriptionTexts } from './transcription/transcription-texts';

export const RECORDING_TEXTS = {
  audio: audioTexts,
  processing: processingTexts,
  mediaBatch: mediaBatchTexts,
  reading: readingTexts,
  transcription: transcriptionTexts,
};
