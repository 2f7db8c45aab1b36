/**
 * Makes a task of a line that begins with a box, "[ ] " or "[x] ", as soon as the blank behind it is typed. What is a task already
 * takes its tick from there.
 */
import { InputRule } from '@milkdown/kit/prose/inputrules';
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { canJoin, findWrapping } from '@milkdown/kit/prose/transform';
import { $inputRule } from '@milkdown/kit/utils';
import { isNode, type KnownNodeName, noteTypes, setAttributes } from '@/text/note-schema/note-types';
import { depthAround } from '../../document/depth-around';
import { isListItem } from '../../schema/lists';

/** What was said keeps its words. */
const TRANSCRIPT_TYPES: ReadonlySet<string> = new Set<KnownNodeName>([
  'transcription_block',
  'transcription_body',
  'transcript_turn',
]);

export const taskInputRule = $inputRule(
  () =>
    new InputRule(/^\[([ xX]?)\]\s$/, ({ doc, tr }, [, mark = ''], start, end) => {
      const place = doc.resolve(start);
      if (place.parentOffset > 0 || !isNode(place.parent, 'paragraph') || isInTranscript(place)) return null;
      const isDone = mark.trim() !== '';
      tr.delete(start, end);
      if (tr.doc.resolve(start).nodeAfter?.text?.startsWith(' ')) tr.delete(start, start + 1);

      const item = place.node(-1);
      if (!isListItem(item)) return wrapInTask(tr, start, isDone);
      if (place.index(-1) > 0) return null;
      return setAttributes(tr, place.before(-1), 'list_item', { checked: isDone });
    }),
);

function isInTranscript(place: ResolvedPos): boolean {
  return depthAround(place, ({ type }) => TRANSCRIPT_TYPES.has(type.name)) > 0;
}

/** The new task joins a list right before it, as a new bullet does. */
function wrapInTask(tr: Transaction, position: number, isDone: boolean): Transaction | null {
  const { bullet_list: list } = noteTypes(tr.doc.type);
  const range = tr.doc.resolve(position).blockRange();
  const wrapping = range && findWrapping(range, list);
  if (!wrapping) return null;
  const { start } = range;
  setAttributes(tr.wrap(range, wrapping), start + 1, 'list_item', { checked: isDone });
  const before = tr.doc.resolve(start).nodeBefore;
  return before?.type === list && canJoin(tr.doc, start) ? tr.join(start) : tr;
}
