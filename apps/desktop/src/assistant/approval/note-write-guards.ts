/**
 * Which notes an action of the assistant would change, and whether it must keep away from one of them: because something is still
 * being written into it, or because the turn already edits its text for the person's review.
 */
import type { ActionDefinition } from '@quenvarlis/action-registry';
import { trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { hasCaptureInProgress } from '@/recordings/inline-processing/placement';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';
import { isNoteOpen, liveNoteEditors } from '@/workspace/open-editors/note-editors';
import { turnNotes } from './turn-notes';

function notesWhoseBodyChanges(actionId: string, input: UnknownRecord): string[] {
  return bodiesChangedBy(actionId, input).map(trimmedText).filter(Boolean);
}

function bodiesChangedBy(actionId: string, { id, document_id: documentId, ...input }: UnknownRecord): unknown[] {
  switch (actionId) {
    case 'notes.update':
    case 'vault_documents.update':
      return typeof input['content'] === 'string' ? [id] : [];
    case 'notes.group_under_heading':
    case 'notes.link_notes':
      return [id];
    case 'note_versions.restore':
      return [documentId];
    case 'notes.extract':
      return [input['targetId'], input['move'] === true && id];
    default:
      return [];
  }
}

/** Whether a recording or other work still writes into the note, also a meeting whose note is closed. */
export function isNoteBeingWritten(noteId: string): boolean {
  const { active, targetType, ownerDocumentId } = useMeetingStore.getState();
  if (active && targetType === 'document' && ownerDocumentId === noteId) return true;
  return liveNoteEditors(noteId).some(({ view }) => hasCaptureInProgress(view.state.doc));
}

/** The note whose text the action must leave alone now; null when it may go on. */
export function noteBlockedByCapture(actionId: string, input: UnknownRecord, signal?: AbortSignal): string | null {
  const { readWhileWritten } = turnNotes(signal);
  const isBlocked = (noteId: string) => noteId === readWhileWritten || isNoteBeingWritten(noteId);
  return notesWhoseBodyChanges(actionId, input).find(isBlocked) ?? null;
}

/** Whether the action would change the text that the turn edits for the person's review. Parts of it may be moved to other notes. */
export function changesEditorialSubject(actionId: string, input: UnknownRecord, subjectId: string): boolean {
  return actionId !== 'notes.extract' && notesWhoseBodyChanges(actionId, input).includes(subjectId);
}

const NOTE_DOMAINS = ['notes', 'vault_documents', 'note_versions', 'note_transcriptions'];
const NOTE_IDS = ['id', 'document_id', 'documentId', 'noteId', 'targetId'];

/** The note that the action changes without anybody seeing it, where the person wants to be asked for that. */
export function otherNoteTarget(
  signal: AbortSignal | undefined,
  { risk, domain }: Pick<ActionDefinition, 'risk' | 'domain'>,
  input: UnknownRecord,
): string | null {
  if (!turnNotes(signal).asksForOthers || risk === 'read' || !NOTE_DOMAINS.includes(domain)) return null;
  const ids = NOTE_IDS.map((name) => trimmedText(input[name]));
  return ids.find((id) => id !== '' && !isNoteOpen(id)) ?? null;
}

const MADE_FROM_NOTE = ['tasks.create', 'flow_cards.create'];

/** Links a new task or card to the note from which the person asked for it. */
export function withSourceNote(signal: AbortSignal | undefined, actionId: string, input: UnknownRecord): UnknownRecord {
  const { source } = turnNotes(signal);
  const isLinked = source === undefined || 'sourceNoteId' in input || !MADE_FROM_NOTE.includes(actionId);
  return isLinked ? input : { ...input, sourceNoteId: source };
}
