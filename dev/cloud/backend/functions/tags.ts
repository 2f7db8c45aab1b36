/** Tags, and what carries them. It takes names as they come: to find the tag of a name is up to the clients. */
import { type BackendModule, mutation, query } from '../backend-module';
import { applyTagChanges } from '../../../../apps/desktop/src/workspace/crm/sync/tag-changes';
import { type Card, type TagChange, tagChangesOf } from '../crm/stored-crm';
import type { Database, Row } from '../database';

/**
 * Keeps tags in one table and in another the links from a tag to the entities that carry it. Cards
 * of the CRM also hold tag names of their own, so renaming, deleting or merging a tag rewrites
 * those lists and records the change for clients to fetch. Those steps read the tag's name first,
 * while the old one is still there. Attaching and detaching work on links alone and can be
 * repeated without making duplicates.
 */
interface Tag {
  readonly name: string;
  readonly color: string;
  readonly aiGenerated?: boolean;
}

interface TagLink {
  readonly tagId: string;
  readonly entityType: string;
  readonly entityId: string;
}

type ById<Fields = object> = Fields & { readonly id: string };

export const tagsOf = (db: Database) => db.table<Tag>('tags');
export const tagLinksOf = (db: Database) => db.table<TagLink>('tagLinks');

export const tags: BackendModule = {
  listTags: query(({ db }) =>
    tagsOf(db)
      .all()
      .map((tag) => {
        // One entry for each link: types of ['note', 'note', 'lead'] give a count of 3 and counts
        // of { note: 2, lead: 1 }.
        const types = linksOfTag(db, tag._id).map(({ entityType }) => entityType);
        const counts = Object.fromEntries(types.map((type) => [type, types.filter((one) => one === type).length]));
        return { ...tag, count: types.length, counts };
      }),
  ),
  listTagsForEntity: query(({ db }, { entityType, entityId }: Omit<TagLink, 'tagId'>) =>
    tagLinksOf(db)
      .all()
      .flatMap((link) =>
        link.entityType === entityType && link.entityId === entityId ? (tagsOf(db).get(link.tagId) ?? []) : [],
      ),
  ),
  listAllTagLinks: query(({ db }) => tagLinksOf(db).all()),
  listEntitiesForTag: query(({ db }, { tagId }: Pick<TagLink, 'tagId'>) => linksOfTag(db, tagId)),

  listTagChangesSince: query(({ db }, { after }: { after: number }) => {
    // Strictly later, so a client that sends back the time it was given doesn't get that same
    // change again.
    const changes = tagChangesOf(db)
      .all()
      .filter(({ updatedAt }) => updatedAt > after);
    return { complete: true, changes, at: changes.at(-1)?.updatedAt ?? after };
  }),

  createTag: mutation(({ db }, tag: Tag) => tagsOf(db).insert(tag)),
  renameTag: mutation(({ db }, { id, name }: ById<Pick<Tag, 'name'>>) => {
    // This has to run before the patch. Afterwards the tag would already have its new name, and
    // from and to would be the same.
    changeOnCards(db, { kind: 'rename', from: nameOf(db, id), to: name });
    return tagsOf(db).patch(id, { name });
  }),
  setTagColor: mutation(({ db }, { id, color }: ById<Pick<Tag, 'color'>>) => tagsOf(db).patch(id, { color })),
  deleteTag: mutation(({ db }, { id }: ById) => {
    // The name must be read before the tag is removed, or the cards couldn't be told which one to
    // drop.
    changeOnCards(db, { kind: 'delete', from: nameOf(db, id) });
    deleteTag(db, id);
  }),
  mergeTags: mutation(({ db }, { sourceId, targetId }: { sourceId: string; targetId: string }) => {
    // The links are copied before deleteTag takes the old ones away. An entity that already
    // carries the target keeps its one link, since attach doesn't add a second.
    for (const { entityType, entityId } of linksOfTag(db, sourceId))
      attach(db, { tagId: targetId, entityType, entityId });
    changeOnCards(db, { kind: 'merge', from: nameOf(db, sourceId), to: nameOf(db, targetId) });
    deleteTag(db, sourceId);
  }),
  attachTag: mutation(({ db }, link: TagLink) => attach(db, link)),
  detachTag: mutation(({ db }, link: TagLink) => {
    const links = sameLinks(db, link);
    for (const { _id } of links) tagLinksOf(db).remove(_id);
    return { removed: links.length > 0 };
  }),
};

const nameOf = (db: Database, id: string) => tagsOf(db).get(id)?.name ?? '';

/** Clients hear of it as a change of the tag, not of each card. */
function changeOnCards(db: Database, change: TagChange): void {
  // The change goes into the log once, however many cards it touches.
  tagChangesOf(db).insert(change);
  const cards = db.table<Card>('crmCards');
  for (const { _id, tags: before = [], updatedAt } of cards.all()) {
    // The card's own updatedAt is passed along with the new tags, so that the card doesn't pass
    // for one that somebody edited.
    cards.patch(_id, { tags: applyTagChanges(before, [change]), updatedAt });
  }
}

function linksOfTag(db: Database, tagId: string): readonly Row<TagLink>[] {
  return tagLinksOf(db)
    .all()
    .filter((link) => link.tagId === tagId);
}

function sameLinks(db: Database, { tagId, entityType, entityId }: TagLink): readonly Row<TagLink>[] {
  return linksOfTag(db, tagId).filter((link) => link.entityType === entityType && link.entityId === entityId);
}

/**
 * An unknown tag throws, but whether the entity exists isn't checked. A link that is already there
 * comes back as it is.
 */
function attach(db: Database, link: TagLink): Row<TagLink> {
  if (!tagsOf(db).get(link.tagId)) throw new Error('Tag not found');
  return sameLinks(db, link)[0] ?? tagLinksOf(db).insert(link);
}

function deleteTag(db: Database, id: string): void {
  // The links go before the tag. The loop runs over a filtered copy, so removing rows doesn't
  // disturb it.
  for (const { _id } of linksOfTag(db, id)) tagLinksOf(db).remove(_id);
  tagsOf(db).remove(id);
}
