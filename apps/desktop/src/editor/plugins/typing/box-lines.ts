/**
 * Enter in an empty line of a callout, a toggle or a speaker's turn. At its end it leads out, as in a quote; further up the
 * framework would make two boxes of the one, and a title of what stands below.
 */
import { splitBlock } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../markdown/empty-lines';
import { isCallout } from '../../schema/callout-block';
import { isToggle } from '../../schema/toggle-block';

export const boxLinesPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-box-lines'),
      props: { handleKeyDown: keydownHandler({ Enter: addLine }) },
    }),
);

const addLine: Command = (state, dispatch) => {
  const { $from } = state.selection;
  if (!isTypingArea($from.parent) || $from.depth < 2) return false;
  const box = $from.node(-1);
  const isLast = $from.index(-1) === box.childCount - 1;
  const isBox = isCallout(box) || isToggle(box) || isNode(box, 'transcript_turn');
  return !isLast && isBox && splitBlock(state, dispatch);
};
