/** What the page knows of the grammar check: how far it is, and which of its findings was clicked last. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';
import type { TextRange } from '@/domain/text-ranges';
import { useSettingsStore } from '@/foundation/settings/settings-store';

export interface GrammarIssueContext extends TextRange {
  readonly issueId: string;
  readonly original: string;
  readonly replace: string;
  readonly kind: string;
  readonly note: string;
  readonly view: EditorView;
  readonly at: number;
}

export interface GrammarCheckPhase {
  readonly phase: string;
  /** Of its findings. */
  readonly count: number;
  readonly at: number;
}

export const useGrammarIssue = create<GrammarIssueContext | null>(() => null);
export const useGrammarPhase = create<GrammarCheckPhase>(() => ({ phase: 'idle', count: 0, at: 0 }));

export function publishGrammarIssue(issue: Omit<GrammarIssueContext, 'at'>): void {
  useGrammarIssue.setState({ ...issue, at: Date.now() }, true);
}

/** A note that was closed is not kept in memory for the sake of its last issue. */
export function forgetGrammarIssueOf(view: EditorView): void {
  if (useGrammarIssue.getState()?.view === view) useGrammarIssue.setState(null, true);
}

export function setGrammarPhase(phase: string, count = 0): void {
  useGrammarPhase.setState({ phase, count, at: Date.now() });
}

/** Calls back when the person switches the check off. Gives the function that ends it. */
export function onGrammarCheckDisabled(callback: () => void): () => void {
  return useSettingsStore.subscribe((now, before) => {
    if (before.grammarCheck && !now.grammarCheck) callback();
  });
}
