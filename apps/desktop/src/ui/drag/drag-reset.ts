/** Who keeps state while something is dragged hears here that no drag is left, however it ended. */
const listeners = new Set<() => void>();

/** Gives the function that takes the listener out again. */
export function onDragReset(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function resetDrags(): void {
  for (const listener of listeners) listener();
}
