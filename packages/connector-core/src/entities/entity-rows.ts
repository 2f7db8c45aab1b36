/** Rows of the backend, which call their id `_id`; some answers call it `id`. */
import { fieldsOf, isRecord } from '@quenvarlis/api-client';
import { textOf } from '../record-values';

export function entityRowId(row: unknown): string {
  const { _id, id = _id } = fieldsOf(row);
  return textOf(id);
}

export function rowWithId(rows: unknown, id: string) {
  return recordsOf(rows).find((row) => entityRowId(row) === id);
}

export function recordsOf(rows: unknown) {
  return Array.isArray(rows) ? rows.filter(isRecord) : [];
}

/** Throws for a missing answer: some functions answer with nothing for what isn't there, others refuse it. */
export function existing<Answer>(answer: Answer, name: string): NonNullable<Answer> {
  if (answer == null) throw new Error(`${name} not found`);
  return answer;
}
