/** The words with which a formula is explained. They are joined with blanks: "Sum of column Price times 2". */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry has the English text first, then the Spanish one. The `fx` keys end in the kinds that
 * `FORMULA_FUNCTIONS` gives, and `functionWords` builds the key from the kind, so both must change
 * together. Single words are in lower case because `sentence` raises the first letter of the
 * result. The Spanish nouns bring their article along: "suma", "de" and "la columna Qty" become
 * "Suma de la columna Qty". A name in braces must be the same in both languages and match the
 * parameter that the caller passes, such as `ref` or `name`. `as const` keeps the keys exact,
 * while `satisfies` checks the shape.
 */
export const tableFormulaTexts = {
  'editor.table.fx.sum': ['sum', 'suma'],
  'editor.table.fx.avg': ['average', 'promedio'],
  'editor.table.fx.min': ['smallest value', 'valor mínimo'],
  'editor.table.fx.max': ['largest value', 'valor máximo'],
  'editor.table.fx.count': ['count', 'recuento'],
  'editor.table.fx.product': ['product', 'producto'],

  'editor.table.explain.none': ['This cell has no formula.', 'Esta celda no tiene una fórmula.'],
  'editor.table.explain.of': ['of', 'de'],
  'editor.table.explain.and': ['and', 'y'],
  'editor.table.explain.column': ['column {name}', 'la columna {name}'],
  'editor.table.explain.range': ['cells {from} to {to}', 'las celdas {from} a {to}'],
  'editor.table.explain.perRow': ['In each row: {expr}', 'En cada fila: {expr}'],
  'editor.table.explain.plus': ['plus', 'más'],
  'editor.table.explain.minus': ['minus', 'menos'],
  'editor.table.explain.times': ['times', 'por'],
  'editor.table.explain.div': ['divided by', 'entre'],
  'editor.table.explain.mod': ['modulo', 'módulo'],

  'editor.table.explain.issue.formulaRef': [
    '{ref} is calculated itself. A formula can only use what is typed.',
    '{ref} también se calcula. Una fórmula solo puede usar lo que está escrito.',
  ],
  'editor.table.explain.issue.unknownColumn': ['There is no column “{name}”.', 'No hay ninguna columna «{name}».'],
  'editor.table.explain.issue.outOfRange': ['{ref} is outside the table.', '{ref} está fuera de la tabla.'],
  'editor.table.explain.issue.unknownFn': [
    'There is no function “{name}” here.',
    'Aquí no hay ninguna función «{name}».',
  ],
  'editor.table.explain.issue.unreadable': [
    'This formula can’t be read. Check its signs and brackets.',
    'No se puede leer esta fórmula. Revisa sus signos y paréntesis.',
  ],
  'editor.table.explain.issue.noResult': [
    'This formula gives no result. Something is missing, a cell holds no number, or it divides by zero.',
    'Esta fórmula no da ningún resultado. Falta algo, una celda no contiene ningún número o se divide entre cero.',
  ],
} as const satisfies TextTable;
