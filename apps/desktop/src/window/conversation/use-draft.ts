/** What the person is writing and hasn't sent. It waits with the note that is open, also for another day. */
import { useSyncExternalStore } from 'react';
import { assistantDraftKey } from '@/assistant/conversation/note-chat/storage-keys';
import { tryStorage } from '@/foundation/storage/try-storage';
import { useDocumentsStore } from '@/workspace/notes/documents-store';

const listeners = new Set<() => void>();

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** By key. Writing goes on where storage takes nothing. */
const drafts = new Map<string, string>();

function readDraft(key: string): string {
  return drafts.get(key) ?? tryStorage(() => localStorage.getItem(key)) ?? '';
}

const keyFor = (noteId: string | undefined) => assistantDraftKey(noteId ?? 'workspace');

function writeDraft(key: string, text: string): void {
  drafts.set(key, text);
  storeDraft(key);
  for (const listener of listeners) listener();
}

/** Was sent to a turn that hasn't heard it. After a crash it stands in the line again. */
let unheard = { key: '', texts: [] as readonly string[] };

export function keepUnheard(texts: readonly string[]): void {
  const key = unheard.texts.length > 0 ? unheard.key : keyFor(useDocumentsStore.getState().currentDocument?.id);
  drafts.set(key, readDraft(key));
  unheard = { key, texts };
  storeDraft(key);
}

function storeDraft(key: string): void {
  const text = [...(unheard.key === key ? unheard.texts : []), readDraft(key)].join(' ').trim();
  tryStorage(() => (text === '' ? localStorage.removeItem(key) : localStorage.setItem(key, text)));
}

export function useDraft(): readonly [text: string, write: (text: string) => void] {
  const key = keyFor(useDocumentsStore(({ currentDocument }) => currentDocument?.id));
  return [useSyncExternalStore(subscribe, () => readDraft(key)), (text) => writeDraft(key, text)];
}

/** Puts texts that were sent, but that nobody has heard, before what the person is writing now. */
export function returnToDraft(texts: readonly string[]): void {
  const key = keyFor(useDocumentsStore.getState().currentDocument?.id);
  writeDraft(key, [...texts, readDraft(key)].join(' ').trim());
}
