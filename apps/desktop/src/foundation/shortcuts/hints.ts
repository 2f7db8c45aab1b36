/** The keys named inside texts: "Bold ({shortcut})". A text takes part only when its key stands in this table. */
import type { ShortcutId } from '@host-shared/shortcut-contract';
import { type Hotkeys, defaultBindingsOf, formatShortcut, ownBinding, shortcutCommand } from './bindings';
import { type ShortcutPlatform, shortcutPlatform } from './platform';

/** The command behind "{shortcut}" and, in some texts, the one behind "{exitShortcut}". */
const SHORTCUT_HINT_KEYS: ReadonlyMap<string, readonly [ShortcutId, ShortcutId?]> = new Map([
  ['editor.tb.find', ['editor.find']],
  ['editor.tb.bold', ['editor.bold']],
  ['editor.tb.italic', ['editor.italic']],
  ['editor.tb.strike', ['editor.strike']],
  ['editor.tb.underline', ['editor.underline']],
  ['editor.tb.h1', ['editor.heading1']],
  ['editor.tb.h2', ['editor.heading2']],
  ['editor.tb.h3', ['editor.heading3']],
  ['editor.tb.bulletList', ['editor.bulletList']],
  ['editor.tb.orderedList', ['editor.orderedList']],
  ['editor.task.toggleHint', ['editor.toggleTask']],
  ['editor.tb.quote', ['editor.quote']],
  ['editor.tb.link', ['editor.link']],
  ['editor.tb.inlineCode', ['editor.inlineCode']],
  ['editor.tb.codeBlock', ['editor.codeBlock', 'editor.codeBlockExit']],
  ['editor.tb.undo', ['editor.undo']],
  ['editor.tb.redo', ['editor.redo']],
  ['notes.assistantSendHint', ['assistant.send']],
  ['notes.assistantAutocompleteHint', ['autocomplete.invoke']],
  ['moduleAssistant.sendHint', ['assistant.send']],
  ['processes.stageDictationRecording', ['global.dictate']],
]);

/** Without `hotkeys` the default bindings are shown; a binding that the person took away shows as "—". */
export function fillShortcutHint(
  textKey: string,
  text: string,
  platform: ShortcutPlatform = shortcutPlatform(),
  hotkeys: Hotkeys = {},
): string {
  const commands = SHORTCUT_HINT_KEYS.get(textKey);
  if (!commands) return text;
  const [shortcut, exitShortcut] = commands.map((id) => id && shownBinding(id, platform, hotkeys));
  return text.replace('{shortcut}', () => shortcut ?? '—').replace('{exitShortcut}', () => exitShortcut ?? '—');
}

function shownBinding(id: ShortcutId, platform: ShortcutPlatform, hotkeys: Hotkeys): string {
  const binding = ownBinding(shortcutCommand(id), hotkeys) ?? defaultBindingsOf(id, platform)[0] ?? '';
  return formatShortcut(binding, platform);
}
