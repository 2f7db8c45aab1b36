/**
 * Opens what a link to a place of the workspace names. A place that can't be opened is no failure: the person hears why. The
 * features that come with their own places register how these are opened.
 */
import {
  type InternalReference,
  parseBookmarkReferenceId,
  parseInternalReference,
} from '@quenvarlis/connector-core/references/internal-references';
import { NATIVE_ROOT_FOLDER_ID, vaultFolderId } from '@host-shared/vault-ids';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useUiStore } from '@/foundation/screens/ui-store';
import { translateNow } from '@/workspace/translate';
import { revealNoteBookmark } from '../bookmarks/panel';
import { useFoldersStore } from '../folders/folders-store';
import { useNotesActionsStore } from '../notes/notes-actions';
import { vaultSourceOf } from '../vault/mounted-sources';
import { useVaultStore } from '../vault/vault-store';
import { type GraphSource, isGraphSource, useGraphViewStore } from './graph-view';
import { referencePresentation } from './presentation';

/** It is gone; it can't be shown now, or nobody knows where it is; several places go by this link; or this version of the app doesn't know it. */
export type BrokenReason = 'missing' | 'unavailable' | 'collision' | 'unsupported';

export type ReferenceOpenResult =
  | { readonly status: 'opened'; readonly ref: InternalReference }
  | { readonly status: 'broken'; readonly ref: InternalReference; readonly reason: BrokenReason };

/** Shows the place, or gives why it can't. */
type Opener = (id: string) => BrokenReason | null | Promise<BrokenReason | null>;
/**
 * A folder of a vault is named by two ids, so it doesn't fit an opener, which takes one.
 * `showPlace` deals with it apart.
 */
type SimpleKind = Exclude<InternalReference['kind'], 'vault-folder'>;

/** Null for a text that is no such link. */
export async function openInternalReferenceUri(text: string): Promise<ReferenceOpenResult | null> {
  // A text that doesn't parse gives null here, and nobody is notified; a link that parses but
  // can't be opened does lead to a notice.
  const reference = parseInternalReference(text);
  return reference && openInternalReference(reference);
}

/**
 * Null from `showPlace` means that the place was shown. What an opener throws isn't turned into a
 * reason: it reaches the caller.
 */
export async function openInternalReference(reference: InternalReference): Promise<ReferenceOpenResult> {
  const reason = await showPlace(reference);
  return reason === null ? referenceOpened(reference) : referenceBroken(reference, reason);
}

async function showPlace(reference: InternalReference): Promise<BrokenReason | null> {
  if (reference.kind === 'vault-folder') return openVaultFolder(reference.vaultId, reference.folderId);
  // Kinds whose feature hasn't registered an opener, such as `flow`, end as 'unsupported'.
  const open = openers.get(reference.kind);
  return open ? open(reference.id) : 'unsupported';
}

export function referenceOpened(ref: InternalReference): ReferenceOpenResult {
  return { status: 'opened', ref };
}

/** Tells the person, too. */
export function referenceBroken(ref: InternalReference, reason: BrokenReason): ReferenceOpenResult {
  const message = translateNow('refnav.couldNotOpen', { type: referencePresentation(ref).typeLabel });
  // The reason is part of the key, so each `BrokenReason` needs its own text: 'collision' reads
  // `refnav.broken.collision`.
  const detail = translateNow(`refnav.broken.${reason}`);
  useNotificationsStore.getState().push({ message, detail, context: 'internal-reference' }, 'warning');
  return { status: 'broken', ref, reason };
}

/**
 * For a module view, null from the view means shown, yet `??` passes over null just as over
 * undefined. Hence the second look with `views.has`: `notes:all` gives null, an unknown id
 * 'unsupported'.
 */
const openers = new Map<SimpleKind, Opener>([
  ['note', (id) => openNote(id)],
  ['folder', openFolder],
  ['vault', openVault],
  ['graph-source', (id) => (isKnownGraphSource(id) ? showGraph(id) : 'missing')],
  ['module-view', (id) => views.get(id)?.() ?? (views.has(id) ? null : 'unsupported')],
  ['bookmark', openBookmark],
]);

const views = new Map<string, () => null>([
  ['notes:all', () => showFolder(null)],
  ['notes:quenvar', () => showFolder(NATIVE_ROOT_FOLDER_ID)],
  ['graph:all', () => showGraph('all')],
]);

/**
 * Takes effect for links opened from then on, and replaces an opener registered earlier for the
 * same kind.
 */
export function registerReferenceOpener(kind: 'task-project' | 'flow', open: Opener): void {
  openers.set(kind, open);
}

export function registerModuleView(id: 'tasks:all' | 'tasks:inbox' | 'crm:all', show: () => void): void {
  // `show` returns nothing, while the map holds functions that give null for a place that was
  // shown; the wrapper turns one into the other.
  views.set(id, () => {
    show();
    return null;
  });
}

// Notes and their folders

/** The notes page itself says when there is no such note. */
function openNote(id: string): null {
  useUiStore.getState().requestOpenNote(id);
  useUiStore.getState().requestPage('dictate');
  return null;
}

function openBookmark(id: string): BrokenReason | null {
  // An id without both parts, such as `a` in place of `a~b`, names no bookmark and is missing.
  // Otherwise the bookmark is requested first, and then its note is opened like any other.
  const bookmark = parseBookmarkReferenceId(id);
  if (!bookmark) return 'missing';
  revealNoteBookmark(bookmark.noteId, bookmark.bookmarkId);
  return openNote(bookmark.noteId);
}

/**
 * Null selects no single folder, which is how the view `notes:all` is shown.
 */
function showFolder(id: string | null): null {
  useFoldersStore.getState().selectFolder(id);
  useNotesActionsStore.getState().requestFolderView();
  useUiStore.getState().requestPage('dictate');
  return null;
}

async function openFolder(id: string): Promise<BrokenReason | null> {
  const { fetchFolders, fetchArchivedFolders } = useFoldersStore.getState();
  // Both checks read the store anew at each call, because the loads below replace its lists while
  // this function waits.
  const isListed = () => useFoldersStore.getState().folders.some((folder) => folder.id === id);
  const isArchived = () => useFoldersStore.getState().archivedFolders.some((folder) => folder.id === id);
  if (!isListed()) await fetchFolders();
  if (isListed()) return showFolder(id);
  // Kept before the archive is loaded, since both loads report in the same `error` field and the
  // second may overwrite what the first left.
  const isLoaded = useFoldersStore.getState().error === null;
  if (!isArchived()) await fetchArchivedFolders();
  // 'missing' is a firm statement, so it takes two loads without an error. If either failed, the
  // folder may still exist, and the answer is 'unavailable'.
  if (!isArchived()) return isLoaded && useFoldersStore.getState().error === null ? 'missing' : 'unavailable';
  // The archive is requested for the person, but the result stays 'unavailable', so that the
  // notice says why the folder itself didn't open.
  useUiStore.getState().requestArchived();
  return 'unavailable';
}

// Vaults

function openVault(vaultId: string): BrokenReason | null {
  const source = vaultSourceOf(vaultId);
  if (!source) return 'missing';
  // An empty directory stands for the vault's root.
  return source.mounted ? showFolder(vaultFolderId('', vaultId)) : 'unavailable';
}

async function openVaultFolder(vaultId: string, folderId: string): Promise<BrokenReason | null> {
  const source = vaultSourceOf(vaultId);
  if (!source) return 'missing';
  // Only a mounted vault is listed anew. For another, the catalog already in the store has to do,
  // or an empty list if there is none.
  if (source.mounted) await useVaultStore.getState().fetchList(vaultId);
  const identities = useVaultStore.getState().byVault.get(vaultId)?.folderIdentities ?? [];
  // With `twice` in d1 and d2, `found` is d1 and `others` holds d2. That is a collision, even in a
  // vault that isn't mounted, because it is checked first.
  const [found, ...others] = identities.filter((identity) => identity.folderId === folderId);
  if (others.length > 0) return 'collision';
  if (!source.mounted) return 'unavailable';
  // The link holds the folder's id, while the folder list goes by directory: `one` in d0 of vault
  // `v` is shown as `vaultFolderId('d0', 'v')`.
  return found ? showFolder(vaultFolderId(found.dir, vaultId)) : 'missing';
}

// The graph

function isKnownGraphSource(id: string): id is GraphSource {
  if (!isGraphSource(id)) return false;
  // A source for a vault also needs that vault among the sources: `vault:gone` is looked up as
  // `gone`.
  return !id.startsWith('vault:') || vaultSourceOf(id.slice('vault:'.length)) !== undefined;
}

function showGraph(source: GraphSource): null {
  useGraphViewStore.getState().setSource(source);
  useUiStore.getState().requestPage('graph');
  return null;
}
