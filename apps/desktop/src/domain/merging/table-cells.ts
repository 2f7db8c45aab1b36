/** Tables are written with cells as wide as the longest one of their column, so a word more changes every row. Here each has its own width. */

/** The same for a text that is no table. */
export function withNarrowCells(text: string): string {
  if (!/^[^\n]*\|[^\n]*\n[ \t]*\|?[ \t]*:?-+:?[ \t]*(?:\||\r?$)/m.test(text)) return text;
  return text
    .replace(/(?<!\\)\|[ \t]+|[ \t]+(?=\|)/g, (blanks) => (blanks.startsWith('|') ? '| ' : ' '))
    .replace(/(?<=\| ?:?)-{4,}(?=:? ?\|)/g, '---');
}

/** How many cells each row has. Undefined for a text that is no table, or whose rows differ. */
export function columnsOf(text: string): number | undefined {
  const counts = new Set(
    text
      .trim()
      .split('\n')
      .map((row) => row.match(/(?<!\\)\|/g)?.length ?? 0),
  );
  return counts.size === 1 ? [...counts][0] : undefined;
}
