/** How far a recording is on its way to a text. The names are stored with each job, and a log may hold ones of another version. */

export const TRANSCRIPTION_STATUSES = ['pending', 'processing', 'paused', 'completed', 'failed', 'canceled'] as const;
export type TranscriptionStatus = (typeof TRANSCRIPTION_STATUSES)[number];

const LABEL_KEYS = {
  preparing: 'transcribe.stagePreparing',
  extracting: 'transcribe.stageExtracting',
  openingLink: 'transcribe.stageOpeningLink',
  downloading: 'transcribe.stageDownloading',
  sending: 'transcribe.stageSending',
  uploading: 'transcribe.stageUploading',
  queued: 'transcribe.stageQueued',
  processing: 'transcribe.stageProcessing',
  finalizing: 'transcribe.stageFinalizing',
  saving: 'transcribe.stageSaving',
  paused: 'transcribe.paused',
  failed: 'transcribe.failed',
  completed: 'transcribe.completed',
  canceled: 'processes.filter.canceled',
} as const;

export type TranscriptionStage = keyof typeof LABEL_KEYS;

export function transcriptionStageLabelKey(stage: string): (typeof LABEL_KEYS)[TranscriptionStage] {
  return Object.hasOwn(LABEL_KEYS, stage) ? LABEL_KEYS[stage as TranscriptionStage] : LABEL_KEYS.completed;
}

export function stageFromJobStatus(status: TranscriptionStatus): TranscriptionStage {
  if (status === 'pending') return 'queued';
  return status === 'processing' ? 'processing' : status;
}
