/** Changes the selected text to the next way of writing it: Every Word Large, ALL LARGE, all small, and round again. */
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { getPrimaryRanges } from '../plugins/selection/multi-selection';

export type CaseMode = 'title' | 'upper' | 'lower';

/** Null when it changes nothing. */
export function changeCase(state: EditorState): Transaction | null {
  const { doc, schema, tr } = state;
  const ranges = getPrimaryRanges(state);
  const mode = nextCaseMode(ranges.map(({ from, to }) => doc.textBetween(from, to, ' ', ' ')).join(' '));
  for (const range of ranges) {
    doc.nodesBetween(range.from, range.to, (node, position) => {
      if (!node.isText) return;
      const from = Math.max(position, range.from);
      const to = Math.min(position + node.nodeSize, range.to);
      // A format may begin in the middle of a word, which shows in the two characters before it.
      const before = doc.textBetween(Math.max(range.from, from - 2), from, ' ', ' ');
      const text = doc.textBetween(from, to);
      const changed = transformTextCase(before + text, mode).slice(transformTextCase(before, mode).length);
      if (changed !== text) tr.replaceWith(tr.mapping.map(from), tr.mapping.map(to), schema.text(changed, node.marks));
    });
  }
  return tr.docChanged ? tr : null;
}

export function nextCaseMode(text: string): CaseMode {
  const [title, upper, lower] = [titleCase(text), text.toUpperCase(), text.toLowerCase()];
  if (text === title && title !== upper) return 'upper';
  return text === upper && upper !== lower ? 'lower' : 'title';
}

export function transformTextCase(text: string, mode: CaseMode): string {
  if (mode === 'title') return titleCase(text);
  return mode === 'upper' ? text.toUpperCase() : text.toLowerCase();
}

/** A letter behind an apostrophe goes on with its word: "Don't". */
function titleCase(text: string): string {
  return text.toLowerCase().replace(/(?<![\p{L}\p{N}\p{M}]|\p{L}['’])\p{L}/gu, (letter) => letter.toUpperCase());
}
