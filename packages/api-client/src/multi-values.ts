/** Several values in one text, as people type them: "Red, Blue". A known label may hold commas of its own. */
import { parseJson } from './json';

export function parseMultiValues(text: string, labels: readonly string[] = []): string[] {
  let rest = text.trim();
  const stored = rest.startsWith('[') ? parseJson(rest) : undefined;
  if (Array.isArray(stored) && stored.every((value) => typeof value === 'string')) return stored;

  const known = labels
    .map((label) => label.trim())
    .filter((label) => label !== '')
    .sort((a, b) => b.length - a.length);
  const values: string[] = [];
  while (rest !== '') {
    const label = known.find((one) => rest.startsWith(one) && /^\s*(?:,|$)/.test(rest.slice(one.length)));
    const piece = label ?? rest.split(',', 1)[0] ?? '';
    if (piece.trim() !== '') values.push(piece.trim());
    rest = rest.slice(piece.length).replace(/^\s*,?\s*/, '');
  }
  return values;
}

/** How the values are stored. For the form of such a field. */
export function serializeMultiValues(values: readonly string[]): string {
  return JSON.stringify(values);
}
