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
  /** The person goes on in the title of the next note that opens. */
  readonly wantsTitle: boolean;
}

export const useDesk = create<DeskState>()(() => ({
  column: 'middle',
  shelf: 'notes',
  hasSettings: false,
  wantsTitle: false,
}));
