/** The key that deletes a line. It has none until the person chooses one. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { effectiveBindings, matchesAnyShortcut } from '@/foundation/shortcuts/bindings';
import { deleteCurrentLine } from '../../blocks/delete-line';

export const deleteLineKeyPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-delete-line'),
      props: {
        handleKeyDown: (view, event) => {
          // Read at every key press, so a shortcut changed in the settings works at once in an
          // open note.
          const bindings = effectiveBindings('editor.deleteLine', undefined, useSettingsStore.getState().hotkeys);
          // The checks run in this order, so a read-only note or another key never reaches the
          // deletion, and false leaves the key to other handlers.
          return view.editable && matchesAnyShortcut(event, bindings) && deleteCurrentLine(view);
        },
      },
    }),
);
