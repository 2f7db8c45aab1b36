/** The key that deletes a line. It has none until the person chooses one. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { deleteCurrentLine } from '../../blocks/delete-line';
import { shortcutHandler } from '../shortcut-handler';

export const deleteLineKeyPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-delete-line'),
      props: {
        handleKeyDown: shortcutHandler({
          'editor.deleteLine': (_state, _dispatch, view) => view?.editable === true && deleteCurrentLine(view),
        }),
      },
    }),
);
