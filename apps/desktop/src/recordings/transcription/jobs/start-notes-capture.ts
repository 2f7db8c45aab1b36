/** Turns a recording into a new note: the note is there at once, and its text comes when it has been heard. */
import { detectIncomingFileKind } from '@/workspace/files/file-kind';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { registerProcess } from '@/workspace/processes/register-process';
import { useBackgroundProcessingStore } from '../../inline-processing/background-store';
import type { TranscriptionCaptureOptions } from './job';
import { useTranscriptionStore } from './transcription-store';

export interface NotesCaptureSource extends TranscriptionCaptureOptions {
  readonly kind: 'file';
  readonly file: File | null;
}

interface NotesCapture {
  readonly noteId: string;
  readonly processId: string;
}

/**
 * Ends as soon as the transcription has begun. `onNoteCreated` is called before that, to open the note. What is no recording is
 * refused, and leaves no note behind.
 */
export async function startNotesCapture(
  { kind, file, language, diarization, expectedSpeakers }: NotesCaptureSource,
  folderId: string | null = null,
  onNoteCreated: (noteId: string) => void = () => {},
): Promise<NotesCapture> {
  if (kind !== 'file') throw new Error(`transcribe.unsupportedSource: ${String(kind)}`);
  if (!file?.name) throw new Error('transcribe.needsInput');
  if ((await detectIncomingFileKind(file)) !== 'media') throw new Error(`transcribe.notMedia: ${file.name}`);

  const { id: noteId } = await useDocumentsStore
    .getState()
    .createDocument({ title: '', content: '', folder_id: folderId });
  const { id: processId } = registerProcess({
    type: 'transcribe_file',
    title: file.name,
    stageLabelKey: 'transcribe.stagePreparing',
    documentId: noteId,
  });
  const place = { processId, ownerId: noteId, kind: 'transcribe', label: file.name, anchorPos: 0 } as const;
  useBackgroundProcessingStore.getState().remember(place);
  onNoteCreated(noteId);
  const options = { language, diarization, ...(diarization && { expectedSpeakers }) };
  void useTranscriptionStore
    .getState()
    .createJob(file, { ...options, processId, destination: { kind: 'note', id: noteId } });
  return { noteId, processId };
}
