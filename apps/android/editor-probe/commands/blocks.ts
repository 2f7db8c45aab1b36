/** Selecting a whole block, ringing it, and dragging it where the app sees the finger. */
import { NodeSelection } from '@milkdown/kit/prose/state';
import { numberFrom } from '@/domain/unknown-value';
import { topLevelBlockAtSelection } from '../blocks/at-selection';
import { cancelBlockDrag, dragBlockTo, dropBlockAt } from '../blocks/block-drag';
import { setFindAndRing } from '../marks/find-ring';
import type { CommandTable } from './command-table';

export const blockCommands: CommandTable = {
  selectBlock: (_command, { view }) => {
    const { doc, tr } = view.state;
    // The position and the transaction come from the same `view.state`, so the start that was
    // found still fits the document.
    view.dispatch(tr.setSelection(NodeSelection.create(doc, topLevelBlockAtSelection(view.state).start)));
  },
  ring: ({ value, bar }, { view }) => {
    // Only a literal true rings. Any other value, also the empty text of a command without one,
    // takes the ring away.
    if (value === true) setFindAndRing(view, { ring: topLevelBlockAtSelection(view.state).start, bar: bar === true });
    else setFindAndRing(view, { ring: null });
  },
  previewBlockAt: ({ x, y }, { view }) => dragBlockTo(view, numberFrom(x) ?? 0, numberFrom(y) ?? 0),
  // Gets only the point, so the view and the block that are meant have to be known from the drag
  // before.
  moveBlockAt: ({ x, y }) => dropBlockAt(numberFrom(x) ?? 0, numberFrom(y) ?? 0),
  clearBlockDrop: cancelBlockDrag,
};
