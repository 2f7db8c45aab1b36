/** Who keeps state while something is dragged hears here that no drag is left, however it ended. */
const listeners = new Set<() => void>();

/** Tells a screen that keeps state during a drag when to drop it. Gives the function that takes the listener out again. */
export function onDragReset(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Tells all of them. For the screens on which a drag can end. */
export function resetDrags(): void {
  for (const listener of listeners) listener();
}
