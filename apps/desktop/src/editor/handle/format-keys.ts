/**
 * The keys of formats and blocks. Each does what its button in the bar does. Those of a format that the note's file can't
 * hold do nothing, and neither do the keys that a command had before the person gave it others.
 */
import type { EditorCapability } from '@host-shared/document-editor-capabilities';
import { EDITOR_CONFIGURABLE_SHORTCUTS } from '@host-shared/shortcut-contract';
import { editorViewCtx } from '@milkdown/kit/core';
import { type Command, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  defaultBindingsOf,
  isShortcutCustomized,
  isWritingKey,
  matchesAnyShortcut,
} from '@/foundation/shortcuts/bindings';
import { noteFormatOf } from '../document/note-format';
import { askForLinkEditor } from '../plugins/formats/link-keymap';
import { type HostInsert, requestHostInsert } from '../plugins/host-inserts';
import { shortcutHandler } from '../plugins/shortcut-handler';
import { blocks } from './blocks';
import { formats } from './formats';

/** Stands behind everybody else who answers keys, and before the framework, whose own keys for formats are fixed. */
export const formatKeysPlugin = $prose((ctx) => {
  const ports = { ctx, view: () => ctx.get(editorViewCtx) };
  const { toggle } = formats(ports);
  const { toggleBlock } = blocks(ports);
  const heading = (level: number) => inFormat('heading', () => toggleBlock('heading', { level }));
  const handleShortcuts = shortcutHandler({
    'editor.bold': inFormat('bold', () => toggle('bold')),
    'editor.italic': inFormat('italic', () => toggle('italic')),
    'editor.strike': inFormat('strike', () => toggle('strike')),
    'editor.underline': inFormat('underline', () => toggle('underline')),
    'editor.inlineCode': inFormat('inline-code', () => toggle('code')),
    'editor.heading1': heading(1),
    'editor.heading2': heading(2),
    'editor.heading3': heading(3),
    'editor.bulletList': inFormat('bullet-list', () => toggleBlock('bulletList')),
    'editor.orderedList': inFormat('ordered-list', () => toggleBlock('orderedList')),
    'editor.quote': inFormat('blockquote', () => toggleBlock('blockquote')),
    'editor.codeBlock': inFormat('inline-code', () => toggleBlock('codeBlock')),
    'editor.link': inFormat('link', askForLinkEditor),
    'editor.drawing': inFormat('insert-image', hostInsert('drawing')),
    'editor.askAi': hostInsert('askAi'),
  });
  return new Plugin({
    key: new PluginKey('qv-format-keys'),
    props: { handleKeyDown: (view, event) => handleShortcuts(view, event) || isGivenUp(event) },
  });
});

/** A command that answers nothing has done its work. */
function inFormat(capability: EditorCapability, run: Command | (() => void)): Command {
  return (state, dispatch, view) => {
    const isHeld = view !== undefined && noteFormatOf(view).supports(capability);
    return !isHeld || run(state, dispatch, view) !== false;
  };
}

function hostInsert(kind: HostInsert): Command {
  return (_state, _dispatch, view) => view !== undefined && requestHostInsert(kind, view);
}

/** Keys that belonged to a command until the person changed them. The browser has formats of its own for some. */
function isGivenUp(event: KeyboardEvent): boolean {
  if (isWritingKey(event)) return false;
  const { hotkeys } = useSettingsStore.getState();
  return EDITOR_CONFIGURABLE_SHORTCUTS.some(
    ({ id }) => isShortcutCustomized(id, hotkeys) && matchesAnyShortcut(event, defaultBindingsOf(id)),
  );
}
