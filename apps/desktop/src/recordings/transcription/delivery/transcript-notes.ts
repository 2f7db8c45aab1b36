/** Writes a transcript into notes that nobody has open, and makes new ones for those without a place. */
import { knownMediaSizes } from '@/foundation/cloud/backend/media-sizes';
import { isVaultFolderId, isVaultId, vaultVaultIdFromId } from '@host-shared/vault-ids';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { isUntitledTitle } from '@/foundation/i18n/number-date-labels';
import { isEntityGone } from '@/workspace/entities/drafts/draft-gone-copy';
import { DocumentSaveConflictError } from '@/workspace/notes/cloud-documents';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { DocumentPatch, DocumentRow } from '@/workspace/notes/rows/document-row';
import { openWithUnsent } from '@/workspace/notes/unsent-notes';
import {
  applyExternalSnapshotToOpenEditors,
  noteTarget,
  pushExternalTitle,
} from '@/workspace/open-editors/open-editors';
import { isVaultReadOnly } from '@/workspace/vault/vault-store';
import { useBackgroundProcessingStore } from '../../inline-processing/background-store';
import { translateNow } from '../../translate';
import { attachTranscriptAudio, placeTranscriptInContent } from '../place-in-content';

interface WrittenTranscript {
  /** As it stands in a note's text. */
  readonly section: string;
  readonly blockId: string;
  readonly audioUrl: string | null;
  readonly jobId: string;
}

interface Place {
  readonly processId: string;
  /** Without it, a place that can't be found any more fails the delivery. */
  readonly endIfSlotLost: boolean;
  /** False once the job was given up: then nothing is written any more. */
  readonly isWanted: () => boolean;
}

const refusal = (key: TextKey) => new PersonFacingError(translateNow(key));

/** Somebody else may write into the note at the same time. */
const MOST_TRIES = 4;

/** Ends once the note has the section, and gives the id that it has then: a note in a vault may get another. */
export function writeIntoNote(noteId: string, transcript: WrittenTranscript, place: Place): Promise<string> {
  const { jobId, audioUrl } = transcript;
  return changeNoteText(noteId, (note) => contentWith(note, transcript, place), {
    patch: { source_id: jobId, ...(audioUrl && { audio_url: audioUrl }) },
    isWanted: place.isWanted,
  });
}

interface TextChange {
  /** What is saved with the text. */
  readonly patch?: DocumentPatch;
  /** False once nothing is to be written any more. */
  readonly isWanted: () => boolean;
}

/**
 * Puts a transcript into the text of a note, as `change` says, and never over an edit of somebody else. Ends once the note has it, and
 * gives its id of then.
 */
export async function changeNoteText(
  noteId: string,
  change: (note: DocumentRow) => string,
  { patch = {}, isWanted }: TextChange,
  triesLeft = MOST_TRIES,
): Promise<string> {
  const note = await readNote(noteId);
  const content = change(note);
  // What waits on this device has no hash, and is sent with the next save.
  const isThere = content === note.content && (note.content_hash !== undefined || isVaultId(noteId));
  if (isThere || !isWanted()) return noteId;
  if (triesLeft === 0) throw refusal('transcriptionNotice.positionChanged');

  let savedId = noteId;
  try {
    const saved = await useDocumentsStore
      .getState()
      .updateDocument(noteId, { ...patch, content, based_on: note.content, content_origin: 'transcription' });
    savedId = saved?.id ?? noteId;
    if (saved && isWanted()) await showInOpenEditors(noteId, saved);
  } catch (failure) {
    if (!(failure instanceof DocumentSaveConflictError)) throw failure;
  }
  return changeNoteText(savedId, change, { patch, isWanted }, triesLeft - 1);
}

async function readNote(noteId: string): Promise<DocumentRow> {
  const isReadOnly = isVaultId(noteId) && isVaultReadOnly(vaultVaultIdFromId(noteId));
  if (isReadOnly) throw refusal('transcriptionNotice.readOnlyNote');
  const note = await openWithUnsent(noteId, undefined, documentsBackend.get).catch((failure: unknown) => {
    throw isEntityGone(failure, 'note') ? refusal('transcriptionNotice.noteUnavailableActivity') : failure;
  });
  if (note.archived_at !== undefined) throw refusal('transcriptionNotice.noteInTrash');
  return note;
}

function contentWith({ id, content }: DocumentRow, transcript: WrittenTranscript, place: Place): string {
  const { section, blockId, audioUrl } = transcript;
  const { processId, endIfSlotLost } = place;
  const put = () => placeTranscriptInContent(content, attachTranscriptAudio(section, id, audioUrl), blockId, processId);
  try {
    return put();
  } catch (failure) {
    const isPlaced = useBackgroundProcessingStore.getState().entries.has(processId);
    if (!endIfSlotLost || !isPlaced) throw failure;
    useBackgroundProcessingStore.getState().update(processId, { appendAtEnd: true });
    return put();
  }
}

/** Editors in which somebody writes have it with their next save. */
async function showInOpenEditors(noteId: string, document: DocumentRow): Promise<void> {
  const { id, title, content } = document;
  await applyExternalSnapshotToOpenEditors(noteTarget(noteId), { ...noteTarget(id), title, content, document });
}

/** For the talk behind a link. A title that somebody has given meanwhile stays. */
export async function nameUntitledNote(noteId: string, title: string | null | undefined): Promise<void> {
  if (!title) return;
  try {
    const note = await openWithUnsent(noteId, undefined, documentsBackend.get);
    if (!hasNoTitle(note.title)) return;
    const saved = await useDocumentsStore.getState().updateDocument(noteId, { title });
    pushExternalTitle(noteTarget(saved?.id ?? noteId), title);
  } catch (failure) {
    reportError('transcription.url.title', failure);
  }
}

/** Notes that were begun elsewhere are called "Note — " and the day. */
const hasNoTitle = (title: string) => title.trim() === '' || isUntitledTitle(title) || /^\s*not[ae]\s+—/i.test(title);

interface NewNote {
  readonly title: string;
  readonly folderId: string | null;
  /** However often it is asked for with the same one, one note is made. */
  readonly requestId: string;
}

/** Gives its id. */
export async function createTranscriptNote(
  { section, audioUrl, jobId }: WrittenTranscript,
  { title, folderId, requestId }: NewNote,
): Promise<string> {
  const { id } = await useDocumentsStore.getState().createDocument({
    title,
    content: attachTranscriptAudio(section, isVaultFolderId(folderId) ? 'vault:' : '', audioUrl),
    source: 'transcription',
    source_id: jobId,
    content_origin: 'transcription',
    capture_request_id: `transcription:${requestId}`,
    folder_id: folderId,
    ...(audioUrl && { audio_url: audioUrl, media_sizes: knownMediaSizes([audioUrl]) }),
  });
  return id;
}
