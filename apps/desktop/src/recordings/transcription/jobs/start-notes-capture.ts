/** Turns a file, or what a link leads to, into a new note: the note is there at once, and its text comes when it has been heard. */
import { fieldsOf } from '@/domain/unknown-value';
import { detectIncomingFileKind } from '@/workspace/files/file-kind';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { registerProcess } from '@/workspace/processes/register-process';
import { useBackgroundProcessingStore } from '../../inline-processing/background-store';
import { checkTranscriptionLink, linkLabel } from '../links/check-link';
import type { TranscriptionCaptureOptions } from './job';
import type { NewTranscription } from './job-runs';
import { useTranscriptionStore } from './transcription-store';

export type NotesCaptureSource = TranscriptionCaptureOptions &
  ({ readonly kind: 'file'; readonly file: File | null } | { readonly kind: 'link'; readonly url: string });

interface NotesCapture {
  readonly noteId: string;
  readonly processId: string;
}

/**
 * Ends as soon as the transcription has begun. `onNoteCreated` is called before that, to open the note. What is no recording, and a
 * link that can't be one, is refused and leaves no note behind.
 */
export async function startNotesCapture(
  source: NotesCaptureSource,
  folderId: string | null = null,
  onNoteCreated: (noteId: string) => void = () => {},
): Promise<NotesCapture> {
  const { label, start } = await checkSource(source);
  const { id: noteId } = await useDocumentsStore
    .getState()
    .createDocument({ title: '', content: '', folder_id: folderId });
  const { id: processId } = registerProcess({
    type: 'transcribe_file',
    title: label,
    stageLabelKey: 'transcribe.stagePreparing',
    documentId: noteId,
  });
  const place = { processId, ownerId: noteId, kind: 'transcribe', label, anchorPos: 0 } as const;
  useBackgroundProcessingStore.getState().remember(place);
  onNoteCreated(noteId);
  const { language, diarization, expectedSpeakers } = source;
  const options = { language, diarization, ...(diarization && { expectedSpeakers }) };
  void start({ ...options, processId, destination: { kind: 'note', id: noteId } });
  return { noteId, processId };
}

interface CheckedSource {
  /** What people read. */
  readonly label: string;
  readonly start: (options: NewTranscription) => Promise<void>;
}

async function checkSource(source: NotesCaptureSource): Promise<CheckedSource> {
  const { createJob, createLinkJob } = useTranscriptionStore.getState();
  switch (source.kind) {
    case 'file': {
      const { file } = source;
      if (!file?.name) throw new Error('transcribe.needsInput');
      if ((await detectIncomingFileKind(file)) !== 'media') throw new Error(`transcribe.notMedia: ${file.name}`);
      return { label: file.name, start: (options) => createJob(file, options) };
    }
    case 'link': {
      if (source.url.trim() === '') throw new Error('transcribe.needsInput');
      const url = checkTranscriptionLink(source.url);
      return { label: linkLabel(url), start: (options) => createLinkJob(url, options) };
    }
    default:
      throw new Error(`transcribe.unsupportedSource: ${String(fieldsOf(source)['kind'])}`);
  }
}
