/**
 * Keeps a list that was on its way while something changed from undoing the change on the screen: it is asked for again. Whoever
 * changes something says so with `changed`, once the change is in what the list is made of.
 */
export function createFreshList() {
  let changes = 0;
  const changed = (): void => {
    changes += 1;
  };
  return {
    changed,
    /** Undefined once `isWanted` says no. */
    async list<Rows>(ask: () => Promise<Rows>, isWanted: () => boolean): Promise<Rows | undefined> {
      // Other lists may be older than this call, and end after it.
      changed();
      for (;;) {
        const before = changes;
        const rows = await ask();
        if (!isWanted()) return undefined;
        if (before === changes) return rows;
      }
    },
  };
}
