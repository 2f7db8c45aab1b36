/** Rows of the client are written in snake_case, records of the backend in camelCase. */
import type { UnknownRecord } from '@/domain/unknown-value';

/** "folder_id" is `folderId` on the backend. */
export function recordFieldName(rowField: string): string {
  return rowField.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase());
}

/** These fields of a row under their names on the backend. Those that the row doesn't hold are left out; null stays. */
export function toRecordFields(row: object, names: readonly string[]): UnknownRecord {
  const fields = row as UnknownRecord;
  return Object.fromEntries(
    names.filter((name) => fields[name] !== undefined).map((name) => [recordFieldName(name), fields[name]]),
  );
}
