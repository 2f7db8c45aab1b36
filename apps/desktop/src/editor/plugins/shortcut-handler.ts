/** Answers shortcuts with the keys that the person has chosen by then. Plugins take it in place of a keymap with fixed keys. */
import type { ShortcutId } from '@host-shared/shortcut-contract';
import type { Command } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { effectiveBindings, isWritingKey, matchesAnyShortcut } from '@/foundation/shortcuts/bindings';
import { shortcutPlatform } from '@/foundation/shortcuts/platform';

export function shortcutHandler(commands: Partial<Record<ShortcutId, Command>>) {
  const entries = Object.entries(commands) as [ShortcutId, Command][];
  return (view: EditorView, event: KeyboardEvent): boolean => {
    if (isWritingKey(event)) return false;
    const platform = shortcutPlatform();
    const { hotkeys } = useSettingsStore.getState();
    return entries.some(
      ([id, command]) =>
        matchesAnyShortcut(event, effectiveBindings(id, platform, hotkeys), platform) &&
        command(view.state, view.dispatch, view),
    );
  };
}
