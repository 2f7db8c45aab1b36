/** Reads processes that this or an earlier version stored, and mends what earlier versions wrote. */
import { fieldsOf, isRecord, numberFrom, textOrNull, type UnknownRecord } from '../unknown-value';
import {
  buildProcessProgress,
  type CanonicalProcess,
  isInterruptedOnCloseError,
  isProcessStatus,
  isProcessType,
  latestEvents,
  type LocalProcess,
  materializeLocalProcess,
  normalizeProcessEntityOrigin,
  normalizeProcessEvent,
  noteEntityOrigin,
  ownerFromDocumentId,
  PROCESS_INTERRUPTED_SENTINEL,
  type ProcessOwner,
  type ProcessProgress,
  toCanonicalProcess,
} from './process-record';

/** Null for what is no process. `now` stands in for missing times. */
export function migrateV1ProcessRow(value: unknown, now: string): CanonicalProcess | null {
  const row = fieldsOf(value);
  const { type, status, events, error, origin } = row;
  const [id, title, stageLabelKey] = [textFrom(row['id']), textFrom(row['title']), textFrom(row['stageLabelKey'])];
  // Id and title must not be empty, but the stage key may be: it only has to be a text or a
  // number.
  if (!id || !title || stageLabelKey === null || !isProcessType(type) || !isProcessStatus(status)) return null;
  const owner = storedOwner(row);
  // Even a process that belongs to nobody can lead back to the note in `documentId`.
  const noteId = owner.kind === 'note' ? owner.id : textFrom(row['documentId']);
  // Empty times and errors count as missing, hence `||`. An unknown origin gives way to the one of
  // the type. Events that can't be read drop out, and without a list the field is left off.
  return toCanonicalProcess({
    id,
    type,
    status,
    title,
    stageLabelKey,
    progress: storedProgress(row),
    origin: textOrNull(origin) ?? undefined,
    owner,
    entityOrigin: normalizeProcessEntityOrigin(row['entityOrigin']) ?? noteEntityOrigin(noteId, title),
    createdAt: textFrom(row['createdAt']) || now,
    updatedAt: textFrom(row['updatedAt']) || now,
    error: textFrom(error) || null,
    ...(Array.isArray(events) && {
      events: latestEvents(events.flatMap((event) => normalizeProcessEvent(event, now) ?? [])),
    }),
  });
}

/**
 * Numbers count as text, so a stored id of 7 becomes '7'.
 */
function textFrom(value: unknown): string | null {
  return typeof value === 'number' ? String(value) : textOrNull(value);
}

/** The first version had no progress record, and no work whose length nobody knows. */
function storedProgress(row: UnknownRecord): ProcessProgress {
  const { progress } = row;
  const { done, total, pct } = isRecord(progress) ? progress : row;
  // In a progress record a total of 0 means unknown and stays; in a flat row it is raised to 1.
  const known = numberFrom(total) ?? 1;
  return buildProcessProgress(done, isRecord(progress) ? known : Math.max(1, known), pct);
}

/**
 * An owner record outranks `documentId`. A note without an id becomes global.
 */
function storedOwner({ owner, documentId }: UnknownRecord): ProcessOwner {
  if (!isRecord(owner)) return ownerFromDocumentId(textFrom(documentId));
  return ownerFromDocumentId(owner['kind'] === 'note' ? textFrom(owner['id']) : null);
}

/** Earlier versions wrote an interruption as a failure, and in the words of one language. */
export function normalizeInterruptedProcess(process: LocalProcess): LocalProcess {
  const { type, status, stageLabelKey, error } = process;
  if (!isInterruptedOnCloseError(error)) return process;
  // Only work that ended is turned into a cancellation. With any other status just the error text
  // is replaced.
  const hasEnded = status === 'failed' || status === 'canceled';
  const ended = {
    status: hasEnded ? 'canceled' : status,
    stageLabelKey: hasEnded && type === 'dictation' ? 'processes.stageDictationCanceled' : stageLabelKey,
    error: PROCESS_INTERRUPTED_SENTINEL,
  } as const;
  // A process that needs no mending comes back as the same object, so a second run changes
  // nothing.
  const isSame = ended.status === status && ended.stageLabelKey === stageLabelKey && ended.error === error;
  return isSame ? process : materializeLocalProcess({ ...process, ...ended });
}

/** Translations of the screen were imports once. */
export function migrateScreenTranslatorImport(process: LocalProcess): LocalProcess {
  const { type, title, stageLabelKey } = process;
  if (type !== 'note_import' || title !== 'Screen Translator') return process;
  const isOldStage = stageLabelKey === '' || stageLabelKey === 'processes.stageImporting';
  // The origin has to change along with the type, since a stored 'note-import' is valid and would
  // be kept. Stages other than the old import ones stay. With its new type the process no longer
  // matches above, so this happens once.
  return materializeLocalProcess({
    ...process,
    type: 'translation',
    origin: 'translation',
    stageLabelKey: isOldStage ? 'processes.stageTranslating' : stageLabelKey,
  });
}
