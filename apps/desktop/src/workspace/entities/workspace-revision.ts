/** Grows whenever notes, folders, tags or cards changed here, so that views made of all of them know when to look again. */
let revision = 0;
const listeners = new Set<(revision: number) => void>();

export function documentsRevision(): number {
  return revision;
}

export function bumpDocumentsRevision(): void {
  revision += 1;
  for (const listener of listeners) listener(revision);
}

/** Gives the function that ends it. */
export function subscribeDocumentsRevision(listener: (revision: number) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
