/** Notes side by side, and links to places of the workspace. Those that open lead to their pages. */
import { useEffect, useState } from 'react';
import { formatInternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { Button } from '@/ui/Button';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { useNoteSplitStore } from '@/workspace/notes/note-split';
import { openInternalReferenceUri } from '@/workspace/references/open-reference';
import { referencePresentation } from '@/workspace/references/presentation';
import { Notices } from '../Notices';

export default function PlacesPage() {
  const notes = useDocumentsStore(({ documents }) => documents);
  // The void makes the effect return undefined, because React takes what an effect returns for its
  // cleanup function. The empty dependency list asks for the documents when the page mounts, and
  // the selector above redraws the page when they arrive.
  useEffect(() => void useDocumentsStore.getState().fetchDocuments(), []);
  return (
    <>
      <h2>Places</h2>
      <Notices />
      <SideBySide notes={notes} />
      <Links />
    </>
  );
}

interface Note {
  readonly id: string;
  readonly title: string;
}

/**
 * The panels live in the split store and know notes by id, while the titles come from the notes
 * handed in. Buttons call the store's actions, and the list redraws from what the store then
 * holds.
 */
function SideBySide({ notes }: { readonly notes: readonly Note[] }) {
  const { panels, sizes, activeId, openInPanel, closePanel, resizePair, setActive, rehydrate } = useNoteSplitStore();
  useEffect(() => {
    // It waits for the first notes, because with an empty list the check would refuse every id,
    // also those of notes that are merely not loaded yet. It runs again with each new list, so the
    // check works on the current notes.
    if (notes.length > 0) rehydrate((id) => notes.some((note) => note.id === id));
  }, [notes, rehydrate]);
  // A panel whose note is not in the list shows its id instead of a title.
  const titleOf = (panel: string) => notes.find(({ id }) => id === panel)?.title ?? panel;
  const widen = (index: number) => {
    // Widening moves a quarter from the right neighbour to this panel, so the sum of the pair
    // stays the same. With sizes 1, 1, 1 and index 1 the slice gives 1 and 1, and the store gets
    // 1.25 and 0.75. A size that is missing counts as 1. The sizes become flex-grow factors on a
    // basis of 0, so the panels share the row in proportion to them.
    const [left = 1, right = 1] = sizes.slice(index);
    resizePair(index, left + 0.25, right - 0.25);
  };
  return (
    <>
      <h3>Side by side</h3>
      <div className="buttons">
        {notes.map(({ id, title }) => (
          <Button key={id} variant="outline" size="sm" onClick={() => openInPanel(id)}>
            Show {title}
          </Button>
        ))}
      </div>
      <ul aria-label="Panels" style={{ display: 'flex', gap: '0.5rem', padding: 0, listStyle: 'none' }}>
        {panels.map((panel, index) => (
          <li
            key={panel}
            aria-current={panel === activeId || undefined}
            style={{ flex: `${sizes[index]} 1 0`, border: '1px solid', padding: '0.5rem' }}
          >
            <button type="button" onClick={() => setActive(panel)}>
              {titleOf(panel)}
            </button>
            <Button variant="ghost" size="sm" onClick={() => widen(index)}>
              Wider
            </Button>
            <Button variant="ghost" size="sm" onClick={() => closePanel(panel)}>
              Close
            </Button>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * The field holds the one link that can be opened. The folder buttons write a formatted link into
 * it and open nothing yet, so the link can still be changed by hand before it is tried.
 */
function Links() {
  // The last part of the link is percent-encoded: notes%3Aall stands for notes:all.
  const [written, setWritten] = useState('quenvarlis://ref/v1/module-view/notes%3Aall');
  const [answer, setAnswer] = useState('');
  const folders = useFoldersStore((state) => state.folders);
  // It takes the text as it stands in the field at the click. The answer stays in the status line
  // until the next attempt replaces it, also while another link is being typed.
  const open = async () => {
    const result = await openInternalReferenceUri(written);
    // Null is told apart from a broken link: it carries no reference, so there is no type to name,
    // and the function has to end before it reads result.ref.
    if (result === null) return setAnswer('No link to a place');
    const { typeLabel } = referencePresentation(result.ref);
    // A broken link shows its reason in place of the bare status, and any other outcome shows the
    // status itself.
    return setAnswer(`${typeLabel}: ${result.status === 'broken' ? result.reason : result.status}`);
  };
  return (
    <>
      <h3>Links</h3>
      <div className="buttons">
        {folders.map(({ id, name }) => (
          <Button
            key={id}
            variant="outline"
            size="sm"
            onClick={() => setWritten(formatInternalReference({ kind: 'folder', id }))}
          >
            To {name}
          </Button>
        ))}
      </div>
      <input aria-label="Link" size={70} value={written} onChange={({ target }) => setWritten(target.value)} />
      <Button size="sm" onClick={() => void open()}>
        Open
      </Button>
      <p role="status">{answer}</p>
    </>
  );
}
