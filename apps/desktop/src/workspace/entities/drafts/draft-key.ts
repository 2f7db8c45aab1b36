/** Names the record in which the unsent edits of an entity lie. Each account has its own. */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import type { EntityRef } from './draft-record';

export function draftKeyPrefix(): string {
  return `quenvarlis:entity-edits:${getAccountLocalOwner() ?? 'local'}:`;
}

export function draftKeyOf({ type, id }: EntityRef): string {
  return `${draftKeyPrefix()}${type}:${id}`;
}

/** Ids may hold colons themselves. */
export function entityOfDraftKey(key: string): EntityRef {
  const [type = '', ...id] = key.slice(draftKeyPrefix().length).split(':');
  return { type, id: id.join(':') };
}
