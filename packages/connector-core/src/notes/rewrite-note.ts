/** Writes the changed text of a note that was read before, unless somebody else was faster, and looks whether it is there. */
import { requireLoadedContent } from '@quenvarlis/api-client';
import { failureText } from '../results/connector-errors';
import { EditConflict } from '../results/edit-conflict';
import { ToolRefusal } from '../results/tool-refusal';
import { toolResult, type ToolResult } from '../results/tool-result';
import type { DocumentFields, DocumentRow, DocumentsAdapter } from './documents-adapter';
import { sameNoteText } from './note-text-compare';

/** The text with the hash by which the backend refuses it if the note has changed since. */
export function guardedText(purpose: string, { content_hash: hash }: DocumentRow, content: string): DocumentFields {
  return { content, ...(hash && { expected_content_hash: hash, save_session_id: `${purpose}:${hash}` }) };
}

/** Says that somebody else's words were there first, and were kept. */
export function concurrentEdit(id: string): string {
  return `concurrent_edit: Note ${id} changed while it was being read, so nothing was changed. Read it again and retry.`;
}

/** The receipt, with the note as it is now. */
export async function rewriteNote(
  documents: DocumentsAdapter,
  purpose: string,
  note: DocumentRow,
  content: string,
): Promise<object> {
  const { id } = note;
  const saved = await documents.update(id, guardedText(purpose, note, content));
  if (saved.save_conflict) throw new EditConflict(concurrentEdit(id));
  const written = { applied: true, persisted: true };
  try {
    const row = await documents.get(id);
    const text = requireLoadedContent(row, id);
    const document = { id, title: row.title, totalChars: text.length };
    return { ...written, verified: sameNoteText(text, content), document };
  } catch (failure) {
    // As a failure this would say that nothing was changed.
    const notice = `The note was saved, but it could not be read again to verify it. ${failureText(failure)}`;
    return { ...written, verified: false, notice };
  }
}

/** For a note that is to be changed or taken from. */
export async function readActiveNote(documents: DocumentsAdapter, id: string, refusal = 'note_in_trash') {
  const note = await documents.get(id);
  if (note.archived_at) {
    throw new ToolRefusal(`${refusal}: Note ${id} is in Papelera. Restore it first. Nothing was changed.`);
  }
  return note;
}

interface Told {
  readonly code: string;
  readonly message: string;
}

/** A failure that a program can read, too. */
export function failedResult(data: Readonly<Record<string, unknown>> & Told): ToolResult {
  return { ...toolResult({ status: 'error', ...data }), isError: true };
}

/** A note without its text, which may be long. */
export function withoutContent({ content, ...row }: DocumentRow) {
  return { ...row, totalChars: content.length };
}
