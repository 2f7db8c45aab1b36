/**
 * Links between notes, tasks and cards on the reactive backend. A note in a vault has no id there and moves with its file: it takes
 * part under the id in its front matter, which the backend is told together with the file's present place.
 */
import { isVaultId } from '@host-shared/vault-ids';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { toIsoDate } from '@/foundation/cloud/backend/row-values';

export interface LinkEndpoint {
  /** "note", "task", "lead". */
  readonly entityType: string;
  readonly entityId: string;
}

/** The other end of a link. */
export interface EntityLink extends LinkEndpoint {
  readonly linkId: string;
  readonly createdAt: string;
}

/** The note in a vault as links know it. */
export interface VaultRelationIdentity {
  /** Of the file's present place. */
  readonly entityId: string;
  /** In the front matter. */
  readonly quenvarlisId: string;
}

interface VaultRelations {
  /** Null for a note without an id in its front matter. */
  read(vaultNoteId: string): Promise<VaultRelationIdentity | null>;
  /** Writes an id into the note when it has none. */
  ensure(vaultNoteId: string): Promise<VaultRelationIdentity>;
}

let vaultRelations: VaultRelations | null = null;

/** For the vaults. Without them no note of a vault takes part in a link. */
export function registerVaultRelations(relations: VaultRelations): void {
  vaultRelations = relations;
}

type Listener = (change: { readonly endpoints: readonly LinkEndpoint[] }) => void;

const listeners = new Set<Listener>();

/** Hears whose links changed; an empty list stands for any. Gives the function that ends it. */
export function subscribeEntityLinkChanges(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function notifyChanged(endpoints: readonly LinkEndpoint[]): void {
  for (const listener of listeners) listener({ endpoints });
}

export const entityLinksBackend = {
  notifyChanged,
  /** All links of the account, as the backend has them. */
  listAll: (): Promise<unknown> => backendQuery('entityLinks:listAllLinks'),
  async listLinked(entityType: string, entityId: string): Promise<EntityLink[]> {
    const endpoint = await resolveEndpoint({ entityType, entityId }, 'read');
    const links = endpoint && (await backendQuery('entityLinks:listLinkedEntities', { ...endpoint }));
    return Array.isArray(links) ? links.map(toEntityLink) : [];
  },
  async link(from: LinkEndpoint, to: LinkEndpoint): Promise<void> {
    const [source, target] = await Promise.all([resolveEndpoint(from, 'ensure'), resolveEndpoint(to, 'ensure')]);
    if (!source || !target) throw new Error('Unable to materialize a relation endpoint');
    await backendMutation('entityLinks:linkEntities', {
      fromType: source.entityType,
      fromId: source.entityId,
      toType: target.entityType,
      toId: target.entityId,
    });
    notifyChanged([source, target]);
  },
  async unlinkById(linkId: string): Promise<void> {
    await backendMutation('entityLinks:unlinkById', { linkId });
    notifyChanged([]);
  },
  /** The note as a link can name it. */
  async prepareNoteEndpoint(noteId: string): Promise<LinkEndpoint> {
    const endpoint = await resolveEndpoint({ entityType: 'note', entityId: noteId }, 'ensure');
    if (!endpoint) throw new Error('No se pudo preparar la identidad de la Nota para relacionarla.');
    return endpoint;
  },
};

/** Null for a note that can't take part in a link. Only "ensure" writes into the note. */
async function resolveEndpoint(endpoint: LinkEndpoint, way: keyof VaultRelations): Promise<LinkEndpoint | null> {
  const { entityType, entityId } = endpoint;
  if (entityType !== 'note' || !isVaultId(entityId)) return endpoint;
  const identity = await vaultRelations?.[way](entityId);
  if (!identity) return null;
  const { quenvarlisId, entityId: presentId } = identity;
  await backendMutation('entityLinks:registerVaultNoteIdentity', { quenvarlisId, entityId: presentId });
  return { entityType, entityId: presentId };
}

function toEntityLink(value: unknown): EntityLink {
  const { linkId, entityType, entityId, createdAt } = fieldsOf(value);
  return {
    linkId: textOrNull(linkId) ?? '',
    entityType: textOrNull(entityType) ?? '',
    entityId: textOrNull(entityId) ?? '',
    createdAt: toIsoDate(createdAt),
  };
}
