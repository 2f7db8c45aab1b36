/**
 * Keeps an item that was restored, or deleted for good, from coming back into a list that was asked for before that: the list
 * takes a ticket when it asks, and passes what it gets through `fresh`.
 */
export function createRestoreTicket() {
  let counter = 0;
  const restoredAt = new Map<string, number>();
  return {
    ticket: (): number => counter,
    restored(ids: readonly string[]): void {
      counter += 1;
      for (const id of ids) restoredAt.set(id, counter);
    },
    /** The rows without those that were restored after the ticket. */
    fresh: <Row extends { readonly id: string }>(rows: readonly Row[], ticket: number): readonly Row[] =>
      restoredAt.size === 0 ? rows : rows.filter(({ id }) => (restoredAt.get(id) ?? 0) <= ticket),
    /** At a change of account. Tickets that were taken before stay comparable. */
    reset: (): void => restoredAt.clear(),
  };
}
