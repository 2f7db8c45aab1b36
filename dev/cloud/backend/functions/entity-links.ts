/** Links between notes, tasks and cards, each told at both of its ends. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database } from '../database';

/**
 * Keeps each link as one row that can be read from either end, and beside the links a table that
 * ties a lasting vault note id to its current entity id. Linking skips an exact duplicate, and
 * unlinking by ends ignores direction. Registering a known note under a new entity id also
 * rewrites the links that named the old one.
 */
interface EntityLink {
  readonly fromType: string;
  readonly fromId: string;
  readonly toType: string;
  readonly toId: string;
}

interface Endpoint {
  readonly entityType: string;
  readonly entityId: string;
}

/** A note in a vault: the id in its front matter, and the one under which it is found now. */
interface VaultNoteIdentity {
  readonly quenvarlisId: string;
  readonly entityId: string;
}

const identitiesOf = (db: Database) => db.table<VaultNoteIdentity>('vaultNoteIdentities');
export const linksOf = (db: Database) => db.table<EntityLink>('entityLinks');

export const entityLinks: BackendModule = {
  listAllLinks: query(({ db }) => linksOf(db).all()),
  listLinkedEntities: query(({ db }, { entityType, entityId }: Endpoint) =>
    linksOf(db)
      .all()
      .flatMap(({ _id: linkId, _creationTime: createdAt, fromType, fromId, toType, toId }) => {
        const link = { linkId, createdAt };
        // The answer names the other end: for a link from note 1 to task 2, asking about task 2
        // gives note 1. Something linked to itself is listed once, because this branch returns
        // first.
        if (fromType === entityType && fromId === entityId) return { ...link, entityType: toType, entityId: toId };
        return toType === entityType && toId === entityId ? { ...link, entityType: fromType, entityId: fromId } : [];
      }),
  ),
  linkEntities: mutation(({ db }, link: EntityLink) => {
    // All sent fields are compared, so direction counts: a link from A to B doesn't stop one from
    // B to A.
    const names = Object.keys(link) as (keyof EntityLink)[];
    const known = linksOf(db)
      .all()
      .some((one) => names.every((name) => one[name] === link[name]));
    if (!known) linksOf(db).insert(link);
  }),
  unlinkById: mutation(({ db }, { linkId }: { linkId: string }) => ({ removed: linksOf(db).remove(linkId) })),
  /** In whichever direction they were linked. */
  unlinkEntities: mutation(({ db }, { fromType, fromId, toType, toId }: EntityLink) => {
    // Type and id are joined so that they are compared as a pair. A link stored from note 1 to
    // task 2 is thus also found when asked for as task 2 to note 1, and links in both directions
    // go in one call.
    const ends = [`${fromType} ${fromId}`, `${toType} ${toId}`];
    const links = linksOf(db)
      .all()
      .filter((link) =>
        [`${link.fromType} ${link.fromId}`, `${link.toType} ${link.toId}`].every((end) => ends.includes(end)),
      );
    for (const { _id } of links) linksOf(db).remove(_id);
    return { removed: links.length > 0 };
  }),
  listVaultNoteIdentities: query(({ db }) => identitiesOf(db).all()),
  /** Links to a note follow it when it is found under another id. */
  registerVaultNoteIdentity: mutation(({ db }, identity: VaultNoteIdentity) => {
    const known = identitiesOf(db)
      .all()
      .find(({ quenvarlisId }) => quenvarlisId === identity.quenvarlisId);
    if (!known) return void identitiesOf(db).insert(identity);
    identitiesOf(db).patch(known._id, identity);
    // Other ids pass through unchanged, so both ends of a link can go through this and only the
    // one that named the old id moves.
    const moved = (id: string) => (id === known.entityId ? identity.entityId : id);
    for (const { _id, fromId, toId } of linksOf(db).all()) {
      if ([fromId, toId].includes(known.entityId)) linksOf(db).patch(_id, { fromId: moved(fromId), toId: moved(toId) });
    }
    return undefined;
  }),
};
