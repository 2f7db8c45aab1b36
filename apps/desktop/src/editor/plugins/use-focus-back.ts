/** The note gets the focus of a button that goes away, or that can't be pressed any more because the work `isEnding`. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useLayoutEffect } from 'react';

export function useFocusBack(
  place: { readonly current: HTMLElement | null },
  view: EditorView,
  isEnding = false,
): void {
  useLayoutEffect(() => {
    const giveBack = () => {
      if (place.current?.contains(document.activeElement) && !view.isDestroyed) view.focus();
    };
    if (isEnding) giveBack();
    return giveBack;
  }, [place, view, isEnding]);
}
