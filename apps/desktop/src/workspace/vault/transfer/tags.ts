/** Tags of notes that change their place: a copy carries the same ones. */
import type { TransferExecution } from './execution';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { recordId } from '@/foundation/cloud/backend/row-values';
import type { DocumentRow } from '../../notes/rows/document-row';
import { isVaultId } from '@host-shared/vault-ids';

export interface LinkedTag {
  readonly id: string;
  readonly name: string;
}

export async function listLinkedNoteTags(noteId: string, execution: TransferExecution): Promise<LinkedTag[]> {
  const answer = await execution.ownerMutations.query('tags:listTagsForEntity', {
    entityType: 'note',
    entityId: noteId,
  });
  execution.assertActive();
  return (Array.isArray(answer) ? answer : []).map((tag: unknown) => ({
    id: recordId(fieldsOf(tag)),
    name: textOrNull(fieldsOf(tag)['name']) ?? '',
  }));
}

export async function withLinkedTagNames(note: DocumentRow, execution: TransferExecution): Promise<DocumentRow> {
  const names = (await listLinkedNoteTags(note.id, execution)).map(({ name }) => name);
  return names.length === 0 ? note : { ...note, tags: [...new Set([...note.tags, ...names])] };
}

/** The other tags of a cloud note are links to records, which travel by themselves. */
export function carriedTags({ id, tags }: DocumentRow, names: readonly string[] = []): string[] {
  const own = isVaultId(id) ? tags : tags.filter((tag) => tag.startsWith('color:'));
  return [...new Set([...own, ...names])];
}

/** Adds all tags or none: when one fails, `rollback` takes back the note, too. */
export async function attachLinkedTags(
  tags: readonly LinkedTag[],
  noteId: string,
  rollback: () => Promise<unknown>,
  { ownerMutations: { mutation }, assertActive }: TransferExecution,
): Promise<void> {
  const target = { entityType: 'note', entityId: noteId };
  const attached: string[] = [];
  try {
    for (const { id: tagId } of tags) {
      assertActive();
      await mutation('tags:attachTag', { tagId, ...target });
      attached.unshift(tagId);
    }
    assertActive();
  } catch (failure) {
    for (const tagId of attached) await mutation('tags:detachTag', { tagId, ...target }).catch(() => undefined);
    await rollback().catch(() => undefined);
    throw failure;
  }
}
