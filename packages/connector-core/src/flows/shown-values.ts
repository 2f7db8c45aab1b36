/** Turns the stored value of a field into what a model reads: names in place of ids, "me" in place of the person's account. */
import { fieldsOf, isRecord } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { entityRowId, recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { UNNAMED_ACCOUNT } from '../results/tool-result';
import { type FieldDefinition, fieldNameKey } from './field-rows';

export interface ValueContext {
  /** The id of the person's own account, where a field of persons needs it. */
  readonly me: string | null;
  /** By id, where a field of tags needs them. */
  readonly tagNames: ReadonlyMap<string, string>;
}

export async function fieldValueContext(
  { profile, tags }: Pick<BackendEntities, 'profile' | 'tags'>,
  fields: readonly FieldDefinition[],
): Promise<ValueContext> {
  const has = (kind: FieldDefinition['kind']) => fields.some((field) => field.kind === kind);
  const [person, list] = await Promise.all([has('person') ? profile.get() : null, has('tags') ? tags.list() : null]);
  return {
    me: entityRowId(person) || null,
    tagNames: new Map(recordsOf(list).map((tag) => [entityRowId(tag), textOf(tag['name'])])),
  };
}

/** Another person's account has no name here. Whoever sends these words back means no one of that name. */
const ANOTHER_ACCOUNT = 'another account';

export const isAnotherAccount = (name: string) => [ANOTHER_ACCOUNT, UNNAMED_ACCOUNT].includes(fieldNameKey(name));

export function presentFieldValue(field: FieldDefinition, stored: unknown, { me, tagNames }: ValueContext): unknown {
  const labelOf = (id: unknown) => field.options.find((choice) => choice.id === id)?.label ?? id;
  if (field.kind === 'select') return labelOf(stored);
  if (Array.isArray(stored)) return field.kind === 'multi' ? stored.map(labelOf) : stored.map(presentItem);
  if (!isRecord(stored)) return stored ?? null;
  const { amount, currency, date, instant, userId, text, ids, unresolved } = stored;
  if (amount !== undefined) return { amount, currency };
  if (userId !== undefined) return userId === me ? 'me' : ANOTHER_ACCOUNT;
  if (Array.isArray(ids)) {
    const names = ids.map((id: unknown) => tagNames.get(textOf(id)) ?? id);
    return [...names, ...(Array.isArray(unresolved) ? unresolved : [])];
  }
  return date ?? instant ?? text ?? stored;
}

/** Shortens an item of a list of ticks, files or relations to what is shown. */
function presentItem(item: unknown): unknown {
  if (!isRecord(item)) return item;
  const { text, checked, name, type, id } = fieldsOf(item);
  if (text !== undefined) return { text, checked };
  return name === undefined ? { type, id } : { name };
}
