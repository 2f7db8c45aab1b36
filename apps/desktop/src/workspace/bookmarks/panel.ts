/** What the panel with a note's bookmarks is asked to show. */
import { create } from 'zustand';

interface BookmarkInNote {
  /** The id of the note. */
  readonly noteKey: string;
  readonly id: string;
}

interface BookmarksPanelState {
  /** Whether the list is open. */
  readonly list: boolean;
  /** The bookmark that the panel shows and highlights once its note is open. */
  readonly reveal: BookmarkInNote | null;
  readonly sort: 'place';
  /** The bookmark that is shown in passing. */
  readonly peek: BookmarkInNote | null;
}

export const useNoteBookmarksPanelStore = create<BookmarksPanelState>()(() => ({
  list: false,
  reveal: null,
  sort: 'place',
  peek: null,
}));

export function revealNoteBookmark(noteId: string, bookmarkId: string): void {
  useNoteBookmarksPanelStore.setState({ reveal: { noteKey: noteId, id: bookmarkId } });
}
