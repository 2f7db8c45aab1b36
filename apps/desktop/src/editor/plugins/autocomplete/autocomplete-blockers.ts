/** For what a suggestion would disturb: a dictation, a review, a list that is open. */
import type { EditorState } from '@milkdown/kit/prose/state';

const blockers = new Set<(state: EditorState) => boolean>();

export function blockAutocompleteWhile(isBlocked: (state: EditorState) => boolean): void {
  blockers.add(isBlocked);
}

export function isAutocompleteBlocked(state: EditorState): boolean {
  return Array.from(blockers).some((isBlocked) => isBlocked(state));
}
