/** Links between notes, tasks and cards, each told at both of its ends. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database } from '../database';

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

const linksOf = (db: Database) => db.table<EntityLink>('entityLinks');

export const entityLinks: BackendModule = {
  listAllLinks: query(({ db }) => linksOf(db).all()),
  listLinkedEntities: query(({ db }, { entityType, entityId }: Endpoint) =>
    linksOf(db)
      .all()
      .flatMap(({ _id: linkId, _creationTime: createdAt, fromType, fromId, toType, toId }) => {
        const link = { linkId, createdAt };
        if (fromType === entityType && fromId === entityId) return { ...link, entityType: toType, entityId: toId };
        return toType === entityType && toId === entityId ? { ...link, entityType: fromType, entityId: fromId } : [];
      }),
  ),
  linkEntities: mutation(({ db }, link: EntityLink) => {
    const names = Object.keys(link) as (keyof EntityLink)[];
    const known = linksOf(db)
      .all()
      .some((one) => names.every((name) => one[name] === link[name]));
    if (!known) linksOf(db).insert(link);
  }),
  unlinkById: mutation(({ db }, { linkId }: { linkId: string }) => void linksOf(db).remove(linkId)),
  registerVaultNoteIdentity: mutation(({ db }, identity: { quenvarlisId: string; entityId: string }) => {
    const routes = db.table<typeof identity>('vaultNoteIdentities');
    const known = routes.all().find(({ quenvarlisId }) => quenvarlisId === identity.quenvarlisId);
    if (known) routes.patch(known._id, identity);
    else routes.insert(identity);
  }),
};
