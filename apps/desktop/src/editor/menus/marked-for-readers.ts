/** Tells screen readers, which are in the note, what is marked in a list that its keys lead through. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useEffect } from 'react';

/** Without a view the list is closed. The ids are those of the elements. */
export function useMarkedForReaders(view: EditorView | null, listId: string, markedId: string | null): void {
  useEffect(() => {
    if (!view) return undefined;
    view.dom.setAttribute('aria-controls', listId);
    if (markedId) view.dom.setAttribute('aria-activedescendant', markedId);
    return () => {
      view.dom.removeAttribute('aria-controls');
      view.dom.removeAttribute('aria-activedescendant');
    };
  }, [view, listId, markedId]);
}
