/**
 * Every keyboard command of the product with its default binding. One binding may belong to commands of different
 * scopes: Mod+B is bold inside a note and the sidebar elsewhere. A binding is zero or more modifiers and one key joined
 * by "+"; "Mod" is Command on a Mac and Ctrl elsewhere, and an empty text is no binding.
 */

type ShortcutScope = 'global' | 'app' | 'editor' | 'autocomplete';

interface Shortcut<Id extends string> {
  readonly id: Id;
  readonly scope: ShortcutScope;
  readonly defaultBinding: string;
  readonly alternateBindings?: readonly string[];
  /** Text key of the command's name. */
  readonly labelKey?: string;
  readonly icon?: string;
  /** What the host sends back to the app when the person presses a global shortcut. */
  readonly dispatchAction?: string;
  /** English name of a global shortcut, for the system's own list of shortcuts. */
  readonly portalDescription?: string;
}

interface FixedShortcut<Id extends string = string> extends Shortcut<Id> {
  readonly kind: 'fixed';
}

export interface ConfigurableShortcut<Id extends string = string> extends Shortcut<Id> {
  readonly kind: 'configurable';
  /** Under this key the settings hold the person's own binding. */
  readonly preferenceKey: string;
}

export type ShortcutCommand = FixedShortcut<ShortcutId> | ConfigurableShortcut<ShortcutId>;
export type ShortcutId = (typeof SHORTCUT_COMMANDS)[number]['id'];

export const SHORTCUT_COMMANDS = [
  {
    ...configurable('global', 'global.dictate', 'Alt+X', 'dictate'),
    labelKey: 'hotkey.dictate',
    icon: 'mic',
    dispatchAction: 'dictate-toggle',
    portalDescription: 'Toggle dictation',
  },
  {
    ...configurable('global', 'global.readClipboard', 'Ctrl+Shift+R', 'read_clipboard'),
    labelKey: 'hotkey.readClipboard',
    icon: 'volume_up',
    dispatchAction: 'read-clipboard',
    portalDescription: 'Read clipboard aloud',
  },
  {
    ...configurable('global', 'global.sttPaste', 'Alt+Shift+S', 'stt_paste'),
    labelKey: 'hotkey.sttPaste',
    icon: 'content_paste',
    dispatchAction: 'stt-paste',
    portalDescription: 'Paste last dictation',
  },
  {
    ...configurable('global', 'global.translate', 'Alt+T', 'translate'),
    labelKey: 'hotkey.translate',
    icon: 'translate',
    dispatchAction: 'translate',
    portalDescription: 'Translate',
  },
  {
    ...configurable('global', 'global.overlayToggle', 'Alt+W', 'overlay_toggle'),
    labelKey: 'hotkey.overlayToggle',
    icon: 'widgets',
    dispatchAction: 'overlay-toggle',
    portalDescription: 'Toggle the voice widget',
  },
  fixed('global', 'global.screenTranslator', 'Ctrl+Alt+T', 'Alt+Shift+T'),
  fixed('global', 'global.cancelDictation', 'Escape'),

  fixed('app', 'app.shortcutsLibrary', 'Mod+/'),
  fixed('app', 'app.search', 'Mod+K'),
  fixed('app', 'app.navBack', 'Alt+ArrowLeft'),
  fixed('app', 'app.navForward', 'Alt+ArrowRight'),
  fixed('app', 'app.toggleSidebar', 'Mod+B'),
  fixed('app', 'app.toggleAssistant', 'Mod+Shift+B'),
  fixed('app', 'app.exitFocus', 'Escape'),
  fixed('app', 'app.listUndo', 'Mod+Z'),
  fixed('app', 'app.listRedo', 'Mod+Shift+Z', 'Mod+Y'),
  fixed('app', 'app.copySelection', 'Mod+C'),
  fixed('app', 'app.cutSelection', 'Mod+X'),
  fixed('app', 'app.pasteSelection', 'Mod+V'),
  fixed('app', 'app.clearSelection', 'Escape'),

  configurable('editor', 'editor.find', 'Mod+F'),
  configurable('editor', 'editor.bold', 'Mod+B'),
  configurable('editor', 'editor.italic', 'Mod+I'),
  configurable('editor', 'editor.strike', 'Mod+Alt+X'),
  configurable('editor', 'editor.underline', 'Mod+U'),
  configurable('editor', 'editor.heading1', 'Mod+Alt+1'),
  configurable('editor', 'editor.heading2', 'Mod+Alt+2'),
  configurable('editor', 'editor.heading3', 'Mod+Alt+3'),
  configurable('editor', 'editor.bulletList', 'Mod+Alt+8'),
  configurable('editor', 'editor.orderedList', 'Mod+Alt+7'),
  fixed('editor', 'editor.toggleTask', 'Mod+Enter'),
  configurable('editor', 'editor.quote', 'Mod+Shift+B'),
  configurable('editor', 'editor.link', 'Mod+K'),
  configurable('editor', 'editor.inlineCode', 'Mod+E'),
  configurable('editor', 'editor.codeBlock', 'Mod+Alt+C'),
  fixed('editor', 'editor.codeBlockExit', 'Mod+Enter', 'Shift+Enter', 'Escape'),
  fixed('editor', 'editor.tableExit', 'Mod+Enter'),
  configurable('editor', 'editor.undo', 'Mod+Z'),
  { ...configurable('editor', 'editor.redo', 'Mod+Y'), alternateBindings: ['Mod+Shift+Z'] },
  configurable('editor', 'editor.deleteLine', ''),
  fixed('editor', 'editor.selectAll', 'Mod+A'),
  fixed('editor', 'editor.improveSelection', 'Tab'),
  { ...configurable('editor', 'editor.drawing', ''), labelKey: 'editor.slash.drawing' },
  configurable('editor', 'editor.blockControls', 'Alt+Enter'),
  configurable('editor', 'editor.askAi', 'Mod+Alt+J'),

  fixed('app', 'assistant.send', 'Enter', 'Mod+Enter'),
  fixed('app', 'assistant.togglePanel', 'Mod+J'),
  fixed('app', 'assistant.toggleAgent', 'Mod+Shift+J'),

  fixed('autocomplete', 'autocomplete.invoke', 'Ctrl+Space'),
  configurable('autocomplete', 'autocomplete.accept', 'Tab', 'assistantAcceptKey'),
];

export const GLOBAL_CONFIGURABLE_SHORTCUTS = configurableOf('global');
export const EDITOR_CONFIGURABLE_SHORTCUTS = configurableOf('editor');

export const GLOBAL_HOTKEY_PREFERENCE_KEYS = GLOBAL_CONFIGURABLE_SHORTCUTS.map(({ preferenceKey }) => preferenceKey);

/** What the settings hold before the person chose anything: the global shortcuts alone. */
export const DEFAULT_HOTKEYS: Readonly<Record<string, string>> = Object.fromEntries(
  GLOBAL_CONFIGURABLE_SHORTCUTS.map(({ preferenceKey, defaultBinding }) => [preferenceKey, defaultBinding]),
);

function fixed<const Id extends string>(
  scope: ShortcutScope,
  id: Id,
  defaultBinding: string,
  ...alternateBindings: string[]
): FixedShortcut<Id> {
  return { id, scope, kind: 'fixed', defaultBinding, ...(alternateBindings.length > 0 && { alternateBindings }) };
}

function configurable<const Id extends string>(
  scope: ShortcutScope,
  id: Id,
  defaultBinding: string,
  preferenceKey: string = id,
): ConfigurableShortcut<Id> {
  return { id, scope, kind: 'configurable', preferenceKey, defaultBinding };
}

function configurableOf(scope: ShortcutScope): ConfigurableShortcut<ShortcutId>[] {
  return SHORTCUT_COMMANDS.filter((command) => command.kind === 'configurable').filter(
    (command) => command.scope === scope,
  );
}
