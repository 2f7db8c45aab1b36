/**
 * Formats over many blocks, in one step. The framework makes one for each paragraph, and every step costs more in a longer
 * note.
 */
import { toggleMark } from '@milkdown/kit/prose/commands';
import type { Mark, MarkType } from '@milkdown/kit/prose/model';
import type { Command } from '@milkdown/kit/prose/state';
import { AddMarkStep, type Transform } from '@milkdown/kit/prose/transform';

export function addFormat<Change extends Transform>(change: Change, from: number, to: number, mark: Mark): Change {
  let isNew = false;
  change.doc.nodesBetween(from, to, (node, _position, parent) => {
    isNew ||= node.isInline && parent?.type.allowsMarkType(mark.type) === true && !mark.isInSet(node.marks);
    return !isNew;
  });
  return isNew ? change.step(new AddMarkStep(from, to, mark)) : change;
}

/** The framework's command, with one step for each selected range. */
export function toggleFormat(type: MarkType): Command {
  const toggle = toggleMark(type);
  return (state, dispatch, view) => {
    const { doc, selection, tr } = state;
    const ranges = selection.ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos }));
    const isOn = ranges.some(({ from, to }) => doc.rangeHasMark(from, to, type));
    if (!dispatch || selection.empty || isOn || !toggle(state)) return toggle(state, dispatch, view);
    for (const { from, to } of ranges) {
      const [before, after] = [doc.resolve(from).nodeAfter?.text ?? '', doc.resolve(to).nodeBefore?.text ?? ''];
      const words = {
        from: from + before.length - before.trimStart().length,
        to: to - after.length + after.trimEnd().length,
      };
      const { from: start, to: end } = words.from < words.to ? words : { from, to };
      addFormat(tr, start, end, type.create());
    }
    dispatch(tr.scrollIntoView());
    return true;
  };
}
