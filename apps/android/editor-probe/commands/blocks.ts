/** What the app does with the block at the selection, beside its menu. */
import { NodeSelection } from '@milkdown/kit/prose/state';
import { topLevelBlockAtSelection } from '../blocks/at-selection';
import type { CommandTable } from './command-table';

export const blockCommands: CommandTable = {
  selectBlock: (_command, { view }) => {
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(NodeSelection.create(doc, topLevelBlockAtSelection(view.state).start)));
  },
};
