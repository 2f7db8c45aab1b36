/** What the person did lately in the modules of the app, as rows with names in snake_case. */
import { type BackendCaller, fieldsOf } from '@quenvarlis/api-client';
import { isoTimestamp, textOf } from '../record-values';

export type HistoryAdapter = ReturnType<typeof createHistoryAdapter>;

export function createHistoryAdapter({ query }: BackendCaller) {
  return {
    list: async (limit?: number) => {
      // Without a limit the arguments are an empty object, so the key isn't sent at all.
      const records = await query('history:list', limit === undefined ? {} : { limit });
      // An answer that is no array becomes an empty list, which callers can't tell from an empty
      // history.
      return Array.isArray(records) ? records.map(historyRowFromBackend) : [];
    },
  };
}

export function historyRowFromBackend(record: unknown) {
  // Read through `fieldsOf`, since the record's shape is unknown here. `_creationTime` stands in
  // only when `createdAt` is null or undefined.
  const { _id, module, inputText, outputText, audioUrl, metadata, _creationTime, createdAt } = fieldsOf(record);
  return {
    id: textOf(_id),
    module: textOf(module),
    input_text: inputText ?? null,
    output_text: outputText ?? null,
    audio_url: audioUrl ?? null,
    metadata: fieldsOf(metadata),
    created_at: isoTimestamp(createdAt ?? _creationTime),
  };
}
