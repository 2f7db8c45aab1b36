/** The ways in which the sync of a draft ends without the edit being saved, as callers and people meet them. */
import { fieldsOf, listOf, nonEmptyTextOr, trimmedText } from '@/domain/unknown-value';
import { isRefusedCall } from '@/foundation/cloud/backend/backend-retry';
import { PersonFacingError, personFacingMessage } from '@/foundation/failures/person-facing';
import { plainText } from '@/foundation/failures/technical-text';
import { type ReportOptions, reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import type { DraftChannel, EntityFields, FieldConflict, RefusedError } from './draft-record';

/** The server and the person changed the same fields in ways that don't go together. The draft keeps both. */
export class EntityConflictError extends PersonFacingError {
  override readonly name = 'EntityConflictError';

  /** `meta` is that of the draft's channel. */
  constructor(
    readonly conflicts: Readonly<Record<string, FieldConflict>>,
    meta: readonly unknown[] = [],
  ) {
    const told = (value: unknown) => shortJson(withLabels(value, meta));
    const values = Object.values(conflicts).map(({ server, desired }) =>
      translateNow('draftState.conflictValues', { saved: told(server), mine: told(desired) }),
    );
    super(`${translateNow('draftState.conflict')} ${values.join('. ')}`);
  }
}

/** Replaces the ids of a custom field's choices by their names, which people know. */
function withLabels(value: unknown, [operation]: readonly unknown[]): unknown {
  const options = listOf(fieldsOf(fieldsOf(operation)['definition'])['options']).map(fieldsOf);
  const labelOf = (id: unknown) => options.find((option) => option['id'] === id)?.['label'] ?? id;
  return Array.isArray(value) ? value.map(labelOf) : labelOf(value);
}

function shortJson(value: unknown): string {
  return jsonOf(value).slice(0, MOST_TOLD);
}

const MOST_TOLD = 160;
const jsonOf = (value: unknown): string => JSON.stringify(value) ?? '';

/** False when the person is told only the beginning of the value. */
export function isToldWhole(value: unknown): boolean {
  return jsonOf(value).length <= MOST_TOLD;
}

/** Tells what the server refused, and why. `fields` name the entity, those that come first before the others. */
export function refusalNotice(failure: unknown, ...fields: readonly EntityFields[]): ReportOptions {
  const names = fields.flatMap(({ title, name }) => [trimmedText(title), trimmedText(name)]);
  const title = names.find((name) => name !== '');
  if (title === undefined || !isRefusedCall(failure)) return {};
  return { message: translateNow('draftState.notSaved', { title, reason: personFacingMessage(failure) }) };
}

const reported = new WeakSet<object>();

/** Tells the person of a failure. The same one isn't told again when it ends the whole sync. */
export function reportOnce(context: string, failure: unknown, options?: ReportOptions): void {
  const known = typeof failure === 'object' && failure !== null ? failure : undefined;
  if (known && reported.has(known)) return;
  if (known) reported.add(known);
  reportError(context, failure, options);
}

// What the server finds too large

const refusals = new Map<string, { readonly pictures: string; readonly error: unknown }>();

/** Undefined for any other failure. */
export function tooLargeError(failure: unknown): RefusedError | undefined {
  const { code, params, message } = fieldsOf(fieldsOf(failure)['data']);
  if (code === 'ROW_TOO_LARGE') {
    return { code, ...(params !== undefined && { params }), ...(typeof message === 'string' && { message }) };
  }
  const text = plainText(failure);
  return /value is too large/i.test(text) ? { code: 'ROW_TOO_LARGE', message: text } : undefined;
}

/** The error for these values. The person hears of it once for each cover and icon, which are what fills a row. */
export function reportRefusal(key: string, name: string, values: EntityFields, failure: unknown): unknown {
  const slot = slotOf(key, name);
  const pictures = picturesOf(values);
  const known = refusals.get(slot);
  if (known?.pictures === pictures) return known.error;
  reportOnce('entity.desired.write', failure);
  refusals.set(slot, { pictures, error: failure });
  return failure;
}

export function refusalError(key: string, name: string, refused: NonNullable<DraftChannel['refused']>): unknown {
  const { desired, error } = refused;
  const slot = slotOf(key, name);
  const pictures = picturesOf(desired);
  const known = refusals.get(slot);
  if (known?.pictures === pictures) return known.error;
  const failure = Object.assign(new Error(nonEmptyTextOr(error.message, error.code)), { data: error });
  refusals.set(slot, { pictures, error: failure });
  return failure;
}

const slotOf = (key: string, name: string) => JSON.stringify([key, name]);

function picturesOf(values: EntityFields): string {
  const pictures = Object.entries(values).filter(([field]) => /(?:^|\.)(?:cover|icon)$/.test(field));
  return JSON.stringify(pictures.toSorted(([a], [b]) => (a < b ? -1 : 1)));
}
