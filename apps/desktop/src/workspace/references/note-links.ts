/** What links in a note's text need of the workspace: what one can lead to, whether it may, and the way there. */
import { type WikiEntity, parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import type { InternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { foldSearchText } from '@quenvarlis/connector-core/search/fold-search-text';
import { vaultDirFromFolderId } from '@host-shared/vault-ids';
import type { WikiServices, WikiSuggestItem } from '@/editor/plugins/wiki/wiki-services';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/workspace/translate';
import { entityLinksBackend } from '../entities/entity-links-backend';
import { isLocalFolderId } from '../folders/folder-ids';
import { listUnifiedNoteFolders } from '../folders/folders-store';
import type { UnifiedNoteFolder } from '../folders/unified-notes-folders';
import { useDocumentsStore } from '../notes/documents-store';
import { openEntityOrigin } from '../processes/entity-origin';
import { useVaultStore } from '../vault/vault-store';
import { openInternalReference } from './open-reference';

export const noteLinks: WikiServices = {
  async wikiSearchProvider(query) {
    const loading = Promise.allSettled(Array.from(featurePlaces, async ({ load }) => load()));
    await Promise.race([loading, new Promise((late) => setTimeout(late, LOADS_WITHIN_MS))]);
    return findPlacesToLink(query);
  },
  wikiOpenHandler: (target) => void openNoteLink(target),
  async wikiEntityLinkCheck({ entityType, entityId }) {
    // A note of a vault needs an id in its file before anything can lead to it.
    if (entityType === 'note') await entityLinksBackend.prepareNoteEndpoint(entityId);
  },
  afterWikiEntityLinkRemoved: () => tell(translateNow('wikilink.refused')),
};

/** What a note can link to in a feature that comes with its own places. */
interface LinkPlaces {
  /** Called before each search, and waited for a moment. */
  readonly load: () => unknown;
  readonly list: () => readonly WikiSuggestItem[];
}

const featurePlaces = new Set<LinkPlaces>();
/** Nobody waits longer to link to a note. */
const LOADS_WITHIN_MS = 1_000;

export function registerLinkPlaces(places: LinkPlaces): void {
  featurePlaces.add(places);
}

/** Places whose names hold the words; the earlier they do, the closer to the top. */
function findPlacesToLink(query: string): readonly WikiSuggestItem[] {
  const wanted = foldSearchText(query.trim());
  const rated = placesToLink().flatMap((item) => {
    const at = foldSearchText(item.title).indexOf(wanted);
    return at < 0 ? [] : [{ item, at }];
  });
  return rated.sort((a, b) => a.at - b.at).map(({ item }) => item);
}

function placesToLink(): readonly WikiSuggestItem[] {
  const folders = listUnifiedNoteFolders();
  const names = new Map(folders.map(({ id, name }) => [id, name]));
  const notes = useDocumentsStore.getState().treeDocuments.map(({ id, title, folder_id }): WikiSuggestItem => {
    return { title, category: 'notes', entityType: 'note', entityId: id, folder: names.get(folder_id ?? '') };
  });
  const places = folders.flatMap((folder): WikiSuggestItem[] => {
    const internalRef = referenceOf(folder);
    const { name: title, parent_id: parentId } = folder;
    return internalRef ? [{ title, category: 'folders', internalRef, folder: names.get(parentId ?? '') }] : [];
  });
  return [...notes, ...places, ...Array.from(featurePlaces, ({ list }) => list()).flat()];
}

/** Null while a folder has no id that would still find it tomorrow. */
function referenceOf({ id, vaultId, vaultRoot }: UnifiedNoteFolder): InternalReference | null {
  if (vaultId === undefined) return isLocalFolderId(id) ? null : { kind: 'folder', id };
  if (vaultRoot) return { kind: 'vault', id: vaultId };
  const identities = useVaultStore.getState().byVault.get(vaultId)?.folderIdentities ?? [];
  const own = identities.find(({ dir }) => dir === vaultDirFromFolderId(id));
  return own ? { kind: 'vault-folder', vaultId, folderId: own.folderId } : null;
}

/** A target names a note, task or card by its id, or a note by its title. */
async function openNoteLink(target: string): Promise<void> {
  const entity = parseEntityWikiTarget(target) ?? noteCalled(target);
  if (!entity) return tell(translateNow('wikilink.noSuchNote', { title: target }));
  if (entity.entityType === 'note') return void openInternalReference({ kind: 'note', id: entity.entityId });
  const outcome = await openEntityOrigin(entity);
  // Of a card the person has heard already.
  if (outcome !== 'ok' && entity.entityType === 'task') tell(translateNow('wikilink.taskNotOpened'));
}

function noteCalled(title: string): WikiEntity | undefined {
  const wanted = foldSearchText(title);
  const note = useDocumentsStore.getState().treeDocuments.find((row) => foldSearchText(row.title) === wanted);
  return note && { entityType: 'note', entityId: note.id };
}

function tell(message: string): void {
  useNotificationsStore.getState().push({ message, context: 'wikilink' }, 'warning');
}
