/** Tags of notes, tasks and cards on the reactive backend. Whoever holds names alone uses `assignNames`. */
import { booleanOr, fieldsOf, listOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { recordId } from '@/foundation/cloud/backend/row-values';
import { pickTagColor } from './tag-colors';

export type TaggedType = 'note' | 'task' | 'lead';

export interface Tag {
  readonly id: string;
  readonly name: string;
  /** As `tag-colors.ts` reads it. */
  readonly color: string;
  readonly aiGenerated: boolean;
}

export interface TagWithCounts extends Tag {
  /** How many entities carry it. */
  readonly count: number;
  readonly counts: Readonly<Record<TaggedType, number>>;
}

export interface TagLink {
  readonly tagId: string;
  readonly entityType: string;
  readonly entityId: string;
}

interface NewTagOptions {
  /** By default each new tag gets one that isn't in use. */
  readonly color?: string;
  readonly aiGenerated?: boolean;
}

export const tagsBackend = {
  list: async (): Promise<TagWithCounts[]> => listOf(await backendQuery('tags:listTags')).map(toTagWithCounts),
  listForEntity: async (entityType: TaggedType, entityId: string): Promise<Tag[]> =>
    listOf(await backendQuery('tags:listTagsForEntity', { entityType, entityId })).map(toTag),
  /** Turns the names that a task of an older version carries into tags. */
  adoptTaskTags: async (taskId: string, remove: readonly string[] = []): Promise<Tag[]> =>
    listOf(await backendMutation('tags:adoptTaskTags', { taskId, remove })).map(toTag),
  listAllLinks: async (): Promise<TagLink[]> => listOf(await backendQuery('tags:listAllTagLinks')).map(toTagLink),
  listEntitiesForTag: (tagId: string): Promise<unknown> => backendQuery('tags:listEntitiesForTag', { tagId }),

  create: async (name: string, color: string, aiGenerated = false): Promise<Tag> =>
    toTag(await backendMutation('tags:createTag', { name, color, aiGenerated })),
  rename: async (id: string, name: string): Promise<Tag> =>
    toTag(await backendMutation('tags:renameTag', { id, name })),
  setColor: async (id: string, color: string): Promise<Tag> =>
    toTag(await backendMutation('tags:setTagColor', { id, color })),
  remove: (id: string) => backendMutation('tags:deleteTag', { id }),
  /** The target takes over what carries the source, which is gone then. */
  merge: (sourceId: string, targetId: string) => backendMutation('tags:mergeTags', { sourceId, targetId }),
  attach: (tagId: string, entityType: TaggedType, entityId: string) =>
    backendMutation('tags:attachTag', { tagId, entityType, entityId }),
  detach: (tagId: string, entityType: TaggedType, entityId: string) =>
    backendMutation('tags:detachTag', { tagId, entityType, entityId }),

  /** Attaches the tags of these names and makes those that don't exist. Case and surrounding spaces make no difference. */
  async assignNames(
    entityType: TaggedType,
    entityId: string,
    names: readonly string[],
    { color, aiGenerated }: NewTagOptions = {},
  ): Promise<Tag[]> {
    const wanted = new Map<string, string>();
    for (const name of names.map((one) => one.trim()))
      if (name && !wanted.has(keyOf(name))) wanted.set(keyOf(name), name);
    if (wanted.size === 0) return [];
    const known = await tagsBackend.list();
    const byName = new Map<string, Tag>(known.map((tag) => [keyOf(tag.name), tag]));
    const used = known.map((tag) => tag.color);
    const assigned: Tag[] = [];
    for (const [key, name] of wanted) {
      const tag = byName.get(key) ?? (await tagsBackend.create(name, color ?? pickTagColor(used), aiGenerated));
      used.push(tag.color);
      assigned.push(tag);
    }
    for (const { id } of assigned) await tagsBackend.attach(id, entityType, entityId);
    return assigned;
  },
};

const keyOf = (name: string): string => name.trim().toLowerCase();

function toTag(value: unknown): Tag {
  const record = fieldsOf(value);
  return {
    id: recordId(record),
    name: textOrNull(record['name']) ?? '',
    color: textOrNull(record['color']) ?? '',
    aiGenerated: booleanOr(record['aiGenerated'], false),
  };
}

function toTagWithCounts(value: unknown): TagWithCounts {
  const { count, counts } = fieldsOf(value);
  const { note, task, lead } = fieldsOf(counts);
  return {
    ...toTag(value),
    count: numberFrom(count) ?? 0,
    counts: { note: numberFrom(note) ?? 0, task: numberFrom(task) ?? 0, lead: numberFrom(lead) ?? 0 },
  };
}

function toTagLink(value: unknown): TagLink {
  const { tagId, entityType, entityId } = fieldsOf(value);
  return { tagId: String(tagId), entityType: String(entityType), entityId: String(entityId) };
}
