/**
 * What a key deletes in a text that is drawn in runs. Chromium takes a run for a block: where two of them meet it would delete
 * nothing, or a whole run with thousands of letters.
 */
import type { Selection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';
import type { TextRange } from '@/domain/text-ranges';

/** Whether the selection lies in one text that is drawn so. */
export function isInRuns(view: EditorView, { $from, $to }: Selection): boolean {
  if (!$from.parent.isTextblock || !$from.sameParent($to)) return false;
  let place: Node | null = view.domAtPos($from.pos).node;
  while (place && place !== view.dom) {
    if (place instanceof Element && place.shadowRoot) return view.posAtDOM(place, 0) === $from.start();
    place = place.parentNode;
  }
  return false;
}

const UNITS = new Map([
  ['Content', 'character'],
  ['Word', 'word'],
  ['SoftLine', 'lineboundary'],
  ['HardLine', 'paragraphboundary'],
]);

/** Null where the browser asks for something else, and at the ends of the text. */
export function rangeToDelete(view: EditorView, inputType: string): TextRange | null {
  const { $head, from, to, empty } = view.state.selection;
  if (!inputType.startsWith('delete')) return null;
  if (!empty) return { from, to };
  const [, name = '', direction = ''] = /^delete(\w+)(Backward|Forward)$/.exec(inputType) ?? [];
  const unit = UNITS.get(name);
  const selection = getSelection();
  if (!unit || !selection) return null;

  let end = $head.pos;
  // Where two runs meet, the first step leads from the end of one line to the beginning of the next.
  for (let step = 0; step < 2 && end === $head.pos; step += 1) {
    selection.modify('extend', direction.toLowerCase(), unit);
    if (!selection.focusNode) return null;
    end = clamp(view.posAtDOM(selection.focusNode, selection.focusOffset), $head.start(), $head.end());
  }
  if (end === $head.pos) return null;
  if (direction === 'Forward') return { from: $head.pos, to: end };
  const letter = $head.parent.textBetween(end - $head.start(), $head.parentOffset);
  return {
    from: unit === 'character' && !IS_DRAWN_AS_ONE.test(letter) ? $head.pos - lastLength(letter) : end,
    to: $head.pos,
  };
}

/** Of a letter with accents that were typed one by one, only the last goes. */
const IS_DRAWN_AS_ONE = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\p{Emoji_Modifier}|\u20E3/u;

function lastLength(letter: string): number {
  return Array.from(letter).at(-1)?.length ?? 1;
}
