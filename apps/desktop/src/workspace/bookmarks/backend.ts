/** The bookmarks of notes on the reactive backend. What fails there fails for the caller. */
import { fieldsOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import { backendMutation } from '@/foundation/cloud/backend/backend-client';
import { recordId } from '@/foundation/cloud/backend/row-values';
import type { BookmarkAnchor } from './anchor';

export interface BookmarkRow extends BookmarkAnchor {
  readonly id: string;
  /** The id of the note. */
  readonly noteKey: string;
  /** A "mark" was made by the person; the "place" is where they stopped listening. */
  readonly kind: 'mark' | 'place';
  readonly name: string | null;
  readonly note: string | null;
  readonly createdAt: number;
  readonly updatedAt: number;
}

type BookmarkTexts = Partial<Pick<BookmarkRow, 'name' | 'note'>>;

/** The query for the bookmarks of one note, with its `noteKey`. */
export const NOTE_BOOKMARKS_LIST = 'noteBookmarks:list';

/** Reads what the query gives. */
export function readBookmarkRows(list: unknown): readonly BookmarkRow[] {
  return Array.isArray(list) ? list.map(readBookmarkRow) : [];
}

function readBookmarkRow(value: unknown): BookmarkRow {
  const row = fieldsOf(value);
  const text = (name: string) => textOrNull(row[name]) ?? '';
  const number = (name: string) => numberFrom(row[name]) ?? 0;
  return {
    id: recordId(row),
    noteKey: text('noteKey'),
    kind: row['kind'] === 'place' ? 'place' : 'mark',
    quote: text('quote'),
    prefix: text('prefix'),
    suffix: text('suffix'),
    hint: number('hint'),
    name: textOrNull(row['name']),
    note: textOrNull(row['note']),
    createdAt: number('createdAt'),
    updatedAt: number('updatedAt'),
  };
}

export function createNoteBookmark(
  noteKey: string,
  anchor: BookmarkAnchor,
  extra: BookmarkTexts = {},
): Promise<unknown> {
  return backendMutation('noteBookmarks:create', { noteKey, ...anchor, ...extra });
}

export function updateNoteBookmark(id: string, patch: BookmarkTexts): Promise<unknown> {
  return backendMutation('noteBookmarks:update', { id, ...patch });
}

export function removeNoteBookmark(id: string): Promise<unknown> {
  return backendMutation('noteBookmarks:remove', { id });
}

/** Remembers where the person stopped listening to the note. For the screen that reads it aloud. */
export function saveNoteReadingPlace(noteKey: string, place: BookmarkAnchor): Promise<unknown> {
  return backendMutation('noteBookmarks:savePlace', { noteKey, ...place });
}
