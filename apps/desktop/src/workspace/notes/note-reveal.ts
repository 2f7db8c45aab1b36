/**
 * Asks the open note to show one of its places, and waits for what the note's view answers. One request is open at a time: a new
 * one ends the one before.
 */
import { create } from 'zustand';
import type { UnknownRecord } from '@/domain/unknown-value';

export interface NoteRevealRequest {
  readonly noteId: string;
  readonly heading?: string;
  /** A place in the note's sound. */
  readonly moment?: unknown;
}

interface NoteRevealState {
  readonly pending: (NoteRevealRequest & { readonly nonce: number }) | null;
  /** For the note's view. An answer to a request that has ended does nothing. */
  readonly settle: (nonce: number, answer: UnknownRecord | null) => void;
}

let lastNonce = 0;
let deliver: (answer: UnknownRecord | null) => void = () => undefined;

export const useNoteRevealStore = create<NoteRevealState>()((set, get) => ({
  pending: null,
  settle(nonce, answer) {
    if (get().pending?.nonce !== nonce) return;
    set({ pending: null });
    deliver(answer);
  },
}));

/** Null when no view answered in time, or the request was given up. */
export function requestNoteReveal(
  request: NoteRevealRequest,
  timeoutMs = 10_000,
  signal?: AbortSignal,
): Promise<UnknownRecord | null> {
  const { pending, settle } = useNoteRevealStore.getState();
  if (pending) settle(pending.nonce, null);
  lastNonce += 1;
  const nonce = lastNonce;
  if (signal?.aborted) return Promise.resolve(null);

  return new Promise((resolve) => {
    const giveUp = () => settle(nonce, null);
    const timer = setTimeout(giveUp, timeoutMs);
    signal?.addEventListener('abort', giveUp, { once: true });
    deliver = (answer) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', giveUp);
      resolve(answer);
    };
    useNoteRevealStore.setState({ pending: { ...request, nonce } });
  });
}
