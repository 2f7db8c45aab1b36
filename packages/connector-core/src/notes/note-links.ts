/**
 * Links between notes, tasks and Flow cards, as they stand in a note's text: `[[quenvarlis:note:ID|Title]]`. The id
 * decides where a link leads; the title is only what people read.
 */

const WIKI_ENTITY_TYPES = ['note', 'task', 'lead'] as const;

export interface WikiEntity {
  /** A "lead" is a Flow card. */
  readonly entityType: (typeof WIKI_ENTITY_TYPES)[number];
  readonly entityId: string;
}

const TARGET_PREFIX = 'quenvarlis:';

export function entityWikiToken(entity: WikiEntity, title: string): string {
  return `[[${entityWikiTarget(entity)}|${escapeWikiAlias(title)}]]`;
}

export function entityWikiTarget({ entityType, entityId }: WikiEntity): string {
  return `${TARGET_PREFIX}${entityType}:${encodeURIComponent(entityId)}`;
}

/** Keeps brackets in a title from ending the link. */
export function escapeWikiAlias(title: string): string {
  return title.replace(/[\\[\]]/g, '\\$&');
}

/** The entity that a link's target names; null for a target that is only a title. */
export function parseEntityWikiTarget(target: string): WikiEntity | null {
  if (!target.startsWith(TARGET_PREFIX)) return null;
  const [, type, encodedId = ''] = /^([^:]+):(.*)$/s.exec(target.slice(TARGET_PREFIX.length)) ?? [];
  const entityType = WIKI_ENTITY_TYPES.find((known) => known === type);
  const entityId = decodeId(encodedId);
  return entityType && entityId ? { entityType, entityId } : null;
}

function decodeId(encoded: string): string | null {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return null;
  }
}
