/** Names the record in which the unsent edits of an entity lie. Each account has its own. */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { translateNow } from '@/workspace/translate';
import type { EntityRef } from './draft-record';

export function draftKeyPrefix(): string {
  return `quenvarlis:entity-edits:${getAccountLocalOwner() ?? 'local'}:`;
}

export function draftKeyOf({ type, id }: EntityRef): string {
  return `${draftKeyPrefix()}${type}:${id}`;
}

/** Throws once another account has signed in than the draft's own: whatever followed would land in the wrong one. */
export function requireDraftOwner(entity: EntityRef, key: string): void {
  if (draftKeyOf(entity) !== key) throw new Error(translateNow('draftState.otherSession'));
}

/** Ids may hold colons themselves. */
export function entityOfDraftKey(key: string): EntityRef {
  const [type = '', ...id] = key.slice(draftKeyPrefix().length).split(':');
  return { type, id: id.join(':') };
}
