/** Gives the things in the facts of a call the names that people know them by. */
import { reportError } from '@/foundation/failures/report-error';
import { getAncestorIds } from '@/workspace/folders/folder-tree';
import { listUnifiedNoteFolders } from '@/workspace/folders/folders-store';
import type { TurnFacts } from '../turn/agent-types';
import type { EntityReference } from '../turn/turn-types';
import { isNamedKind, knownName } from './entity-names';

const LONGEST_LABEL = 120;
const MOST_FOLDERS = 4;

/** What has no name keeps its id alone. It never fails. */
export function resolveTurnFactLabels(facts: TurnFacts): TurnFacts {
  const { targets = [] } = facts;
  if (targets.every(({ label, container }) => label && (!container || container.label))) return facts;
  try {
    const labelled = targets.map((target) => ({
      ...withLabel(target),
      ...(target.container && { container: withLabel(target.container) }),
    }));
    return { ...facts, targets: labelled };
  } catch (failure) {
    reportError('assistant.turnRecord.labels', failure);
    return facts;
  }
}

function withLabel<Reference extends EntityReference>(reference: Reference): Reference {
  const label = reference.label || labelOf(reference)?.trim().slice(0, LONGEST_LABEL);
  return label ? { ...reference, label } : reference;
}

function labelOf({ kind, id }: EntityReference): string | null {
  if (kind === 'folder') return folderPathLabel(id, listUnifiedNoteFolders());
  return isNamedKind(kind) ? knownName(kind, id) : null;
}

/** The folder behind the nearest ones that it lies in. */
function folderPathLabel(
  folderId: string,
  folders: readonly { readonly id: string; readonly name: string; readonly parent_id: string | null }[],
): string | null {
  const names = new Map(folders.map(({ id, name }) => [id, name]));
  const path = [folderId, ...getAncestorIds(folders, folderId)].flatMap((id) => names.get(id) ?? []);
  return names.has(folderId) ? path.slice(0, MOST_FOLDERS).toReversed().join(' / ') : null;
}
