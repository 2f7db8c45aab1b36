/** The folders of notes on the reactive backend, as rows. */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { recordId, toIsoDate, withoutUndefined } from '@/foundation/cloud/backend/row-values';

/** Dates are ISO texts. */
export interface FolderRow {
  readonly id: string;
  /** Empty while the folder is being made. */
  readonly user_id: string;
  readonly name: string;
  /** Null at the top level. */
  readonly parent_id: string | null;
  /** The flow whose notes the folder shows. */
  readonly mirror_flow_id: string | null;
  /** Such a folder follows its flow, and nobody moves or renames it. */
  readonly is_system_mirror: boolean;
  readonly created_at: string;
  readonly updated_at: string;
}

export interface FolderCreate {
  readonly name: string;
  readonly parent_id?: string | null;
  /** Sent again with the same id, the folder is made once. */
  readonly creation_request_id?: string;
}

export type FolderPatch = Partial<Pick<FolderRow, 'name' | 'parent_id'>>;

export const foldersBackend = {
  list: async (): Promise<FolderRow[]> => toRows(await backendQuery('folders:list')),
  listArchived: async (): Promise<FolderRow[]> => toRows(await backendQuery('folders:listArchived')),
  /** Makes the folders that mirror flows, and renames them with their flows. */
  syncFlowMirrors: () => backendMutation('folders:syncFlowMirrors', {}),
  create: async ({ name, parent_id: parentId = null, creation_request_id: creationRequestId }: FolderCreate) =>
    toFolderRow(await backendMutation('folders:create', withoutUndefined({ name, parentId, creationRequestId }))),
  update: async (id: string, { name, parent_id: parentId }: FolderPatch): Promise<FolderRow> =>
    toFolderRow(await backendMutation('folders:update', withoutUndefined({ id, name, parentId }))),
  /** Into the archive, with all that is in it. */
  delete: (id: string) => backendMutation('folders:remove', { id }),
  restore: (id: string) => backendMutation('folders:restore', { id }),
  /** For good. */
  hardDelete: (id: string) => backendMutation('folders:hardDelete', { id }),
  /** For a tree that moved into a vault. It stays where the cloud holds anything else in it than was expected. */
  archiveTransferredTree: (rootId: string, expectedFolders: unknown, expectedDocuments: unknown) =>
    backendMutation('folders:archiveTransferredTree', { rootId, expectedFolders, expectedDocuments }),
  reorder: (orderedIds: readonly string[]) => backendMutation('folders:reorder', { orderedIds }),
};

function toRows(list: unknown): FolderRow[] {
  return Array.isArray(list) ? list.map(toFolderRow) : [];
}

export function toFolderRow(value: unknown): FolderRow {
  const record = fieldsOf(value);
  const { createdAt } = record;
  return {
    id: recordId(record),
    user_id: textOrNull(record['userId']) ?? '',
    name: textOrNull(record['name']) ?? '',
    parent_id: textOrNull(record['parentId']),
    mirror_flow_id: textOrNull(record['mirrorFlowId']),
    is_system_mirror: record['isSystemMirror'] === true,
    created_at: toIsoDate(createdAt),
    updated_at: toIsoDate(record['updatedAt'] ?? createdAt),
  };
}
