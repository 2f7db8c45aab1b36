/**
 * ArrowLeft before the first letter of a heading or a task. Chromium takes the button or the box there, which holds no
 * text, for a place of the caret, and by itself the key would never get past it.
 */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import { type Command, Plugin, PluginKey, TextSelection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { hasTaskState } from '../tasks/task-states';
import { skipFoldedSelection } from './heading-fold-keymap';

export const lineStartKeysPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-line-start-keys'),
      props: { handleKeyDown: keydownHandler({ ArrowLeft: moveBefore, 'Shift-ArrowLeft': selectBefore }) },
    }),
);

const moveBefore: Command = ({ doc, selection, tr }, dispatch, view) => {
  const { $head, empty } = selection;
  if (!empty || !isBehindControl($head) || !view?.endOfTextblock('left')) return false;
  const place = skipFoldedSelection(doc, $head.before(), -1);
  if (place) dispatch?.(tr.setSelection(place).scrollIntoView());
  return true;
};

const selectBefore: Command = ({ doc, selection, tr }, dispatch, view) => {
  const { $anchor, $head } = selection;
  if (!(selection instanceof TextSelection) || !isBehindControl($head) || !view?.endOfTextblock('left')) return false;
  const place = skipFoldedSelection(doc, $head.before(), -1);
  if (place) dispatch?.(tr.setSelection(TextSelection.between($anchor, place.$head, -1)).scrollIntoView());
  return true;
};

function isBehindControl($place: ResolvedPos): boolean {
  const { parent, parentOffset, depth } = $place;
  if (depth === 0 || parentOffset > 0) return false;
  const isTask = hasTaskState($place.node(-1)) && $place.index(-1) === 0;
  return isNode(parent, 'heading') || isTask;
}
