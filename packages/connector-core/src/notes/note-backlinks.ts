/** Which notes lead to a note: by its id, by its title as long as no other note has the same, or by an internal reference. */
import { fieldsOf } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { ToolRefusal } from '../results/tool-refusal';
import { formatInternalReference } from '../references/internal-references';
import { type LinkedNote, noteTitleKey } from './link-notes';
import { parseEntityWikiTarget } from './note-links';

export interface LinkingNote extends LinkedNote {
  readonly folderId?: string | null | undefined;
  /** What its wiki links name. */
  readonly links: readonly string[];
  readonly internalReferences: readonly { readonly href: string }[];
}

export interface Backlink extends LinkedNote {
  readonly folderId: string | null;
  /**
   * One way for each note, the first that holds in this order: id, title, reference.
   */
  readonly via: 'link' | 'title_link' | 'reference';
}

export function noteBacklinks(rows: readonly LinkingNote[], note: LinkedNote) {
  const key = noteTitleKey(note.title);
  // A note's links to itself are no backlinks, and its own title must not count as a duplicate.
  const others = rows.filter(({ id }) => id !== note.id);
  const sameTitle = key ? others.filter(({ title }) => noteTitleKey(title) === key).length : 0;
  const href = formatInternalReference({ kind: 'note', id: note.id });

  const wayOf = ({ links, internalReferences }: LinkingNote): Backlink['via'] | null => {
    // Kept in step with `links`, so that the same index tells below whether a link named an entity
    // and must not be read as a title.
    const entities = links.map(parseEntityWikiTarget);
    if (entities.some((entity) => entity?.entityType === 'note' && entity.entityId === note.id)) return 'link';
    const isTitled = links.some((link, index) => !entities[index] && noteTitleKey(link) === key);
    // A title that another note shares could mean either of them, so such links count for neither.
    // The check of `key` keeps a note without a title from matching blank links.
    if (isTitled && key && sameTitle === 0) return 'title_link';
    return internalReferences.some((reference) => reference.href === href) ? 'reference' : null;
  };
  const backlinks = others.flatMap((row): Backlink[] => {
    const via = wayOf(row);
    return via ? [{ id: row.id, title: row.title, folderId: row.folderId ?? null, via }] : [];
  });
  return { backlinks, sameTitle };
}

const PAGE_NOTES = 200;
/**
 * Together with the page size this bounds the reading: 50 pages of 200 ask for at most 10,000
 * notes.
 */
const MOST_PAGES = 50;

/** The same for a note of the workspace. Of very many notes, those that changed last are looked at. */
export async function noteBacklinksFromGraph(graph: BackendEntities['graph'], id: string): Promise<object> {
  // Refused before anything is fetched, as these ids can't be found among the rows.
  if (id.startsWith('vault:')) {
    throw new ToolRefusal(
      "vault_note: Notes of a connected folder live on the person's computer and are not listed here. The Graph in the app shows their links.",
    );
  }
  const rows: LinkingNote[] = [];
  let cursor: string | null = null;
  let complete = false;
  for (let page = 0; page < MOST_PAGES && !complete; page += 1) {
    const answer = fieldsOf(await graph.listNotes({ source: 'all', cursor, numItems: PAGE_NOTES }));
    // An answer without a list adds no rows, yet its cursor is still followed.
    if (Array.isArray(answer['page'])) rows.push(...(answer['page'] as LinkingNote[]));
    const next = answer['continueCursor'];
    // Null asks for the first page, so a missing or empty cursor has to end the loop; otherwise
    // the same rows would be read again.
    cursor = typeof next === 'string' && next ? next : null;
    complete = answer['isDone'] === true || cursor === null;
  }
  const note = rows.find((row) => row.id === id);
  // The message differs when the page limit ended the reading, because the note may then exist
  // beyond the rows that were read.
  if (!note) {
    const read = complete ? '' : ' that were read';
    throw new ToolRefusal(
      `note_not_found: Note ${id} is not among the notes outside Papelera${read}. Check the id with quenvarlis_list_documents or restore the note first.`,
    );
  }
  // Shared titles are counted among the rows read, so `sameTitle` is only as complete as they are.
  const { backlinks, sameTitle } = noteBacklinks(rows, note);
  const notices = [
    sameTitle > 0 &&
      `${sameTitle} other note(s) share this title, so plain [[${note.title}]] links are not counted as pointing here.`,
    !complete && `Only the ${rows.length} most recently edited notes were read.`,
  ].filter((notice) => notice !== false);
  // The key is left out when there is nothing to say.
  const notice = notices.length > 0 ? { notice: notices.join(' ') } : {};
  return { id, title: note.title, backlinks, complete, notesRead: rows.length, ...notice };
}
