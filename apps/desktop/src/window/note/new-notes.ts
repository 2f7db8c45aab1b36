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
  // A file gives way to the next one that is started.
  const { createJob, createLinkJob } = useTranscriptionStore.getState();
  for (const source of sources) {
    await (typeof source === 'string' ? createLinkJob(source, options) : createJob(source, options));
  }
}
