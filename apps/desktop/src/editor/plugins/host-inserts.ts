/**
 * What a note gets with the help of the screen around it alone: files that the person picks, drawings, recordings, what the
 * assistant writes. That screen fills these places once; whatever it leaves empty is offered to nobody.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';

export type HostInsert = 'image' | 'attachment' | 'drawing' | 'transcription' | 'askAi';

/** Each gets the editor in which the person asked for it; the place is its selection. */
export type HostInserts = Partial<Readonly<Record<HostInsert, (view: EditorView) => void>>>;

export const useHostInserts = create<HostInserts>()(() => ({}));

/** Answers whether somebody took the request. */
export function requestHostInsert(kind: HostInsert, view: EditorView): boolean {
  const insert = useHostInserts.getState()[kind];
  insert?.(view);
  return insert !== undefined;
}
