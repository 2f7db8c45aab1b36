/** A table that calculates while it is typed into, and what its formulas say in both languages. */
import { useState } from 'react';
import { calculateTable } from '@/domain/table-formulas/calculate-table';
import { columnLetters } from '@/domain/table-formulas/cell-addresses';
import { type CellFormat, formatCellValue } from '@/domain/table-formulas/cell-formats';
import { isFormulaText } from '@/domain/table-formulas/cell-syntax';
import { readFormulaTable } from '@/domain/table-formulas/formula-table';
import { t } from '@/foundation/i18n/translate';
import { type ActiveCellTable, explainCellFormula } from '@/text/tables/table-formula-explain';
import { Button } from '@/ui/Button';
import './formulas.css';

const SAMPLE = [
  ['Item', 'Price', 'Qty', 'fx Total = price * qty', 'Share'],
  ['Pens', '$1,50', '4', '', '=B1*C1 / SUM(B) * 100'],
  ['Book', '$12', '2 boxes', '', '=SUM(A1:B2'],
  ['Bag', '$1.234,50', '1', '', '=E3 + 1'],
  ['Σ', '', '', '', '=COUNT(B)'],
];

const FORMATS: readonly (readonly [name: string, format: CellFormat])[] = [
  ['1.234,50', { type: 'number', decimals: 2 }],
  ['$1.234,50', { type: 'currency', decimals: 2 }],
  ['50%', { type: 'percent', decimals: 0 }],
  ['05/03/2024', { type: 'date', decimals: 0 }],
  ['5 mar 2024', { type: 'date', decimals: 0, pattern: 'long' }],
];

export default function FormulasPage() {
  const [table, setTable] = useState<ActiveCellTable>({ rows: SAMPLE, row: 1, col: 4 });
  const { rows, row, col } = table;
  const text = rows[row]?.[col] ?? '';
  const write = (written: string) =>
    setTable({ ...table, rows: rows.map((texts, at) => (at === row ? texts.with(col, written) : texts)) });
  const addRow = () => setTable({ ...table, rows: [...rows, (rows[0] ?? []).map(() => '')] });
  return (
    <>
      <h2>Formulas</h2>
      <p>
        Type “=SUM(B)” into a cell, “fx Total = price * qty” into a header, or “Σ” into the first cell of a row. Results
        are shown and never stored.
      </p>
      <Grid table={table} onFocus={(place) => setTable({ ...table, ...place })} onText={write} />
      <div className="buttons formula-buttons">
        <Button variant="outline" size="sm" leftIcon="add" onClick={addRow}>
          Row
        </Button>
        {FORMATS.map(([name, format]) => (
          <Button
            key={name}
            variant="ghost"
            size="sm"
            disabled={row === 0 || isFormulaText(text)}
            onClick={() => write(formatCellValue(text, format))}
          >
            {name}
          </Button>
        ))}
      </div>
      <h3>What the cell says</h3>
      <Explanation table={table} locale="en" />
      <Explanation table={table} locale="es" />
    </>
  );
}

interface GridProps {
  readonly table: ActiveCellTable;
  readonly onFocus: (place: { row: number; col: number }) => void;
  readonly onText: (text: string) => void;
}

function Grid({ table: { rows, row: activeRow, col: activeCol }, onFocus, onText }: GridProps) {
  const { columns, rowNumbers } = readFormulaTable(rows);
  const calculated = calculateTable(rows);
  return (
    <table className="formula-grid">
      <thead>
        <tr>
          <th />
          {columns.map((_, col) => (
            <th key={col}>{columnLetters(col)}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((texts, row) => (
          <tr key={row}>
            <th>{rowNumbers[row] || ''}</th>
            {texts.map((text, col) => {
              const cell = calculated[row]?.[col];
              return (
                <td
                  key={col}
                  data-role={cell?.role}
                  data-active={(row === activeRow && col === activeCol) || undefined}
                >
                  <input
                    aria-label={`${columnLetters(col)}, row ${row}`}
                    value={text}
                    onFocus={() => onFocus({ row, col })}
                    onChange={({ target }) => onText(target.value)}
                  />
                  {cell?.result && <output>{cell.result}</output>}
                </td>
              );
            })}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function Explanation({ table, locale }: { table: ActiveCellTable; locale: 'en' | 'es' }) {
  const explanation = explainCellFormula(table, (key, params) => t(key, locale, params));
  if (!explanation) return null;
  return (
    <div lang={locale}>
      {explanation.text}
      <ul>
        {explanation.issues.map((issue) => (
          <li key={issue}>{issue}</li>
        ))}
      </ul>
    </div>
  );
}
