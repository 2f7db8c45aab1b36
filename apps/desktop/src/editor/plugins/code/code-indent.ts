/** Tab and Shift-Tab in code move the selected lines in and out, by what the code is indented with already. */
import type { Command } from '@milkdown/kit/prose/state';
import { isInCode } from '../../document/selected-blocks';

export function indentCode(direction: 'in' | 'out'): Command {
  return ({ selection, tr }, dispatch) => {
    const { $from, $to, empty } = selection;
    if (!isInCode(selection) || !$from.sameParent($to)) return false;
    const code = $from.parent.textContent;
    const indent = /^(?:\t| {2,4}(?=\S))/m.exec(code)?.[0] ?? '  ';
    if (direction === 'in' && empty) {
      tr.insertText(indent);
    } else {
      const first = code.lastIndexOf('\n', $from.parentOffset - 1) + 1;
      const lines = [...code.slice(0, $to.parentOffset).matchAll(/^/gm)].map(({ index }) => index);
      for (const line of lines.filter((at) => at >= first).toReversed()) {
        const position = $from.start() + line;
        const old = /^(?:\t| *)/.exec(code.slice(line, line + indent.length))?.[0] ?? '';
        if (direction === 'in') tr.insertText(indent, position);
        else if (old) tr.delete(position, position + old.length);
      }
    }
    dispatch?.(tr.scrollIntoView());
    return true;
  };
}
