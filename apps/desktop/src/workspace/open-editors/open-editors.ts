/**
 * The editors that are open now, by what they show: a note, a task, a card. Whoever changes one of these outside its editor,
 * such as the assistant or another program, hands the new state to the editors here.
 */
import { isVaultId } from '@host-shared/vault-ids';
import type { DocumentRow } from '../notes/rows/document-row';

/** Something that a person can have open. */
export interface EntityTarget {
  /** "note", "vault_document", "task", "flow_card" or "assistant_chat". */
  readonly kind: string;
  readonly id: string;
}

export interface ExternalSnapshot extends EntityTarget {
  readonly title: string;
  readonly content: string;
  /** All of its record, where the editor shows more than the text. */
  readonly document?: DocumentRow;
}

/** What an open editor lets others do. It is read-only while a change from outside is pending. */
export interface OpenEditorAdapter {
  /** Whether something in it isn't saved yet. */
  readonly isDirty: () => boolean;
  /** Whether it has words that it hasn't told anybody yet. Without it, whatever isn't saved counts. */
  readonly isWriting?: () => boolean;
  readonly setExternalMutationPending: (pending: boolean) => void;
  readonly applyExternalSnapshot: (snapshot: ExternalSnapshot) => Promise<void>;
  readonly applyExternalTitle?: (title: string) => void;
  /** It was archived, trashed or deleted. */
  readonly handleExternalRemoval: () => void;
}

const targets = new Map<OpenEditorAdapter, string>();

/** A note, wherever it lies. */
export function noteTarget(id: string): EntityTarget {
  return { kind: isVaultId(id) ? 'vault_document' : 'note', id };
}

export function entityKey({ kind, id }: EntityTarget): string {
  return `${kind}:${id}`;
}

/** An editor shows one thing at a time. */
export function bindOpenEditor(key: string, adapter: OpenEditorAdapter): void {
  targets.set(adapter, key);
}

export function unbindOpenEditor(adapter: OpenEditorAdapter): void {
  targets.delete(adapter);
}

export function editorsOf(target: EntityTarget): OpenEditorAdapter[] {
  const key = entityKey(target);
  return [...targets].filter(([, bound]) => bound === key).map(([adapter]) => adapter);
}

export function pushExternalTitle(target: EntityTarget, title: string): void {
  for (const editor of editorsOf(target)) editor.applyExternalTitle?.(title);
}

/** Also for editors with unsaved changes: the caller has asked them before. */
export async function pushExternalSnapshot(target: EntityTarget, snapshot: ExternalSnapshot): Promise<void> {
  const editors = editorsOf(target);
  await Promise.all(editors.map((editor) => editor.applyExternalSnapshot(snapshot)));
  follow(editors, target, snapshot);
}

export function pushExternalRemoval(target: EntityTarget): void {
  for (const editor of editorsOf(target)) {
    unbindOpenEditor(editor);
    editor.handleExternalRemoval();
  }
}

/** For a text that grew out of what the editors show. It takes nothing away but from those in which somebody is writing. */
export async function continueInOpenEditors(target: EntityTarget, snapshot: ExternalSnapshot): Promise<void> {
  const idle = editorsOf(target).filter(({ isWriting, isDirty }) => !(isWriting ?? isDirty)());
  await Promise.all(idle.map((editor) => editor.applyExternalSnapshot(snapshot)));
}

/** Leaves editors with unsaved changes alone, and tells how many these are. */
export async function applyExternalSnapshotToOpenEditors(
  target: EntityTarget,
  snapshot: ExternalSnapshot,
): Promise<{ readonly applied: number; readonly conflicts: number }> {
  const editors = editorsOf(target);
  const clean = editors.filter((editor) => !editor.isDirty());
  for (const editor of clean) editor.setExternalMutationPending(true);
  try {
    await Promise.all(clean.map((editor) => editor.applyExternalSnapshot(snapshot)));
    follow(clean, target, snapshot);
  } finally {
    for (const editor of clean) editor.setExternalMutationPending(false);
  }
  return { applied: clean.length, conflicts: editors.length - clean.length };
}

const SAVED_WITHIN_MS = 5_000;

/** For what takes something away: nobody writes in it meanwhile, nor afterwards into what is left behind. */
export async function withReadOnlyEditors<Result>(target: EntityTarget, run: () => Promise<Result>): Promise<Result> {
  const editors = editorsOf(target);
  for (const editor of editors) editor.setExternalMutationPending(true);
  try {
    return await run();
  } catch (failure) {
    for (const editor of editors) editor.setExternalMutationPending(false);
    throw failure;
  }
}

/** For what takes a note elsewhere, with all that somebody wrote: that is saved before. */
export function withHeldEditors<Result>(target: EntityTarget, run: () => Promise<Result>): Promise<Result> {
  return withReadOnlyEditors(target, async () => {
    await whenEditorsSaved(target);
    return run();
  });
}

/** Ends once all that is written in open editors of it is saved, or can't be saved soon. */
export async function whenEditorsSaved(target: EntityTarget): Promise<void> {
  const editors = editorsOf(target);
  const end = Date.now() + SAVED_WITHIN_MS;
  while (editors.some((editor) => editor.isDirty()) && Date.now() < end) await delay(50);
}

const delay = (ms: number) => new Promise((ended) => setTimeout(ended, ms));

/** A renamed vault note goes by another id; those that were closed meanwhile stay closed. */
function follow(editors: readonly OpenEditorAdapter[], from: EntityTarget, to: EntityTarget): void {
  for (const editor of editors) {
    if (targets.get(editor) === entityKey(from)) bindOpenEditor(entityKey(to), editor);
  }
}
