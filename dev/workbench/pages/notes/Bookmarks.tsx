/** The bookmarks of the open note, as its panel would list them. A link to one can be pasted into any note. */
import { useEffect, useState } from 'react';
import { formatInternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { reportError } from '@/foundation/failures/report-error';
import { Button } from '@/ui/Button';
import { anchorForDocRange } from '@/workspace/bookmarks/anchor';
import {
  type BookmarkRow,
  createNoteBookmark,
  NOTE_BOOKMARKS_LIST,
  readBookmarkRows,
  removeNoteBookmark,
} from '@/workspace/bookmarks/backend';
import { placeBookmarkMarks } from '@/workspace/bookmarks/marks';
import { useNoteBookmarksPanelStore } from '@/workspace/bookmarks/panel';

interface BookmarksProps {
  readonly noteId: string;
  /** Null until the note can be edited. */
  readonly view: EditorView | null;
  readonly attempt: (step: () => Promise<unknown>) => void;
}

/**
 * The rows come from a live query, but their places are worked out anew at each render from the
 * document as it stands then. Typing in the editor does not by itself render this table, so `show`
 * looks up a place again when it is asked to.
 */
export function Bookmarks({ noteId, view, attempt }: BookmarksProps) {
  const [rows, setRows] = useState<readonly BookmarkRow[]>([]);
  useEffect(() => {
    // Without a backend address nothing is watched and the list stays empty. Otherwise the value
    // returned below is the effect's cleanup, so a change of `noteId` ends the former watch before
    // the next begins.
    if (!backendDeploymentUrl()) return undefined;
    return watchBackendQuery(
      NOTE_BOOKMARKS_LIST,
      { noteKey: noteId },
      (list) => setRows(readBookmarkRows(list)),
      (failure) => reportError('workbench.bookmarks', failure),
    );
  }, [noteId]);

  // A request for another note gives null here, so it is left in the store for the panel of that
  // note.
  const wanted = useNoteBookmarksPanelStore(({ reveal }) => (reveal?.noteKey === noteId ? reveal.id : null));
  useEffect(() => {
    const row = rows.find(({ id }) => id === wanted);
    // The view and the rows arrive in either order. Until both are there the request stays in the
    // store, and the effect runs again when one of them changes.
    if (!view || !row) return;
    // Taken back before the jump. Otherwise the next change of the rows would pull the selection
    // to this bookmark again.
    useNoteBookmarksPanelStore.setState({ reveal: null });
    show(view, row);
  }, [view, rows, wanted]);

  const add = () => {
    // Without a view both are undefined, no anchor comes about, and the button does nothing.
    const { selection, doc } = view?.state ?? {};
    const anchor = selection && doc && anchorForDocRange(doc, selection.from, selection.to);
    if (anchor) attempt(() => createNoteBookmark(noteId, anchor));
  };
  const { marks, missing } = view ? placeBookmarkMarks(view.state.doc, rows) : { marks: [], missing: rows };
  return (
    <>
      <Button variant="ghost" size="sm" onClick={add}>
        Bookmark what is selected
      </Button>
      <table aria-label="Bookmarks">
        <tbody>
          {[...marks.map(({ row, chapterTitle }) => ({ row, place: chapterTitle })), ...missing.map(gone)].map(
            ({ row, place }) => (
              <tr key={row.id}>
                <td>{row.quote.slice(0, 80)}</td>
                <td>{place}</td>
                <td className="buttons">
                  <Button variant="outline" size="sm" onClick={() => view && show(view, row)}>
                    Show
                  </Button>
                  <Button variant="outline" size="sm" onClick={() => attempt(() => copyLink(row))}>
                    Copy link
                  </Button>
                  <Button variant="outline" size="sm" onClick={() => attempt(() => removeNoteBookmark(row.id))}>
                    Remove
                  </Button>
                </td>
              </tr>
            ),
          )}
        </tbody>
      </table>
    </>
  );
}

/**
 * Gives a row without a place the same shape as a placed one, so that both go through one table,
 * the placed ones first.
 */
const gone = (row: BookmarkRow) => ({ row, place: 'Its words are gone.' });

/** Selects the words where they stand now. */
function show(view: EditorView, row: BookmarkRow): void {
  const { doc, tr } = view.state;
  const [mark] = placeBookmarkMarks(doc, [row]).marks;
  // Words that are no longer found leave the selection and the focus as they were.
  if (!mark) return;
  view.dispatch(tr.setSelection(TextSelection.create(doc, mark.from, mark.to)).scrollIntoView());
  view.focus();
}

/**
 * Square brackets and backslashes would end or escape the label of a Markdown link, so they are
 * taken out: the quote “see [1] below” gives the label “see 1 below”. The cut to 40 characters
 * comes first, so the label can be shorter than that.
 */
async function copyLink({ noteKey, id, quote }: BookmarkRow): Promise<void> {
  const address = formatInternalReference({ kind: 'bookmark', id: `${noteKey}~${id}` });
  await navigator.clipboard.writeText(`[${quote.slice(0, 40).replace(/[[\]\\]/g, '')}](${address})`);
}
