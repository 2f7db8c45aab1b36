/** Brings each recording into a note of its own. */
import { startNotesCapture } from '@/recordings/transcription/jobs/start-notes-capture';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import type { ConfirmedOptions } from '@/recordings/transcription/options/use-transcription-options-prompt';
import type { TranscriptionSource } from './into-editor';

/** A note for one alone is there, and told, at once. */
export async function transcribeIntoNewNotes(
  sources: readonly TranscriptionSource[],
  options: ConfirmedOptions,
  onNoteCreated?: (id: string) => void,
): Promise<void> {
  const [first, second] = sources;
  if (first !== undefined && second === undefined) {
    const capture =
      typeof first === 'string' ? ({ kind: 'link', url: first } as const) : ({ kind: 'file', file: first } as const);
    await startNotesCapture({ ...capture, ...options }, null, onNoteCreated);
    return;
  }
  await useTranscriptionStore.getState().createJobs(sources.map((source) => [source, options]));
}
