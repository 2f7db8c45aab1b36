/** Tells that a note goes by another id from now on, because its file was renamed or it moved between the cloud and a vault. */

type Listener = (oldId: string, newId: string) => void;

const listeners = new Set<Listener>();

/** Gives the function that ends it. */
export function onDocumentIdAlias(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function rememberDocumentIdAlias(oldId: string, newId: string): void {
  if (!oldId || !newId || oldId === newId) return;
  for (const listener of listeners) listener(oldId, newId);
}
