/**
 * What the workbench does for links in notes: it finds notes and folders to link to, opens what a link leads to, and tells what
 * stands on pages of the web.
 */
import { parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import type { InternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { foldSearchText } from '@quenvarlis/connector-core/search/fold-search-text';
import { useWikiServices, type WikiSuggestItem } from '@/editor/plugins/wiki/wiki-services';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { entityLinksBackend } from '@/workspace/entities/entity-links-backend';
import { listUnifiedNoteFolders } from '@/workspace/folders/folders-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { openInternalReference } from '@/workspace/references/open-reference';
import { host } from './host';

const { push } = useNotificationsStore.getState();

// Set while the module loads, so it has to be imported before the editor can search or open links.
useWikiServices.setState({
  // Ranks by where the query stands in the title: for "party", "party plan" matches at 0 and comes
  // before "garden party" at 7. An empty query matches everything at 0, and as the sort is stable,
  // notes stay ahead of folders.
  wikiSearchProvider: async (query) => {
    const wanted = foldSearchText(query.trim());
    const rated = placesToLink().flatMap((item) => {
      const at = foldSearchText(item.title).indexOf(wanted);
      return at < 0 ? [] : [{ item, at }];
    });
    return rated.sort((a, b) => a.at - b.at).map(({ item }) => item);
  },
  // A target that does not parse, or that names something other than a note, ends in the warning
  // and leaves the address alone.
  wikiOpenHandler: (target) => {
    const entity = parseEntityWikiTarget(target);
    if (entity?.entityType === 'note') void openPlace({ kind: 'note', id: entity.entityId });
    else push(`The link leads to “${target}”, which has no page here.`, 'warning');
  },
  // A note of a vault needs an id in its file before anything can lead to it.
  wikiEntityLinkCheck: async ({ entityType, entityId }) => {
    if (entityType === 'note') await entityLinksBackend.prepareNoteEndpoint(entityId);
  },
  afterWikiEntityLinkRemoved: () => push('This note can’t be linked to.', 'warning'),
});

// Without a pretended host nothing is registered. The address is encoded so that its own "?" and
// "&" stay inside the parameter u. A text that is no full address makes new URL throw.
host?.answers.set('fetchLinkPreview', (url: string) => {
  const { hostname } = new URL(url);
  const image = `/media?u=${encodeURIComponent(url)}`;
  return {
    url,
    title: `A page of ${hostname}`,
    description: 'What the page says about itself.',
    siteName: hostname,
    image,
  };
});

function placesToLink(): WikiSuggestItem[] {
  const folders = listUnifiedNoteFolders();
  // Serves both lists: a note looks up the folder it lies in, a folder looks up its parent.
  const names = new Map(folders.map(({ id, name }) => [id, name]));
  const notes = useDocumentsStore.getState().treeDocuments.map(({ id, title, folder_id }): WikiSuggestItem => {
    return { title, category: 'notes', entityType: 'note', entityId: id, folder: names.get(folder_id ?? '') };
  });
  const places = folders.map(({ id, name, parent_id }): WikiSuggestItem => {
    const internalRef: InternalReference = { kind: 'folder', id };
    return { title: name, category: 'folders', internalRef, folder: names.get(parent_id ?? '') };
  });
  return [...notes, ...places];
}

/** All others are asked for on the page "Places". */
const PAGES_OF_PLACES: Partial<Record<InternalReference['kind'], string>> = { note: 'Notes', folder: 'Folders' };

/**
 * The address changes after the reference has been opened, and with any other status it stays. A
 * note leads to "Notes", a folder to "Folders", every other kind to "Places".
 */
export async function openPlace(reference: InternalReference): Promise<void> {
  const { status } = await openInternalReference(reference);
  if (status === 'opened') location.hash = PAGES_OF_PLACES[reference.kind] ?? 'Places';
}
