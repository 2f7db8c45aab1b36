/** What the desk shows besides the place that its address names. */
import { create } from 'zustand';

/** A narrow desk shows one of them. */
export type Column = 'places' | 'middle' | 'assistant';
export type Shelf = 'notes' | 'tasks' | 'flows';

interface DeskState {
  readonly column: Column;
  /** Of the places. */
  readonly shelf: Shelf;
  readonly hasSettings: boolean;
  /** What the person has typed as the title of a note that is being made. Null while none is. */
  readonly newTitle: string | null;
  /** The offer of a notice that led to what is open, and when the person took it. */
  readonly taken: { readonly actionId: string | undefined; readonly time: number } | null;
}

export const useDesk = create<DeskState>()(() => ({
  column: 'middle',
  shelf: 'notes',
  hasSettings: false,
  newTitle: null,
  taken: null,
}));
