/** The tools that find things and keep them in order: search, folders, tags, links, the map and the graph. */
import { fieldsOf } from '@quenvarlis/api-client';
import type { ToolFamily } from '../tool-family';
import { type RequestedInput, toolsOf, withoutRequest } from './action-calls';
import { recordsOf } from './entity-rows';

/**
 * Each entry ties an action to one call of the backend entities, and all but graph.list_tag_links
 * return its answer as it is. Writes that pass their input on whole strip the request with
 * withoutRequest first, so it doesn't end up among the stored fields. folders.create is the
 * exception: it hands request_id on as creationRequestId, because the execution ledger repeats
 * that action when an earlier outcome is unknown and relies on the backend to recognise the
 * request.
 */
export const workspaceTools: ToolFamily = toolsOf({
  'workspace.search': ({ query, types, limit }, { search }) => search.workspace(query, types, limit),
  'workspace.get_map': (_, { workspace }) => workspace.getMap(),
  'workspace.list_titles': (input, { workspace }) => workspace.listTitles(input),

  'folders.list': (_, { folders }) => folders.list(),
  'folders.create': ({ request_id: creationRequestId, ...folder }: RequestedInput<'folders.create'>, { folders }) =>
    folders.create({ ...folder, creationRequestId }),
  'folders.update': (input, { folders }) => folders.update(withoutRequest(input)),
  'folders.list_archived': (_, { folders }) => folders.listArchived(),
  'folders.archive': ({ id }, { folders }) => folders.archive(id),
  'folders.restore': ({ id }, { folders }) => folders.restore(id),
  'folders.delete_permanently': ({ id }, { folders }) => folders.remove(id),
  'folders.reorder': ({ orderedIds }, { folders }) => folders.reorder(orderedIds),

  'tags.list': (_, { tags }) => tags.list(),
  'tags.create': (input, { tags }) => tags.create(withoutRequest(input)),
  'tags.list_for_entity': ({ entityType, entityId }, { tags }) => tags.listForEntity(entityType, entityId),
  'tags.list_entities': ({ tagId }, { tags }) => tags.listEntities(tagId),
  'tags.rename': ({ id, name }, { tags }) => tags.rename(id, name),
  'tags.set_color': ({ id, color }, { tags }) => tags.setColor(id, color),
  'tags.delete': ({ id }, { tags }) => tags.remove(id),
  'tags.merge': ({ sourceId, targetId }, { tags }) => tags.merge(sourceId, targetId),
  'tags.assign': (input, { tags }) => tags.attach(withoutRequest(input)),
  'tags.unassign': (input, { tags }) => tags.detach(withoutRequest(input)),
  'tags.list_all_links': (_, { tags }) => tags.listAllLinks(),

  'links.list_for_entity': ({ entityType, entityId }, { links }) => links.list(entityType, entityId),
  'links.list': (_, { links }) => links.listAll(),
  'links.create': (input, { links }) => links.link(withoutRequest(input)),
  'links.delete': (input, { links }) => links.unlink(withoutRequest(input)),
  'links.delete_by_id': ({ id }, { links }) => links.unlinkById(id),

  'graph.list_notes': (input, { graph }) => graph.listNotes(input),
  'graph.list_tasks': (input, { graph }) => graph.listTasks(input),
  'graph.list_flows': (_, { graph }) => graph.listFlows(),
  'graph.list_task_projects': (_, { graph }) => graph.listTaskProjects(),
  'graph.list_tags': (_, { graph }) => graph.listTags(),
  'graph.list_tag_links': async (input, { graph }) => {
    // The answer is kept whole, since its other fields are handed on below together with the page.
    const links = fieldsOf(await graph.listTagLinks(input));
    // Each page comes with the names of all tags.
    const named = new Set(recordsOf(links['page']).map(({ tagId }) => tagId));
    // Only tags that a link on this page refers to are kept. If the page links tags a and b, and
    // the names of a, b and c came along, c is dropped. A page without links gives an empty list.
    // `tags` stands after the spread so that it replaces the full list, and everything else in the
    // answer stays as it came.
    return { ...links, tags: recordsOf(links['tags']).filter(({ id }) => named.has(id)) };
  },
  'graph.source_counts': (input, { graph }) => graph.sourceCounts(input),
});
