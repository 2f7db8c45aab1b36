/** Puts a formula into words, token by token, and notes what it names but can't use. */
import { FORMULA_FUNCTIONS } from '@/domain/table-formulas/aggregates';
import { columnLetters } from '@/domain/table-formulas/cell-addresses';
import { isFormulaText } from '@/domain/table-formulas/cell-syntax';
import { type GridReference, blockBetween, resolveReference } from '@/domain/table-formulas/formula-grid';
import type { FormulaTable } from '@/domain/table-formulas/formula-table';
import type { FormulaOperator, FormulaToken } from '@/domain/table-formulas/tokens';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import type { Translate } from '@/foundation/i18n/use-t';

/** Where the formula stands: in a cell, or in a header for its whole column. */
export interface FormulaPlace {
  readonly table: FormulaTable;
  /**
   * Null for a header. Names are then looked up as columns only, and neither functions nor ranges
   * are known.
   */
  readonly cell: GridReference | null;
  readonly translate: Translate;
}

/**
 * The two are independent: a formula with issues can still have its words, and one without words
 * keeps the issues noted before reading stopped.
 */
export interface FormulaWords {
  /** Null when the tokens make no formula. */
  readonly text: string | null;
  readonly issues: readonly string[];
}

/**
 * Walks the tokens once and then asks whether a group is still open: `SUM(A1` leaves one, so its
 * text is null. The order of operators isn't checked. `A1 +` gets words, and it is the caller who
 * sees that it has no result.
 */
export function describeFormula(tokens: readonly FormulaToken[], place: FormulaPlace): FormulaWords {
  const description: Description = { ...place, issues: new Set(), groups: [] };
  const pieces = describeTokens(tokens, description);
  const isComplete = pieces !== null && pieces.length > 0 && description.groups.length === 0;
  return { text: isComplete ? sentence(pieces) : null, issues: [...description.issues] };
}

/**
 * Empty words go first, or they would leave double blanks. Then brackets close up to their
 * content: "minus", "(", "A1 (Price)", "plus", "2", ")" give "Minus (A1 (Price) plus 2)".
 */
export function sentence(words: readonly string[]): string {
  const text = words
    .filter((word) => word !== '')
    .join(' ')
    .replaceAll('( ', '(')
    .replaceAll(' )', ')');
  return text.charAt(0).toUpperCase() + text.slice(1);
}

interface Description extends FormulaPlace {
  /**
   * A set, so that `B9 + B9` is reported once. Issues keep the order in which they were first
   * noted.
   */
  readonly issues: Set<string>;
  /** How each open group ends in words: the list of a function ends with nothing. */
  readonly groups: string[];
}

/**
 * `sentence` drops it, so no bracket is written, yet it differs from ")" and so tells a comma that
 * it is in a function.
 */
const END_OF_FUNCTION = '';

function describeTokens(tokens: readonly FormulaToken[], description: Description): string[] | null {
  const pieces: string[] = [];
  let next = 0;
  while (next < tokens.length) {
    // Looks up to three tokens ahead; beyond the end they are undefined and match no case.
    // Functions and ranges must be tried before single tokens, or their bracket or colon would be
    // read by itself.
    const [first, second, third] = tokens.slice(next, next + 3);
    if (first?.kind === 'reference' && second?.kind === 'open') {
      pieces.push(functionWords(first.text, description));
      next += 2;
    } else if (
      description.cell &&
      first?.kind === 'reference' &&
      second?.kind === 'colon' &&
      third?.kind === 'reference'
    ) {
      pieces.push(rangeWords(first.text, third.text, description));
      next += 3;
    } else {
      const piece = first ? tokenWords(first, description) : null;
      // One token that can't stand where it is makes the whole formula unreadable.
      if (piece === null) return null;
      pieces.push(piece);
      next += 1;
    }
  }
  return pieces;
}

/**
 * Null for a closing bracket without an open one, a comma outside a function's list, and a colon
 * that belongs to no range.
 */
function tokenWords(token: FormulaToken, description: Description): string | null {
  const { cell, groups, translate } = description;
  switch (token.kind) {
    case 'number':
      return String(token.value);
    case 'operator':
      return translate(OPERATOR_WORDS[token.operator]);
    case 'reference':
      return cell ? cellWords(token.text, description) : columnWords(token.text, description);
    case 'open':
      groups.push(')');
      return '(';
    case 'close':
      return groups.pop() ?? null;
    case 'comma':
      // Only the innermost group counts: in `SUM((A1, 2))` the comma is in a plain bracket and has
      // no words.
      return groups.at(-1) === END_OF_FUNCTION ? translate('editor.table.explain.and') : null;
    case 'colon':
      return null;
  }
}

const OPERATOR_WORDS = {
  '+': 'editor.table.explain.plus',
  '-': 'editor.table.explain.minus',
  '*': 'editor.table.explain.times',
  '/': 'editor.table.explain.div',
  '%': 'editor.table.explain.mod',
} as const satisfies Record<FormulaOperator, TextKey>;

/** Names a function in a formula; an unknown one is an issue, and so is any in a column's formula. */
function functionWords(name: string, { cell, groups, issues, translate }: Description): string {
  const kind = cell ? FORMULA_FUNCTIONS.get(name.toLowerCase()) : undefined;
  if (!kind) issues.add(translate('editor.table.explain.issue.unknownFn', { name }));
  // Also for an unknown function, so that its commas and closing bracket can be read and further
  // issues are found.
  groups.push(END_OF_FUNCTION);
  return `${kind ? translate(`editor.table.fx.${kind}`) : name} ${translate('editor.table.explain.of')}`;
}

/**
 * The words repeat the addresses as typed, in capitals, so they exist even if an end isn't in the
 * table. The column's name is added only where both ends share it, as in "cells A1 to A3 (Price)".
 */
function rangeWords(from: string, to: string, description: Description): string {
  const { table, translate } = description;
  const words = translate('editor.table.explain.range', { from: from.toUpperCase(), to: to.toUpperCase() });
  const first = findReference(from, description);
  // Looked up before the first result is tested, so that both ends can note their issue.
  const last = findReference(to, description);
  if (!first || !last) return words;
  noteFormulas(first, last, description);
  return first.column === last.column ? `${words} (${columnLabel(first.column, table)})` : words;
}

function cellWords(text: string, description: Description): string {
  const { table, translate } = description;
  const found = findReference(text, description);
  if (!found) return text;
  const name = columnLabel(found.column, table);
  // The same object twice is how `noteFormulas` recognizes a single reference.
  noteFormulas(found, found, description);
  // No row means the whole column, as in `SUM(B)`.
  if (found.row === null) return translate('editor.table.explain.column', { name });
  return `${text.toUpperCase()} (${name})`;
}

/** The name of a column in a formula; notes an issue if it isn't there or is itself computed. */
function columnWords(text: string, { table, issues, translate }: Description): string {
  const column = table.grid.colByName(text.toLowerCase());
  if (column < 0) {
    issues.add(translate('editor.table.explain.issue.unknownColumn', { name: text }));
    return text;
  }
  const label = columnLabel(column, table);
  if (table.columns[column]?.hasFxHeader)
    issues.add(translate('editor.table.explain.issue.formulaRef', { ref: label }));
  return label;
}

/** Null, with an issue noted, for what isn't in the table. */
function findReference(text: string, { table, issues, translate }: Description): GridReference | null {
  const { grid } = table;
  const found = resolveReference(text, grid);
  if (!found) {
    issues.add(translate('editor.table.explain.issue.unknownColumn', { name: text }));
    return null;
  }
  const { column, row } = found;
  // Columns count from 0 and rows from 1, so the header can't be referred to by number. A null
  // row, for a whole column, needs no check.
  if (column < grid.columnCount && (row === null || (row >= 1 && row <= grid.rowCount))) return found;
  issues.add(translate('editor.table.explain.issue.outOfRange', { ref: text }));
  return null;
}

/** Formulas are empty to each other. In a range its own cell goes without saying: a column may end with its sum. */
function noteFormulas(from: GridReference, to: GridReference, { table, cell, issues, translate }: Description): void {
  // Compares identity, not content. In C2, `=C2` is one cell and is noted, while `SUM(C)` has no
  // row, so C2 itself is left out there.
  const isOneCell = from === to && from.row !== null;
  const note = (ref: string) => issues.add(translate('editor.table.explain.issue.formulaRef', { ref }));
  const { left, right, top, bottom } = blockBetween(from, to, table.grid);
  for (let column = left; column <= right; column++) {
    // A column with a formula in its header is named once instead of cell by cell.
    if (table.columns[column]?.expr) {
      note(columnLabel(column, table));
      continue;
    }
    for (let row = top; row <= bottom; row++) {
      const isOwn = cell?.column === column && cell.row === row;
      // `dataRows` begins at 0 while rows begin at 1. A cell that isn't there counts as empty.
      const isFormula = isFormulaText(table.dataRows[row - 1]?.[column] ?? '');
      if (isFormula && (isOneCell || !isOwn)) note(`${columnLetters(column)}${row}`);
    }
  }
}

/**
 * A column with an empty name goes by its letter: index 2 is "C".
 */
function columnLabel(column: number, { columns }: FormulaTable): string {
  return columns[column]?.name || columnLetters(column);
}
