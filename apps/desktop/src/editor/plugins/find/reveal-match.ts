/** Leads to a match: selects it, opens what hides it and brings it into sight. */
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { setAttributes } from '@/text/note-schema/note-types';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';
import { isFoldedToggle } from '../../schema/toggle-block';

/** A longer way takes seconds: all that comes by has to be laid out. */
const SMOOTH_SCREENS = 3;

/** `drawnAs` is the class of what is drawn around the match. */
export function revealMatch(
  view: EditorView,
  { from, to }: TextRange,
  drawnAs: string,
  behavior?: ScrollBehavior,
): void {
  const { doc, tr } = view.state;
  const selection = TextSelection.create(doc, from, to);
  view.dispatch(tr.setSelection(selection).setMeta('addToHistory', false));
  openToggles(view, selection.$from);
  requestAnimationFrame(() => {
    const shown = view.dom.getElementsByClassName(drawnAs)[0];
    if (!shown) return;
    const isFar = Math.abs(shown.getBoundingClientRect().top) > SMOOTH_SCREENS * window.innerHeight;
    scrollIntoViewFolded(shown, { block: 'center', behavior: isFar ? 'auto' : behavior });
  });
}

/** Folded headings and callouts open by themselves when the selection lands in them. */
export function openToggles(view: EditorView, place: ResolvedPos): void {
  const { tr } = view.state;
  for (let depth = place.depth; depth > 0; depth -= 1) {
    // Its first line is always shown.
    const isHidden = isFoldedToggle(place.node(depth)) && place.index(depth) > 0;
    if (isHidden) setAttributes(tr, place.before(depth), 'toggle_block', { collapsed: false });
  }
  if (tr.docChanged) view.dispatch(tr.setMeta('addToHistory', false));
}
