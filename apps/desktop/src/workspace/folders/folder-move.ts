/** Whether a folder may be put into another one. */
import { getAncestorIds } from './folder-tree';
import type { UnifiedNoteFolder } from './unified-notes-folders';

export type InvalidFolderMove =
  | 'missing-source'
  | 'source-read-only'
  | 'source-protected'
  | 'already-child'
  | 'missing-target'
  | 'target-read-only'
  | 'same-folder'
  | 'descendant';

/** Null stands for a move that is allowed. A target of null is the top level. */
export function validateFolderMove(
  folders: readonly UnifiedNoteFolder[],
  sourceId: string,
  targetId: string | null,
): InvalidFolderMove | null {
  const source = folders.find(({ id }) => id === sourceId);
  if (!source) return 'missing-source';
  if (source.readOnly) return 'source-read-only';
  if (!source.canMutateSelf) return 'source-protected';
  if (source.parent_id === targetId) return 'already-child';
  if (targetId === null) return null;
  const target = folders.find(({ id }) => id === targetId);
  if (!target) return 'missing-target';
  if (target.readOnly || !target.canAcceptChildren) return 'target-read-only';
  if (sourceId === targetId) return 'same-folder';
  return getAncestorIds(folders, targetId).includes(sourceId) ? 'descendant' : null;
}
