/** The three things written as ordinary cell text that make a table calculate, and the names of its columns. */

/** "=SUM(B)" in a cell of the body. */
export function isFormulaText(text: string): boolean {
  return /^\s*=/.test(text);
}

/** A formula without its leading "=". */
export function formulaIn(text: string): string {
  return text.replace(/^\s*=/, '');
}

/** "Σ" in the first cell of a row makes it a row of totals. */
export function isSumLabel(text: string): boolean {
  return /^\s*[Σ∑]/.test(text);
}

export interface FxHeader {
  readonly name: string;
  /** Empty when the header has none. */
  readonly expr: string;
}

/** "fx Total = price * qty" in a header makes its column a computed one. */
export function parseFxHeader(text: string): FxHeader | null {
  const written = /^\s*fx\s+(\S.*)$/is.exec(text)?.[1];
  if (written === undefined) return null;
  const [name = '', ...expr] = written.split('=');
  return { name: name.trim(), expr: expr.join('=').trim() };
}

/** The name by which formulas find the column, in small letters. */
export function columnKeyOfHeader(text: string): string {
  return (parseFxHeader(text)?.name ?? text).trim().toLowerCase();
}
