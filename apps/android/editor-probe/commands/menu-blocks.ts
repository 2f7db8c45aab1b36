/** The app's menu for the block at the selection. A block that has nowhere to go stays, which is no failure. */
import { moveBlockGroup } from '../blocks/move-group';
import type { CommandTable } from './command-table';

export const menuBlockCommands: CommandTable = {
  'AND-098': (_command, { view }) => void moveBlockGroup(view, 'up'),
  'AND-099': (_command, { view }) => void moveBlockGroup(view, 'down'),
  'AND-100': (_command, { view }) => void moveBlockGroup(view, 'duplicate'),
  'AND-101': (_command, { view }) => void moveBlockGroup(view, 'delete'),
};
