/**
 * Puts the rows that a list had before in place of equal ones that were fetched anew, so that views draw only what
 * changed. When nothing did, the result is the earlier list itself.
 */
export function keepStableRows<Row extends { readonly id: unknown }>(
  previous: readonly Row[],
  next: readonly Row[],
): readonly Row[] {
  if (previous.length === 0) return next;
  const earlier = new Map(previous.map((row) => [row.id, row]));
  const rows = next.map((row) => {
    const before = earlier.get(row.id);
    return before && (before === row || JSON.stringify(before) === JSON.stringify(row)) ? before : row;
  });
  const unchanged = rows.length === previous.length && rows.every((row, index) => row === previous[index]);
  return unchanged ? previous : rows;
}
