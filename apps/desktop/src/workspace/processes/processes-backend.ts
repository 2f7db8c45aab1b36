/** The processes that a person's devices show each other, as rows of the reactive backend. */
import { isStalledProcessError, PROCESS_STALLED_SENTINEL, stalledErrorText } from '@/domain/processes/process-record';
import { fieldsOf, nonEmptyTextOr, numberFrom, textOrNull } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { toIsoDate, toIsoDateOrNull, withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { translateNow } from '@/workspace/translate';

/** Times are ISO texts. */
export interface RemoteProcessRow {
  readonly id: string;
  readonly user_id: string;
  readonly process_type: string;
  readonly title: string;
  readonly status: string;
  readonly stage_label_key: string;
  readonly done: number | undefined;
  readonly total: number | undefined;
  readonly pct: number | undefined;
  readonly document_id: string | null;
  readonly origin_module: string | null;
  readonly origin_entity_type: string | null;
  readonly origin_entity_id: string | null;
  readonly origin_title: string | null;
  readonly origin_path: string | null;
  /**
   * For stalled work this holds the sentinel and not the words that the backend keeps, so it can
   * be compared and translated on this device.
   */
  readonly error: string | null;
  readonly created_at: string;
  readonly updated_at: string;
  readonly completed_at: string | null;
}

/** The backend stamps the times of making and changing by itself. */
export type RemoteProcessPatch = Partial<Omit<RemoteProcessRow, 'id' | 'user_id' | 'created_at' | 'updated_at'>>;

/**
 * Named like the columns of a row; list renames them to the argument names of the backend.
 */
interface ProcessFilters {
  readonly status?: string;
  readonly process_type?: string;
  readonly document_id?: string;
  readonly limit?: number;
}

export const processesBackend = {
  // An answer that isn't an array gives an empty list, so the caller can't tell it from a person
  // without processes. A query that rejects still rejects here.
  async list(userId: string, filters: ProcessFilters = {}): Promise<RemoteProcessRow[]> {
    const { status, process_type: processType, document_id: documentId, limit } = filters;
    const args = withoutUndefined({ userId, status, processType, documentId, limit });
    const records = await backendQuery('processes:list', args);
    return Array.isArray(records) ? records.map(processRecordToRow) : [];
  },
  get: async (userId: string, processId: string): Promise<RemoteProcessRow> =>
    processRecordToRow(await backendQuery('processes:get', { processId, userId })),
  // The ids come from the parameters alone: the patch type has no room for them, and
  // processRowToArgs produces neither. The returned row is read from the backend's answer, not
  // from the patch.
  upsert: async (userId: string, processId: string, patch: RemoteProcessPatch): Promise<RemoteProcessRow> =>
    processRecordToRow(await backendMutation('processes:upsert', { processId, ...processRowToArgs(patch), userId })),
  // Takes the same arguments as upsert and differs only in the backend function it calls.
  update: async (userId: string, processId: string, patch: RemoteProcessPatch): Promise<RemoteProcessRow> =>
    processRecordToRow(await backendMutation('processes:update', { processId, ...processRowToArgs(patch), userId })),
  async delete(userId: string, processId: string): Promise<void> {
    await backendMutation('processes:remove', { processId, userId });
  },
};

/**
 * Reads an answer of unknown shape field by field. Required texts fall back to '' and optional
 * ones to null, so an incomplete record still becomes a row; a caller that needs an id or status
 * has to check for ''.
 */
export function processRecordToRow(value: unknown): RemoteProcessRow {
  const record = fieldsOf(value);
  const text = (name: string) => nonEmptyTextOr(record[name], '');
  const error = textOrNull(record['error']);
  // Read ahead of the row because it also stands in for updatedAt: a record without a usable time
  // of change counts as last changed when it was made.
  const createdAt = toIsoDate(record['createdAt']);
  return {
    id: text('processId'),
    user_id: text('userId'),
    process_type: text('processType'),
    title: text('title'),
    status: text('status'),
    stage_label_key: text('stageLabelKey'),
    done: numberFrom(record['done']),
    total: numberFrom(record['total']),
    pct: numberFrom(record['pct']),
    document_id: textOrNull(record['documentId']),
    origin_module: textOrNull(record['originModule']),
    origin_entity_type: textOrNull(record['originEntityType']),
    origin_entity_id: textOrNull(record['originEntityId']),
    origin_title: textOrNull(record['originTitle']),
    origin_path: textOrNull(record['originPath']),
    // Each client sends the words of its own language.
    error: isStalledProcessError(error) ? PROCESS_STALLED_SENTINEL : error,
    created_at: createdAt,
    updated_at: toIsoDateOrNull(record['updatedAt']) ?? createdAt,
    completed_at: toIsoDateOrNull(record['completedAt']),
  };
}

/**
 * The way back from a row to backend arguments. Fields that the patch doesn't name are left out,
 * while null is passed on as null, so the two mean different things. ISO texts become
 * milliseconds: '1970-01-01T00:00:01.000Z' is sent as 1000, and a text that can't be parsed as
 * null.
 */
export function processRowToArgs(patch: RemoteProcessPatch) {
  // The null default serves only the stalled check. What is sent otherwise is patch.error itself,
  // so a patch that doesn't mention the error doesn't turn into one that sets it to null.
  const { error = null, completed_at: completedAt } = patch;
  return withoutUndefined({
    processType: patch.process_type,
    title: patch.title,
    status: patch.status,
    stageLabelKey: patch.stage_label_key,
    done: patch.done,
    total: patch.total,
    pct: patch.pct,
    documentId: patch.document_id,
    originModule: patch.origin_module,
    originEntityType: patch.origin_entity_type,
    originEntityId: patch.origin_entity_id,
    originTitle: patch.origin_title,
    originPath: patch.origin_path,
    error: isStalledProcessError(error) ? stalledErrorText(translateNow('processes.stalledNoSignal')) : patch.error,
    completedAt: completedAt ? Date.parse(completedAt) || null : completedAt,
  });
}
