/**
 * What keys do: the bindings of a command, as a key event meets them, as a person reads them, and as the editor's
 * keymaps write them. The person's own bindings are handed in as `hotkeys`, by preference key; there an empty text means
 * that the person took the binding away.
 */
import {
  DEFAULT_HOTKEYS,
  GLOBAL_CONFIGURABLE_SHORTCUTS,
  SHORTCUT_COMMANDS,
  type ShortcutCommand,
  type ShortcutId,
} from '@host-shared/shortcut-contract';
import { type ShortcutPlatform, shortcutPlatform } from './platform';

export type Hotkeys = Readonly<Record<string, string>>;
export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>;

const COMMANDS = new Map<string, ShortcutCommand>(SHORTCUT_COMMANDS.map((command) => [command.id, command]));

export function shortcutCommand(id: ShortcutId): ShortcutCommand {
  const command = COMMANDS.get(id);
  if (!command) throw new Error(`Unknown shortcut command: ${id}`);
  return command;
}

// The bindings of a command

/** The bindings that trigger the command now. */
export function effectiveBindings(
  id: ShortcutId,
  platform: ShortcutPlatform = shortcutPlatform(),
  hotkeys: Hotkeys = {},
  settings: { readonly assistantAcceptKey?: string } = {},
): string[] {
  if (id === 'autocomplete.accept') return [settings.assistantAcceptKey ?? defaultBindingOf(id)];
  const own = ownBinding(shortcutCommand(id), hotkeys);
  const bindings = own === undefined ? defaultBindingsOf(id, platform) : [own];
  return bindings.filter((binding) => binding !== '');
}

export function defaultBindingsOf(id: ShortcutId, platform: ShortcutPlatform = shortcutPlatform()): string[] {
  if (id === 'autocomplete.invoke') return autocompleteInvokeBindings(platform);
  const { defaultBinding, alternateBindings = [] } = shortcutCommand(id);
  return [defaultBinding, ...alternateBindings];
}

function defaultBindingOf(id: ShortcutId): string {
  return shortcutCommand(id).defaultBinding;
}

/** The keys that ask for a suggestion. On a Mac Ctrl+Space often switches the keyboard's language. */
function autocompleteInvokeBindings(platform: ShortcutPlatform = shortcutPlatform()): string[] {
  return platform === 'mac' ? ['Alt+Space', 'Ctrl+Space'] : ['Ctrl+Space'];
}

export function isShortcutCustomized(id: ShortcutId, hotkeys: Hotkeys): boolean {
  const command = shortcutCommand(id);
  return (ownBinding(command, hotkeys) ?? command.defaultBinding) !== command.defaultBinding;
}

/** The person's own binding, if there is one. Stored hotkeys come from outside, so one may be no text at all. */
export function ownBinding(command: ShortcutCommand, hotkeys: Hotkeys): string | undefined {
  const stored: unknown = command.kind === 'configurable' ? hotkeys[command.preferenceKey] : undefined;
  return typeof stored === 'string' ? stored : undefined;
}

/** The keys that the host registers with the operating system, by preference key. */
export function effectiveGlobalHotkeys(hotkeys: Hotkeys): Record<string, string> {
  return Object.fromEntries(
    GLOBAL_CONFIGURABLE_SHORTCUTS.map((command) => [
      command.preferenceKey,
      ownBinding(command, hotkeys) ?? command.defaultBinding,
    ]),
  );
}

export function defaultGlobalHotkey(preferenceKey: string): string | undefined {
  return Object.hasOwn(DEFAULT_HOTKEYS, preferenceKey) ? DEFAULT_HOTKEYS[preferenceKey] : undefined;
}

// Matching a key event

/** Whether Ctrl, Alt, Shift or the like is held with a key or a press. */
export function hasModifier({ altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent | MouseEvent): boolean {
  return altKey || ctrlKey || metaKey || shiftKey;
}

/** Ctrl or Cmd: the one that the person's system uses for commands, and the other one, too. */
export function hasCommandModifier({ ctrlKey, metaKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>): boolean {
  return ctrlKey || metaKey;
}

/** A letter, a sign or a blank that somebody writes. In a text it belongs to no command. */
export function isWritingKey({ key, altKey, ctrlKey, metaKey }: KeyPress): boolean {
  return key.length === 1 && !altKey && !ctrlKey && !metaKey;
}

export function matchesAnyShortcut(
  event: KeyPress,
  bindings: readonly string[],
  platform: ShortcutPlatform = shortcutPlatform(),
): boolean {
  return bindings.some((binding) => matchesShortcut(event, binding, platform));
}

/** The modifiers must be exactly those of the binding: one more or one less is another shortcut. */
export function matchesShortcut(
  event: KeyPress,
  binding: string,
  platform: ShortcutPlatform = shortcutPlatform(),
): boolean {
  const { key, ctrlKey, altKey, shiftKey, metaKey } = readBinding(binding, platform);
  return (
    key !== undefined &&
    event.ctrlKey === ctrlKey &&
    event.altKey === altKey &&
    event.shiftKey === shiftKey &&
    event.metaKey === metaKey &&
    matchesKey(event, key, platform)
  );
}

type ReadBinding = Omit<KeyPress, 'key' | 'code'> & { readonly key: string | undefined };

/** Each letter that somebody types is compared with them all. */
const readBindings = new Map<string, ReadBinding>();

function readBinding(binding: string, platform: ShortcutPlatform): ReadBinding {
  const id = `${platform} ${binding}`;
  const known = readBindings.get(id);
  if (known) return known;
  const modifiers = partsOf(resolveModKey(binding, platform));
  const key = modifiers.pop();
  const holds = (...names: string[]): boolean => names.some((name) => modifiers.includes(name));
  const read = {
    key,
    ctrlKey: holds('Ctrl', 'Control'),
    altKey: holds('Alt', 'Option'),
    shiftKey: holds('Shift'),
    metaKey: holds('Meta', 'Command', 'Cmd', 'Super'),
  };
  readBindings.set(id, read);
  return read;
}

function matchesKey({ key: typed, code, altKey }: KeyPress, key: string, platform: ShortcutPlatform): boolean {
  if (key === 'Space') return code === 'Space' || typed === ' ' || typed === '\u00a0';
  const wanted = key.toLowerCase();
  if (typed.toLowerCase() === wanted) return true;

  // Where another character comes out, the physical key decides.
  const [, letter, digit] = /^(?:Key([A-Z])|Digit(\d))$/.exec(code) ?? [];
  const isLetter = letter?.toLowerCase() === wanted;
  // Option does that on a Mac ("∆" for J). Elsewhere it may be AltGr, and the character is what the person wants.
  if (altKey) return platform === 'mac' && (isLetter || digit === wanted);
  // Shift makes "!" of 1, and a Cyrillic or Greek keyboard has no Latin letters.
  return digit === wanted || (isLetter && typed > '\u007f');
}

export function resolveModKey(binding: string, platform: ShortcutPlatform = shortcutPlatform()): string {
  const mod = platform === 'mac' ? 'Meta' : 'Ctrl';
  return partsOf(binding)
    .map((part) => (part === 'Mod' ? mod : part))
    .join('+');
}

function partsOf(binding: string): string[] {
  return binding
    .split('+')
    .map((part) => part.trim())
    .filter((part) => part !== '');
}

// Showing a binding

const KEY_NAMES = [
  ['ArrowLeft', '←'],
  ['ArrowRight', '→'],
  ['ArrowUp', '↑'],
  ['ArrowDown', '↓'],
  ['Escape', 'Esc'],
] as const;

const SHOWN_PARTS: Readonly<Record<ShortcutPlatform, ReadonlyMap<string, string>>> = {
  mac: new Map([
    ...KEY_NAMES,
    ...['Meta', 'Command', 'Cmd'].map((name) => [name, '⌘'] as const),
    ...['Ctrl', 'Control'].map((name) => [name, '⌃'] as const),
    ...['Alt', 'Option'].map((name) => [name, '⌥'] as const),
    ['Shift', '⇧'],
  ]),
  windows: new Map([...KEY_NAMES, ['Meta', 'Win'], ['Super', 'Win']]),
  linux: new Map([...KEY_NAMES, ['Meta', 'Super']]),
};

const META_KEY = { mac: 'Command', windows: 'Win', linux: 'Super' } as const;

export function formatShortcut(binding: string, platform: ShortcutPlatform = shortcutPlatform()): string {
  const parts = partsOf(resolveModKey(binding, platform));
  if (parts.length === 0) return '—';
  return (
    formatSidedModifier(binding, platform) ??
    parts.map((part) => SHOWN_PARTS[platform].get(part) ?? part).join(platform === 'mac' ? '' : '+')
  );
}

/** A modifier by itself can be a binding too, and is then told apart by its side: "ControlLeft". */
function formatSidedModifier(binding: string, platform: ShortcutPlatform): string | undefined {
  const [, modifier, side] = /^(Control|Alt|Shift|Meta)(Left|Right)$/.exec(binding) ?? [];
  if (!modifier) return undefined;
  if (modifier === 'Meta') return `${side} ${META_KEY[platform]}`;
  return `${side} ${modifier === 'Alt' && platform === 'mac' ? 'Option' : modifier}`;
}

// The editor's keymaps

/** The default binding as the editor's keymaps write it: "Mod-Shift-b". */
export function editorKeymapKey(id: ShortcutId): string {
  return keymapKey(defaultBindingOf(id));
}

export function editorKeymapKeys(id: ShortcutId): string[] {
  return defaultBindingsOf(id, 'linux').map(keymapKey);
}

function keymapKey(binding: string): string {
  return partsOf(binding)
    .map((part, index, parts) => (index === parts.length - 1 && /^[A-Z]$/.test(part) ? part.toLowerCase() : part))
    .join('-');
}
