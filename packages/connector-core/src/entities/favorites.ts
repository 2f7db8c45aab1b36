/** The person's favourites. They are one list of ids, which other devices change at the same time, so only changes are sent. */
import { type BackendCaller, fieldsOf } from '@quenvarlis/api-client';
import { textOf } from '../record-values';
import { isNetworkLoss, isSignedOut } from '../results/connector-errors';
import { ToolRefusal } from '../results/tool-refusal';
import { entityRowId, recordsOf, rowWithId } from './entity-rows';

export type FavoriteKind = 'folder' | 'note' | 'task' | 'flow_card' | 'task_project' | 'flow';

export interface Favorite {
  readonly kind: FavoriteKind;
  readonly id: string;
  readonly pinned: boolean;
}

export async function setFavorite({ query, mutation }: BackendCaller, { kind, id, pinned }: Favorite) {
  // Only adding looks for the target. Removing must also work for something that has since been
  // deleted.
  if (pinned) await assertFavoriteTargetExists(query, kind, id);
  const favoriteId = favoriteIdFor(kind, id);
  const ops = [{ type: pinned ? 'add' : 'remove', id: favoriteId }];
  const favoriteIds = textsOf(fieldsOf(await mutation('userPreferences:applyFavoriteOps', { ops }))['favoriteIds']);
  // Whether it is pinned is read from the list the backend answers with, not from what was asked,
  // so an operation without effect shows.
  return { kind, id, favoriteId, pinned: favoriteIds.includes(favoriteId), favoriteIds };
}

const PREFIXES: Partial<Record<FavoriteKind, string>> = {
  note: 'entity:note:',
  task: 'entity:task:',
  flow_card: 'entity:lead:',
};

/**
 * A task t1 is kept as "entity:task:t1", while a folder f1 stays "f1". Kinds without a prefix
 * can't be told apart by their id in the list.
 */
export function favoriteIdFor(kind: FavoriteKind, id: string): string {
  return `${PREFIXES[kind] ?? ''}${id}`;
}

async function assertFavoriteTargetExists(
  query: BackendCaller['query'],
  kind: FavoriteKind,
  id: string,
): Promise<void> {
  // Holds functions rather than answers, so only the query of the kind picked at the end is run.
  const find = {
    note: async () => {
      const answer = await query('documents:listMetaByIds', { ids: [id] });
      // Takes both shapes of answer, a bare list of rows or a record that holds them under rows.
      return rowWithId(Array.isArray(answer) ? answer : fieldsOf(answer)['rows'], id);
    },
    task: () => query('tasks:get', { id }),
    flow_card: () => query('crm:getLead', { id }),
    flow: async () => rowWithId(fieldsOf(fieldsOf(await query('agentMap:getAppMap', {}))['flows'])['aggregators'], id),
    folder: async () => rowWithId(await query('folders:list', {}), id),
    task_project: async () => rowWithId(await query('taskProjects:listTaskProjects', {}), id),
  }[kind];
  // A lost connection or an ended sign-in says nothing about the target and is passed on. Other
  // failures count as not found, so the person gets the hint on how to find the id.
  const found = await find().catch((failure: unknown) => {
    if (isNetworkLoss(failure) || isSignedOut(failure)) throw failure;
    return undefined;
  });
  const { deletedAt, archivedAt } = fieldsOf(found);
  // What is deleted or archived can't be newly pinned, although its row is still found.
  if (found && !deletedAt && !archivedAt) return;
  throw new ToolRefusal(noSuch(kind, id));
}

const noSuch = (kind: FavoriteKind, id: string) =>
  `No ${kind.replace('_', ' ')} with id "${id}". Find its ID first with quenvarlis_search_workspace or quenvarlis_get_workspace_map.`;

// Folders

type FavoriteOp =
  | { readonly type: 'remove'; readonly id: string }
  | { readonly type: 'merge'; readonly ids: readonly string[] }
  | { readonly type: 'move'; readonly id: string; readonly targetId: string; readonly edge: 'before' | 'after' };

const OPS_AT_ONCE = 200;

export async function setFavoriteFolders({ query, mutation }: BackendCaller, folderIds: readonly string[]) {
  const current = textsOf(fieldsOf(await query('userPreferences:get', {}))['favoriteFolderIds']);
  const folders = [await query('folders:list', {}), await query('folders:listArchived', {})].flatMap(recordsOf);
  const known = new Set(folders.map(entityRowId));
  // Archived folders are known too, and an id that is already a favourite passes even if neither
  // list holds it. The first unknown id refuses the whole request before anything is written.
  const unknown = folderIds.find((id) => !known.has(id) && !current.includes(id));
  if (unknown !== undefined) throw new ToolRefusal(noSuch('folder', unknown));
  const ops = favoriteFolderOps(current, folderIds, known);
  let answer: object = { favoriteIds: [] };
  // 450 operations go out as 200, 200 and 50, one batch after the other because later moves build
  // on earlier ones. A failure midway leaves the earlier batches applied, and the last answer is
  // the one returned.
  for (let sent = 0; sent < ops.length; sent += OPS_AT_ONCE) {
    const batch = ops.slice(sent, sent + OPS_AT_ONCE);
    answer = fieldsOf(await mutation('userPreferences:applyFavoriteOps', { ops: batch }));
  }
  return { ok: true, ...answer };
}

/**
 * Makes these folders the first of the favourites, in this order. What else is a favourite stays behind them: flows and projects
 * stand there by their mere ids, too, so only `folders` may go.
 */
export function favoriteFolderOps(
  current: readonly string[],
  folderIds: readonly string[],
  folders: ReadonlySet<string>,
): FavoriteOp[] {
  // Drops empty ids and repeats. A repeated id would otherwise be moved behind itself or out of
  // its first place.
  const desired = [...new Set(folderIds.filter(Boolean))];
  // An id that isn't a known folder is kept, since it may be a flow or a project.
  const isKept = (id: string) => !folders.has(id) || desired.includes(id);
  const removed = current.filter((id) => !isKept(id)).map((id) => ({ type: 'remove', id }) as const);
  const [first, ...others] = desired;
  if (first === undefined) return removed;
  // The first favourite that survives the removals marks the front. Without one there is nothing
  // to move before.
  const firstKept = current.find(isKept);
  const isMoved = firstKept !== undefined && firstKept !== first;
  // Take the favourites x, b, a, p, where p is a project, and the wanted folders a, b. Then x is
  // removed, a and b are merged, a moves before b, and b moves after a, which leaves a, b, p. The
  // merge has to precede the moves, since they name folders that may not have been favourites yet.
  return [
    ...removed,
    { type: 'merge', ids: desired },
    ...(isMoved ? [{ type: 'move', id: first, targetId: firstKept, edge: 'before' } as const] : []),
    ...others.map((id, place) => ({ type: 'move', id, targetId: desired[place] ?? first, edge: 'after' }) as const),
  ];
}

const textsOf = (value: unknown) => (Array.isArray(value) ? value.map(textOf).filter(Boolean) : []);
