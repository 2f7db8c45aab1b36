/** Replaces what the find bar found: the current match, or all of them. Undo takes each press back by itself. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { applyAsOwnStep } from '../../document/changes';
import { findStateOf, revealCurrentMatch, withFindChange } from './find-state';
import { allMatches, matchAt } from './matches';
import { replaceMatches } from './replace-matches';

export function replaceCurrentMatch(view: EditorView, replacement: string): void {
  const { query, matches, currentIndex } = findStateOf(view.state);
  const match = matchAt(matches, currentIndex);
  if (!match || !view.editable) return;
  const isReplaced = applyAsOwnStep(view, ({ tr }) => {
    replaceMatches(tr, [match], { query, replacement, all: false });
    // The end of the match maps to the end of the new text, so a replacement that holds the query
    // isn't found again at once: if ab at 5 to 7 becomes abab, the search goes on at 9.
    return tr.docChanged ? withFindChange(tr, { kind: 'goOn', position: tr.mapping.map(match.to) }) : null;
  });
  if (isReplaced) revealCurrentMatch(view);
}

export function replaceAllMatches(view: EditorView, replacement: string): void {
  const { query, matches } = findStateOf(view.state);
  if (!view.editable) return;
  const isReplaced = applyAsOwnStep(view, ({ tr }) => {
    // One match can be a whole link, so `all` makes every hit in its label change. Without `goOn`,
    // the first match left becomes current.
    replaceMatches(tr, allMatches(matches), { query, replacement, all: true });
    return tr.docChanged ? tr : null;
  });
  if (isReplaced) revealCurrentMatch(view);
}
