/** Sorts the rows of a table by what one of its columns holds: days, numbers or words. */
import { isFormulaText } from './cell-syntax';
import { detectColumnType, parseCellDate, parseCellNumber } from './cell-values';

/** The present places of the texts, in their new order. Blank cells and formulas come last in both directions. */
export function sortedPlaces(texts: readonly string[], direction: 1 | -1): number[] {
  const typed = texts.map((text) => (isFormulaText(text) ? '' : text.trim()));
  const type = detectColumnType(typed);
  const keys = typed.map((text) => {
    if (text === '') return null;
    if (type === 'date') return parseCellDate(text)?.getTime() ?? null;
    return type === 'text' ? text : parseCellNumber(text);
  });
  return [...texts.keys()].sort((a, b) => compare(keys[a] ?? null, keys[b] ?? null, direction));
}

type SortKey = string | number | null;

function compare(a: SortKey, b: SortKey, direction: 1 | -1): number {
  if (a === null || b === null) return Number(a === null) - Number(b === null);
  if (typeof a === 'number' && typeof b === 'number') return direction * (a - b);
  collator ??= new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  return direction * collator.compare(String(a), String(b));
}

let collator: Intl.Collator | undefined;
