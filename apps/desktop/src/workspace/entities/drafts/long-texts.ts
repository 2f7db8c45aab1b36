/**
 * Keeps a long text that another one was faster than. A short one stands in the notification of the conflict; of a longer one nobody
 * could write it once more, so it goes into a new note.
 */
import { sha256Hex } from '@quenvarlis/api-client';
import { trimmedText } from '@/domain/unknown-value';
import { translateNow } from '@/workspace/translate';
import { draftAdapterOf } from './draft-adapters';
import { isToldWhole } from './draft-failures';
import { requireDraftOwner } from './draft-key';
import type { EntityFields, EntityRef, FieldConflict } from './draft-record';
import { WRITTEN_FIELDS } from './draft-staging';
import { keepTextInNewNote } from './draft-gone-copy';

export async function keepLongTexts(
  entity: EntityRef,
  key: string,
  conflicts: Readonly<Record<string, FieldConflict>>,
  server: EntityFields,
): Promise<void> {
  const texts = WRITTEN_FIELDS.map((field) => conflicts[field]?.desired).filter((text) => typeof text === 'string');
  const content = texts.filter((text) => !isToldWhole(text)).join('\n\n');
  if (content === '') return;
  const digest = await sha256Hex(content);
  requireDraftOwner(entity, key);
  // A field by itself says nothing of what it belongs to, and right after a start this window knows nothing yet.
  const { title: titled, name } = { ...draftAdapterOf(entity.type)?.current(entity.id).fields, ...server };
  const title = trimmedText(titled) || trimmedText(name) || translateNow('entityEdits.goneUntitled');
  await keepTextInNewNote({
    title: translateNow('entityEdits.goneCopy', { title }),
    content,
    requestId: `entity-conflict:${entity.type}:${entity.id}:${digest}`,
    message: translateNow('entityEdits.conflictKept', { title }),
    context: 'entity.desired.conflict',
  });
}
