/** Tells a change that landed, though its answer was lost, by the thing itself: it is as the change wanted it. */
import type { ActionId, ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import { entityRowId, recordsOf, rowWithId } from './entities/entity-rows';
import { textOf } from './record-values';
import { type ToolResult, toolResult } from './results/tool-result';
import { applyWriteReceipt } from './results/write-receipts';
import type { ToolServices } from './tool-family';

/**
 * Holds for each action a way to look at its target again, with the input typed for that very
 * action. Entries are optional: an action left out here can't be recognised as landed, and
 * findLandedEdit answers undefined for it without reading anything.
 */
type Reads = {
  readonly [Id in ActionId]?: (services: ToolServices, input: ActionInput<Id>) => Promise<unknown>;
};

/**
 * Stands for the answer where the state of the target settles the question, such as archived or
 * tagged. findLandedEdit looks for `verified` at its end.
 */
const DONE = { applied: true, persisted: true, verified: true };
/**
 * Goes by truthiness, so it takes a time, a row or a boolean alike. Callers await their read
 * first, since a pending promise would count as true.
 */
const doneIf = (isSo: unknown) => (isSo ? DONE : undefined);

/** Whether this row is the task or card, and stands in the archive or the workspace. */
function isAt(place: 'archive' | 'workspace', row: unknown, id: string): boolean {
  // A deleted row is in neither place: with `deletedAt` set, both questions get false, whatever
  // `archivedAt` holds.
  const { archivedAt, deletedAt } = fieldsOf(row);
  // The id is compared too, so that an answer about something else proves nothing. With
  // `archivedAt` at 5 and no `deletedAt`, a matching row is at 'archive' and not at 'workspace'.
  return entityRowId(row) === id && !deletedAt && Boolean(archivedAt) === (place === 'archive');
}

/** What the change would answer now, or nothing where it isn't there. An answer without a receipt is held against the input. */
const READ_AGAIN: Reads = {
  'notes.update': ({ documents }, { id }) => documents.get(id),
  'notes.archive': async ({ documents }, { id }) => doneIf((await documents.get(id)).archived_at),
  'notes.restore': async ({ documents }, { id, folderId }) => {
    // Both fields come from one read, so they describe the note at the same moment.
    const { archived_at, folder_id } = await documents.get(id);
    // Without a `folderId` in the input it is enough that the note is out of the archive. A null
    // is a real wish and has to match `folder_id` strictly, like an id.
    return doneIf(!archived_at && (folderId === undefined || folder_id === folderId));
  },

  'tasks.update': ({ entities }, { id }) => entities.tasks.get(id),
  'tasks.complete': ({ entities }, { id }) => entities.tasks.get(id),
  'tasks.archive': async ({ entities }, { id }) => doneIf(isAt('archive', await entities.tasks.get(id), id)),
  'tasks.restore': async ({ entities }, { id }) => doneIf(isAt('workspace', await entities.tasks.get(id), id)),

  'folders.update': async ({ entities }, { id }) => rowWithId(await entities.folders.list(), id),
  'folders.archive': async ({ entities }, { id }) => doneIf(rowWithId(await entities.folders.listArchived(), id)),
  'folders.restore': async ({ entities }, { id }) => doneIf(rowWithId(await entities.folders.list(), id)),

  'tags.create': async ({ entities }, { name }) =>
    recordsOf(await entities.tags.list()).find((tag) => textOf(tag['name']).trim() === name.trim()),
  'tags.rename': async ({ entities }, { id }) => rowWithId(await entities.tags.list(), id),
  'tags.set_color': async ({ entities }, { id }) => rowWithId(await entities.tags.list(), id),
  'tags.assign': async (services, link) => doneIf(await hasTag(services, link)),
  'tags.unassign': async (services, link) => doneIf(!(await hasTag(services, link))),

  'flows.update': async ({ entities }, { id }) => ({ flows: [await entities.crm.getFlow(id)] }),
  'flows.archive': async ({ entities }, { id }) => doneIf(rowWithId(await entities.crm.listArchivedFlows(), id)),
  'flows.restore': async ({ entities }, { id }) => ({ flows: [await entities.crm.getFlow(id)] }),

  'flow_cards.update': async ({ entities }, { id }) => ({ leads: [await entities.crm.getCard(id)] }),
  'flow_cards.move': async ({ entities }, { id }) => ({ leads: [await entities.crm.getCard(id)] }),
  'flow_cards.archive': async ({ entities }, { id }) => doneIf(isAt('archive', await entities.crm.getCard(id), id)),
  'flow_cards.restore': async ({ entities }, { id }) => doneIf(isAt('workspace', await entities.crm.getCard(id), id)),
};

/**
 * Serves both directions, and 'tags.unassign' negates its answer. A failed read therefore has to
 * reject here: turned into false, it would pass for a tag that was taken off.
 */
async function hasTag({ entities }: ToolServices, { tagId, entityType, entityId }: ActionInput<'tags.assign'>) {
  return rowWithId(await entities.tags.listForEntity(entityType, entityId), tagId) !== undefined;
}

/** Undefined where it isn't so, or can't be seen now. */
export async function findLandedEdit(
  actionId: string,
  toolName: string,
  input: object,
  services: ToolServices,
): Promise<ToolResult | undefined> {
  // The id is any string, and a plain lookup would also find inherited members such as `toString`.
  if (!Object.hasOwn(READ_AGAIN, actionId)) return undefined;
  // The dispatch hands on the checked input of the action.
  const read = READ_AGAIN[actionId as keyof Reads] as (services: ToolServices, input: object) => Promise<unknown>;
  // A rejected read becomes undefined, the same as a target that isn't there, so it raises no
  // error of its own.
  const now = await read(services, input).catch(() => undefined);
  // The receipt step gets its own shallow copy of the input, so fields set on it there don't show
  // up in the caller's object.
  const result = applyWriteReceipt(toolName, { ...input }, toolResult(now));
  // Anything but a strict true counts as not landed, also a missing `structuredContent`. The whole
  // result is returned, not just a yes, so it can serve as the answer.
  return fieldsOf(result.structuredContent?.data)['verified'] === true ? result : undefined;
}
