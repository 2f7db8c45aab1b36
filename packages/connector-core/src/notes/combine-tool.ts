/**
 * Makes one new note of several, and looks at all of them afterwards: the copy must hold every section, and the originals must be
 * as they were. A copy that isn't right goes to the trash. Asked again with the same request, the backend gives the same copy.
 */
import type { ActionInput } from '@quenvarlis/action-registry';
import { documentContentState, requireLoadedContent } from '@quenvarlis/api-client';
import { canonicalJson } from '../results/canonical-json';
import { failureText, isDefiniteRejection } from '../results/connector-errors';
import { ToolRefusal } from '../results/tool-refusal';
import { toolResult, type ToolResult } from '../results/tool-result';
import {
  COMBINE_LABELS,
  combinedAudio,
  combinedMediaSizes,
  combineNotes,
  LONGEST_COMBINED_NOTE,
  unverifiedCombinedSources,
} from './combine-notes';
import type { DocumentFields, DocumentRow, DocumentsAdapter } from './documents-adapter';
import { oldHtmlIn } from './old-html';
import { failedResult, withoutContent } from './rewrite-note';
import { cutText } from './whole-characters';

/** Only a host that forwards it gives the request here. */
type Input = ActionInput<'notes.combine'> & { readonly request_id?: string };

/**
 * Runs in three stages: checks and reads that write nothing, one create, then a second read of the
 * copy and of each original. Up to the create, a problem ends the call by a thrown refusal or a
 * `notWritten` result. After it, the answer must carry the id of the copy, because a note may
 * exist by then.
 */
export async function combineDocuments(documents: DocumentsAdapter, input: Input): Promise<ToolResult> {
  const title = cutText(input.title.trim(), 500);
  const ids = checkedIds(input.sourceIds, title);
  const labels = COMBINE_LABELS[input.locale ?? 'en'];
  const rows: DocumentRow[] = [];
  // One read after the other, in the order given, which is also the order of the sections. The
  // first refusal stops the loop before anything is created.
  for (const id of ids) rows.push(await readSource(documents, id));

  const emptySources = rows
    .filter((row) => documentContentState(row) === 'empty')
    .map((row) => ({ id: row.id, title: row.title }));
  // Some empty notes are fine and are just reported; only a selection with no text at all needs
  // `allowEmptyStructure`.
  if (emptySources.length === rows.length && !input.allowEmptyStructure) {
    return notWritten('empty_sources', EMPTY_SOURCES, { emptySources });
  }

  const sources = rows.map(sourceOf);
  const content = combineNotes(sources, labels.untitled);
  // Measured on the finished text, since headings, fences and renamed labels add to the sum of the
  // notes. The length counts UTF-16 units, so an emoji may count as two.
  if (content.length > LONGEST_COMBINED_NOTE) {
    throw new ToolRefusal(
      `too_large: The combined note would have ${content.length} characters and a note holds at most ${LONGEST_COMBINED_NOTE}. Combine fewer notes per copy. Nothing was created and nothing was cut.`,
    );
  }
  const { audioUrl, mixed } = combinedAudio(sources);
  // These values are both what is sent and what `faultOfCopy` later compares with. A field left
  // undefined isn't sent at all. Without a chosen folder, the copy goes to the folder of the first
  // note, if it has one.
  const sent: DocumentFields = {
    title,
    content,
    audio_url: audioUrl ?? undefined,
    media_sizes: combinedMediaSizes(sources),
    folder_id: input.folderId ?? rows[0]?.folder_id ?? undefined,
  };
  // A request id of nothing but spaces becomes an empty string and counts as no id: no key is
  // sent, and `notCreated` gives the advice for a call without one.
  const requestId = input.request_id?.trim();
  let copyId: string;
  try {
    const request = requestId ? { capture_request_id: `combine:${requestId}` } : {};
    // Only the id is taken from this answer. What was stored is judged by the separate read below.
    copyId = (await documents.create({ ...sent, ...request })).id;
  } catch (failure) {
    return notCreated(failure, requestId);
  }

  // A failed read becomes its text instead of an exception, because the copy exists and the caller
  // must still learn its id. From here on, a string in `copy` means that it couldn't be read.
  const copy = await documents.get(copyId).catch((failure: unknown) => failureText(failure));
  const fault = faultOfCopy(copy, sent, (text) => unverifiedCombinedSources(text, sources, labels.untitled), ids);
  const originals: Original[] = [];
  // The originals are compared even where the copy has a fault, so that both kinds of answer can
  // report on them.
  for (const row of rows) originals.push(await compareOriginal(documents, row));
  const checked = { originals, originalsVerified: originals.every(({ verified }) => verified), emptySources };
  // A string always yields a fault, so the `typeof` test is there to narrow the type for the call.
  if (!fault && typeof copy !== 'string') return combinedResult(copy, rows, { ...checked, mixed });

  const isArchived = typeof copy !== 'string' && copy.archived_at !== undefined;
  // A source changed after the copy was made, so the copy comes from an earlier run of this
  // request. For example, a copy created at 10:00 with a source updated at 10:05. The comparison
  // is between timestamp strings, which follow time as long as both have the same ISO form.
  const isEarlier = requestId && typeof copy !== 'string' && rows.some((row) => copy.created_at < row.updated_at);
  // The order of the cases matters, because the last one calls `putAside`. A copy already in the
  // trash isn't archived again, and one from an earlier attempt is kept, though it differs from
  // what the sources would give now.
  const told = isArchived
    ? { code: 'copy_not_verified', message: fault ?? '' }
    : isEarlier
      ? { code: 'copy_from_earlier_attempt', message: EARLIER_COPY }
      : {
          code: 'copy_not_verified',
          message: `${fault} ${await putAside(documents, copyId, title, labels.incomplete)}`,
        };
  // The create was answered with an id, so the write counts as applied even though its content
  // isn't confirmed. `retry` points to the existing copy, as a new run could make a second one.
  return failedResult({
    ...told,
    document: { id: copyId },
    applied: true,
    persisted: true,
    verified: false,
    ...checked,
    retry: 'read_existing_copy',
  });
}

interface CheckedNotes {
  readonly originals: readonly Original[];
  readonly originalsVerified: boolean;
  readonly emptySources: readonly object[];
  /** There were several recordings. */
  readonly mixed: boolean;
}

/** For a copy that is right. Whether the originals are as they were is another question. */
function combinedResult(copy: DocumentRow, rows: readonly DocumentRow[], { mixed, ...checked }: CheckedNotes) {
  const { originalsVerified, emptySources } = checked;
  // `verified` speaks for the whole operation and follows the originals, while `copyVerified`
  // speaks for the copy alone. They differ when the copy is right but an original changed or
  // couldn't be read again.
  const answer = {
    applied: true,
    persisted: true,
    verified: originalsVerified,
    copyVerified: true,
    ...checked,
    document: withoutContent(copy),
    sources: rows.map(receiptOf),
    ...(emptySources.length > 0 && { emptyNotice: 'The empty sources included in the selection were kept.' }),
    ...(mixed && { notice: MIXED_AUDIO }),
  };
  // With an unconfirmed original, the same answer goes out as a failure. The copy isn't put aside
  // here, since nothing is wrong with it.
  if (originalsVerified) return toolResult(answer);
  const told = { code: 'originals_not_verified', message: ORIGINALS_NOT_VERIFIED };
  return failedResult({ ...answer, ...told, retry: 'read_existing_copy' });
}

const EMPTY_SOURCES = 'All sources are empty. Continue only if the person explicitly asks to create a structure.';
const EARLIER_COPY =
  'This operation already created this copy earlier, from the sources as they were then. The sources changed afterwards, so the copy was kept as it is. Read it before continuing. To include the later changes, combine again as a new operation.';
const MIXED_AUDIO =
  'The sources do not share one recording. The copy keeps the text and timings without audio, and each recording stays playable in its original note. Tell the user.';
const ORIGINALS_NOT_VERIFIED =
  'The copy was saved and verified, but it could not be confirmed that every original is unchanged. Review the sources and the existing copy before continuing.';

// Before anything is written

function checkedIds(given: readonly string[], title: string): string[] {
  // Empty ids go before the count, so `['a', '']` is refused as too few.
  const ids = given.filter((id) => id !== '');
  const refuse = (reason: string) => new ToolRefusal(`${reason} No copy was created.`);
  if (ids.length < 2) throw refuse('too_few_sources: Choose at least two notes to combine.');
  // A set drops repeats: `['a', 'a', 'b']` has three ids but a set of two, and is refused.
  if (new Set(ids).size < ids.length) throw refuse('duplicate_source: Choose each source only once.');
  const local = ids.filter((id) => id.startsWith('vault:'));
  if (local.length > 0) {
    throw refuse(`vault_source: Local vault files cannot be combined (${local.join(', ')}). Choose saved notes.`);
  }
  // The title arrives trimmed, so one made of spaces is refused here as well.
  if (!title) throw refuse('title_required: Write a title for the combined note.');
  return ids;
}

async function readSource(documents: DocumentsAdapter, id: string): Promise<DocumentRow> {
  const row = await documents.get(id);
  // The row must be the one asked for; otherwise the text of another note would enter the copy
  // under this id.
  if (row.id !== id) {
    throw new ToolRefusal(`source_not_loaded: The read does not match note ${id}. Load it again. No copy was created.`);
  }
  // Only the answer `all` refuses the note. Any other answer of `oldHtmlIn` lets it through.
  if (oldHtmlIn(requireLoadedContent(row, id)) === 'all') {
    throw new ToolRefusal(
      `legacy_html: Note ${id} is saved in the old HTML format, and would not be read as text among other notes. Open and edit it in the app first. No copy was created.`,
    );
  }
  return row;
}

/**
 * Narrows fields that the row holds as `unknown`. An empty audio address becomes null, and a null
 * `media_sizes` passes the test because `typeof null` is `'object'`.
 */
function sourceOf({ id, title, content, audio_url, media_sizes }: DocumentRow) {
  return {
    id,
    title,
    content,
    audioUrl: typeof audio_url === 'string' && audio_url ? audio_url : null,
    mediaSizes: typeof media_sizes === 'object' ? (media_sizes as Record<string, unknown> | null) : null,
  };
}

/**
 * `more` is spread before the three flags, so it can't turn them into a claim that something was
 * written.
 */
function notWritten(code: string, message: string, more: object = {}): ToolResult {
  return failedResult({ code, message, ...more, applied: false, persisted: false, verified: false });
}

/**
 * Separates a create that surely failed from one whose outcome is unknown, such as an answer that
 * never came. Taking the second for the first would invite a retry that makes a duplicate.
 */
function notCreated(failure: unknown, requestId: string | undefined): ToolResult {
  const reason = failureText(failure);
  if (isDefiniteRejection(failure)) {
    const message = `The server refused to create the copy, so nothing was created. ${reason} Fix the cause and try again.`;
    return notWritten('create_rejected', message);
  }
  const next = requestId
    ? 'Retry this same operation with the same request_id: the server returns the copy if it was created, so it is never duplicated.'
    : 'Check the destination folder before trying again.';
  // Null means unknown here, where `notWritten` says false.
  const unknown = { applied: null, persisted: null, verified: false, retry: 'same_operation_only' };
  return failedResult({
    code: 'unknown_outcome',
    message: `Could not confirm whether the copy was created. ${reason} ${next}`,
    ...unknown,
  });
}

// Afterwards

/** `copy` is a text where it couldn't be read. */
function faultOfCopy(
  copy: DocumentRow | string,
  sent: DocumentFields,
  findUnverified: (text: string) => readonly string[],
  ids: readonly string[],
): string | null {
  if (typeof copy === 'string') return `The copy could not be read back to verify it. ${copy}`;
  // Stands before the comparison, so a trashed copy is reported as trashed whatever its content.
  if (copy.archived_at) {
    return 'The copy this operation created earlier is in Papelera, where it can be restored. Nothing new was created.';
  }
  // Absent fields are compared as null, because that is how `documentRowFromBackend` reads them
  // back. The media sizes go through canonical JSON, so that the order of their keys makes no
  // difference.
  const isSame =
    copy.content === sent.content &&
    copy.title.trim() === sent.title &&
    copy.folder_id === (sent.folder_id ?? null) &&
    copy.audio_url === (sent.audio_url ?? null) &&
    canonicalJson(copy.media_sizes) === canonicalJson(sent.media_sizes ?? null);
  const unverified = findUnverified(copy.content);
  if (isSame && unverified.length === 0) return null;
  // When every section is there but, say, the folder differs, no single source is to blame and all
  // ids are named.
  const named = (unverified.length > 0 ? unverified : ids).join(', ');
  return `The copy does not hold exactly the expected content or attachments. Unverified sources: ${named}.`;
}

interface Original {
  readonly id: string;
  readonly verified: boolean;
  readonly error?: string;
}

/** Looking at a note is no change of it. */
async function compareOriginal(documents: DocumentsAdapter, before: DocumentRow): Promise<Original> {
  const { id } = before;
  try {
    const now = await documents.get(id);
    // Every other field of the row counts, including tags, folder and `updated_at`, so an edit
    // made by someone else during the run also leaves the original unverified.
    const stateOf = (row: DocumentRow) => canonicalJson({ ...row, last_viewed_at: null });
    return { id, verified: stateOf(now) === stateOf(before) };
  } catch (failure) {
    // A failed read is recorded rather than thrown, so the other originals still get compared and
    // the copy is still reported.
    return { id, verified: false, error: failureText(failure) };
  }
}

function receiptOf(row: DocumentRow) {
  const { id, title, content, content_hash, updated_at } = row;
  // The hash comes first, then the time of the last change; an empty time gives null.
  const revision = content_hash ?? (updated_at || null);
  return { id, title, chars: content.length, contentState: documentContentState(row), revision };
}

/** Sends the copy to the trash, or marks it at least. */
async function putAside(documents: DocumentsAdapter, id: string, title: string, incomplete: string): Promise<string> {
  // Returns a sentence for the message instead of throwing: the caller appends it to the fault, so
  // a failure here must not hide the first one.
  try {
    await documents.archive(id);
    return 'The copy was moved to Papelera, where it can be restored.';
  } catch (failure) {
    const reason = `The copy could not be moved to Papelera. ${failureText(failure)}`;
    // Cutting at 480 leaves room for the mark: 480, a space and the 12 characters of
    // `(incomplete)` make 493, below the 500 allowed for a title. The second handler turns a
    // failed rename into text too.
    return documents.update(id, { title: `${cutText(title, 480)} ${incomplete}` }).then(
      () => `${reason} It was renamed as incomplete.`,
      (second: unknown) => `${reason} It could not be renamed as incomplete. ${failureText(second)}`,
    );
  }
}
