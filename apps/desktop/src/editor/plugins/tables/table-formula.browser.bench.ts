/** What a key stroke costs in the largest tables in which people type, and beside them. */
import { openNote } from '@dev/testing/editor';
import { bench, describe } from 'vitest';

const headers = ['Item', 'Day', 'Price', 'Qty', 'Note', 'Weight', 'Paid', 'fx Total = price * qty', 'Share', 'Left'];
const rows = Array.from({ length: 200 }, (_, index) => {
  const row = index + 1;
  const typed = [`Thing ${row}`, '5/3/24', `$1.${100 + index},50`, `${row}`, 'two boxes', '12,5 kg', '$20'];
  return [...typed, ' ', `=C${row} / SUM(C) * 100`, `=SUM(C1:D${row}) - MAX(G)`];
});
const line = (texts: readonly string[]) => `| ${texts.join(' | ')} |\n`;
const table = [headers, headers.map(() => '-'), ...rows].map(line).join('');
const { view } = await openNote(`Words above\n\n${table}\n${'Words below\n\n'.repeat(2_000)}`);

/** The letter is drawn, too: what the browser has to lay out belongs to the stroke. */
function typeBehind(words: string, letter = '1'): () => void {
  let position = 0;
  view.state.doc.descendants((node, at) => {
    if (position === 0 && node.isText && node.text === words) position = at + words.length;
    return position === 0;
  });
  return () => {
    view.dispatch(view.state.tr.insertText(letter, position));
    view.dispatch(view.state.tr.delete(position, position + 1));
  };
}

describe('two key strokes in a note with a table of 200 rows and 10 columns, 3 of them formulas', () => {
  bench('in a price, on which most results depend', typeBehind('$1.100,50'));
  bench('in a number of the table', typeBehind('Thing 7'));
  bench('in a word, which no formula reads', typeBehind('two boxes', 's'));
  bench('outside the table', typeBehind('Words above'));
});
