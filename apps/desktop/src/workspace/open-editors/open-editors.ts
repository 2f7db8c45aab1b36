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

/** Why an editor is held for longer than a moment, and how the person gets it back before the change is done. */
export interface ExternalMutation {
  /** "combine". */
  readonly reason: string;
  readonly release: () => void;
}

/** What an open editor lets others do. It is read-only while a change from outside is pending. */
export interface OpenEditorAdapter {
  /** Whether something in it isn't saved yet. */
  readonly isDirty: () => boolean;
  /** Whether it has words that it hasn't told anybody yet. Without it, whatever isn't saved counts. */
  readonly isWriting?: () => boolean;
  /** Without it, it counts as showing what others go on with. */
  readonly shownText?: () => string;
  /** May be told the same twice. */
  readonly setExternalMutationPending: (pending: boolean, info?: ExternalMutation) => void;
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
  for (const hold of underWay) if (hold.keys.has(key) && !hold.editors.has(adapter)) addHold(adapter, hold);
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

/** For a text that grew out of others: only editors that show one of these go on with it, unless somebody is writing there. */
export async function continueInOpenEditors(
  target: EntityTarget,
  snapshot: ExternalSnapshot,
  grownFrom: readonly string[],
): Promise<void> {
  // The cloud may have cut off blanks around a text.
  const before = new Set(grownFrom.map((text) => text.trim()));
  const idle = editorsOf(target).filter(
    ({ isWriting, isDirty, shownText }) =>
      !(isWriting ?? isDirty)() && (shownText === undefined || before.has(shownText().trim())),
  );
  await Promise.all(idle.map((editor) => editor.applyExternalSnapshot(snapshot)));
}

/** Leaves editors with unsaved changes alone, and tells how many these are. */
export async function applyExternalSnapshotToOpenEditors(
  target: EntityTarget,
  snapshot: ExternalSnapshot,
): Promise<{ readonly applied: number; readonly conflicts: number }> {
  const editors = editorsOf(target);
  const clean = editors.filter((editor) => !editor.isDirty());
  const hold = holdEditors(clean);
  try {
    await Promise.all(clean.map((editor) => editor.applyExternalSnapshot(snapshot)));
    follow(clean, target, snapshot);
  } finally {
    hold.letGo();
  }
  return { applied: clean.length, conflicts: editors.length - clean.length };
}

// Holding editors

interface Hold {
  /** Editors that are opened for one of these meanwhile are held, too. */
  readonly keys: ReadonlySet<string>;
  readonly editors: Set<OpenEditorAdapter>;
  readonly info?: ExternalMutation;
}

const underWay = new Set<Hold>();
const holds = new WeakMap<OpenEditorAdapter, readonly Hold[]>();

const holdsOf = (editor: OpenEditorAdapter) => holds.get(editor) ?? [];

function addHold(editor: OpenEditorAdapter, hold: Hold): void {
  hold.editors.add(editor);
  setHolds(editor, [...holdsOf(editor), hold]);
}

function setHolds(editor: OpenEditorAdapter, now: readonly Hold[]): void {
  holds.set(editor, now);
  editor.setExternalMutationPending(now.length > 0, now.findLast(({ info }) => info)?.info);
}

interface EditorHold {
  /** An editor is free again once all who hold it have let go. */
  readonly letGo: () => void;
  /** The editors stay as they are, for good; those that are opened from now on are free. */
  readonly leave: () => void;
}

/** Makes these editors read-only until they are let go, and also those that are opened for the targets meanwhile. */
export function holdEditors(
  editors: readonly OpenEditorAdapter[],
  held: readonly EntityTarget[] = [],
  info?: ExternalMutation,
): EditorHold {
  const hold: Hold = { keys: new Set(held.map(entityKey)), editors: new Set(), ...(info && { info }) };
  for (const editor of new Set(editors)) addHold(editor, hold);
  underWay.add(hold);
  const leave = () => void underWay.delete(hold);
  return {
    leave,
    letGo() {
      leave();
      for (const editor of hold.editors) {
        setHolds(
          editor,
          holdsOf(editor).filter((one) => one !== hold),
        );
      }
    },
  };
}

/** For what takes something away: nobody writes in it meanwhile, nor afterwards into what is left behind. */
export async function withReadOnlyEditors<Result>(target: EntityTarget, run: () => Promise<Result>): Promise<Result> {
  const hold = holdEditors(editorsOf(target), [target]);
  try {
    const result = await run();
    hold.leave();
    return result;
  } catch (failure) {
    hold.letGo();
    throw failure;
  }
}

const SAVED_WITHIN_MS = 5_000;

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
