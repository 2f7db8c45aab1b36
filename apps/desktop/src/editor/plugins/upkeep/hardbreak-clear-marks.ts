/**
 * Takes formats off line breaks. A format over several lines is stored as one on each line, and a break that carried it
 * would be written inside. Soft breaks keep it: they are blanks of the text. Lines of code that somebody joins with a text
 * get breaks between them: the first word that a keyboard composes beside a bare line end would double its letters.
 */
import { PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { AddMarkStep, ReplaceStep, type Step, StepMap } from '@milkdown/kit/prose/transform';
import { $prose } from '@milkdown/kit/utils';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { clampRange, stepsStayInTextblocks, widenToTextblocks } from '../../document/changed-ranges';
import { upkeepPlugin } from '../upkeep-plugin';
import { isPersonsEdit } from '../../document/edit-origin';

const KEY = new PluginKey('qv-hardbreak-clear-marks');

export const hardbreakClearMarksPlugin = $prose(() =>
  upkeepPlugin(KEY, ({ ranges: changed, transactions, state: { doc, tr } }) => {
    if (!transactions.every(isPersonsEdit)) return null;
    const ranges = mergeRanges(markedRanges(transactions).map(({ from, to }) => clampRange(doc, from, to)));
    // One walk for all: a format over a long note has thousands of ranges.
    doc.nodesBetween(ranges[0]?.from ?? 0, ranges.at(-1)?.to ?? 0, (node, position) => {
      const isHard = isNode(node, 'hardbreak') && node.attrs.isInline !== true;
      if (!isHard || node.marks.length === 0) return;
      const end = position + node.nodeSize;
      if (ranges.some(({ from, to }) => from < end && to > position)) tr.removeMark(position, end);
    });
    if (!transactions.every((edit) => stepsStayInTextblocks(edit))) breakLines(tr, changed);
    return tr;
  }),
);

function breakLines(tr: Transaction, changed: readonly TextRange[]): void {
  const { doc } = tr;
  const { hardbreak } = noteTypes(doc.type);
  for (const { from, to } of widenToTextblocks(doc, changed)) {
    doc.nodesBetween(from, to, ({ text = '' }, position, parent) => {
      if (parent?.type.spec.code) return;
      for (const { index } of text.matchAll(/\n/g))
        tr.replaceWith(position + index, position + index + 1, hardbreak.create());
    });
  }
}

/** Where formats were added or a line break came in, in the document after the last transaction. */
function markedRanges(transactions: readonly Transaction[]): TextRange[] {
  let ranges: TextRange[] = [];
  for (const transaction of transactions) {
    for (const [index, step] of transaction.steps.entries()) {
      // A format over a long note is thousands of steps, which move nothing.
      if (step.getMap() !== StepMap.empty) ranges = movedBy(step, ranges);
      const isBreak = index === 0 && step instanceof ReplaceStep && transaction.getMeta('hardbreak') !== undefined;
      if (isBreak) ranges.push({ from: step.from, to: step.from + step.slice.size });
      else if (step instanceof AddMarkStep) ranges.push({ from: step.from, to: step.to });
    }
  }
  return ranges;
}

function movedBy(step: Step, ranges: readonly TextRange[]): TextRange[] {
  const map = step.getMap();
  return ranges.map(({ from, to }) => ({ from: map.map(from, -1), to: map.map(to, 1) }));
}
