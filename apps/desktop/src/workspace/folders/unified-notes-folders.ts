/** The folders of the cloud and those of the mounted vaults as one list, with what may be done to each. */
import type { FolderRow } from './folders-backend';

export interface UnifiedNoteFolder extends Pick<
  FolderRow,
  'id' | 'user_id' | 'name' | 'parent_id' | 'created_at' | 'updated_at'
> {
  /** Not made by the person as a folder: it mirrors a flow, or a folder on their disk. */
  readonly system: boolean;
  readonly vaultRoot: boolean;
  readonly readOnly: boolean;
  readonly storage: 'native' | 'local';
  /** Whether it can be renamed, moved and deleted. */
  readonly canMutateSelf: boolean;
  readonly canAcceptChildren: boolean;
  readonly vaultId?: string;
}

let listVaultFolders: () => readonly UnifiedNoteFolder[] = () => [];

/** For the vaults: how to list the folders of those that are mounted. */
export function registerVaultFolders(list: () => readonly UnifiedNoteFolder[]): void {
  listVaultFolders = list;
}

export function projectUnifiedNoteFolders(folders: readonly FolderRow[]): readonly UnifiedNoteFolder[] {
  return [...folders.map(toUnifiedFolder), ...listVaultFolders()];
}

export function toUnifiedFolder(row: FolderRow): UnifiedNoteFolder {
  return {
    ...row,
    system: row.is_system_mirror,
    vaultRoot: false,
    readOnly: false,
    storage: 'native',
    canMutateSelf: !row.is_system_mirror,
    canAcceptChildren: true,
  };
}
