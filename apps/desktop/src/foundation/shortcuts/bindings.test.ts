/*
 * Checks that key events, stored bindings and shown texts agree on a Mac, on Windows and on Linux.
 * Made-up key events go through editorCommandsFor, which asks the real command table what they
 * trigger; the other tests call the functions for bindings and hints directly. Where the system
 * matters it is handed in, so no result depends on the machine that runs the tests.
 */
import { expect, test, vi } from 'vitest';
import { SHORTCUT_COMMANDS, type ShortcutId } from '@host-shared/shortcut-contract';
import {
  type Hotkeys,
  type KeyPress,
  editorKeymapKey,
  editorKeymapKeys,
  effectiveBindings,
  effectiveGlobalHotkeys,
  formatShortcut,
  isShortcutCustomized,
  matchesAnyShortcut,
  shortcutCommand,
} from './bindings';
import { fillShortcutHint } from './hints';
import type { ShortcutPlatform } from './platform';

/** A key event as browsers report it: modifiers by their initials, the typed key, the physical key. */
function press(modifiers: string, key: string, code = ''): KeyPress {
  // Initials are capitals: "CS" holds Ctrl and Shift, and an empty text holds nothing.
  const holds = (initial: string): boolean => modifiers.includes(initial);
  return { key, code, ctrlKey: holds('C'), altKey: holds('A'), shiftKey: holds('S'), metaKey: holds('M') };
}

function editorCommandsFor(event: KeyPress, platform: ShortcutPlatform, hotkeys: Hotkeys): ShortcutId[] {
  // Gives every match in table order, so two commands that answer to the same keys show up as a
  // second id. Global commands stay out.
  return SHORTCUT_COMMANDS.filter(({ scope }) => scope === 'editor' || scope === 'autocomplete')
    .map(({ id }) => id)
    .filter((id) => matchesAnyShortcut(event, effectiveBindings(id, platform, hotkeys), platform));
}

test('the same keys mean the same commands on every system', () => {
  // The empty text counts as the person's own binding, so italic doesn't fall back to its default
  // and ends up with no keys.
  const rebound = { 'editor.bold': 'Mod+Alt+Q', 'editor.italic': '' };
  // Shift turns the typed key into "!", which isn't "1"; the match comes from the digit in the
  // physical key "Digit1".
  const ofDigit = { 'editor.bold': 'Mod+Shift+1' };
  // What the person presses: on Linux and Windows, on a Mac, and the commands that follow.
  const cases: [string, KeyPress, KeyPress, ShortcutId[], Hotkeys?][] = [
    ['Mod B', press('C', 'b', 'KeyB'), press('M', 'b', 'KeyB'), ['editor.bold']],
    ['with Caps Lock', press('C', 'B', 'KeyB'), press('M', 'B', 'KeyB'), ['editor.bold']],
    ['Mod Shift B', press('CS', 'B', 'KeyB'), press('MS', 'B', 'KeyB'), ['editor.quote']],
    ['Mod B on a Cyrillic keyboard', press('C', 'и', 'KeyB'), press('M', 'и', 'KeyB'), ['editor.bold']],
    ['Mod B where B stands elsewhere', press('C', 'b', 'KeyN'), press('M', 'b', 'KeyN'), ['editor.bold']],
    ['what stands at its place there', press('C', 'x', 'KeyB'), press('M', 'x', 'KeyB'), []],
    ['Mod Alt 1', press('CA', '1', 'Digit1'), press('MA', '¡', 'Digit1'), ['editor.heading1']],
    ['Mod Alt J', press('CA', 'j', 'KeyJ'), press('MA', '∆', 'KeyJ'), ['editor.askAi']],
    ['an alternate', press('CS', 'Z', 'KeyZ'), press('MS', 'z', 'KeyZ'), ['editor.redo']],
    ['Ctrl Space', press('C', ' ', 'Space'), press('C', ' ', 'Space'), ['autocomplete.invoke']],
    ['the other system’s modifier', press('M', 'b', 'KeyB'), press('C', 'b', 'KeyB'), []],

    ['a rebinding', press('CA', 'q', 'KeyQ'), press('MA', 'œ', 'KeyQ'), ['editor.bold'], rebound],
    ['Mod Shift 1, which types !', press('CS', '!', 'Digit1'), press('MS', '!', 'Digit1'), ['editor.bold'], ofDigit],
    ['its old keys', press('C', 'b', 'KeyB'), press('M', 'b', 'KeyB'), [], rebound],
    ['a binding taken away', press('C', 'i', 'KeyI'), press('M', 'i', 'KeyI'), [], rebound],

    // AltGr types characters. Some web views on Windows report it as Ctrl and Alt together.
    ['AltGr Q types @', press('', '@', 'KeyQ'), press('A', '@', 'KeyQ'), [], rebound],
    ['AltGr Q as Ctrl Alt', press('CA', '@', 'KeyQ'), press('A', 'œ', 'KeyQ'), [], rebound],
    ['AltGr 1 types |', press('CA', '|', 'Digit1'), press('A', '|', 'Digit1'), []],
    ['AltGr Shift 7 types \\', press('CAS', '\\', 'Digit7'), press('AS', '\\', 'Digit7'), []],
  ];
  // The first event is tried on both Linux and Windows, the second on a Mac. A case without a
  // fifth entry runs on the default bindings.
  const found = cases.map(([name, pc, mac, , hotkeys = {}]) => [
    name,
    editorCommandsFor(pc, 'linux', hotkeys),
    editorCommandsFor(pc, 'windows', hotkeys),
    editorCommandsFor(mac, 'mac', hotkeys),
  ]);
  // One list of commands must hold for all three systems, and the name in each row tells which
  // case failed.
  expect(found).toEqual(cases.map(([name, , , commands]) => [name, commands, commands, commands]));
});

test('Option and Space ask for a suggestion on a Mac, where they type a no-break space', () => {
  // The physical key is left empty here, so only the typed no-break space can match "Space".
  expect(editorCommandsFor(press('A', '\u00a0'), 'mac', {})).toEqual(['autocomplete.invoke']);
  // The character would match here too, but Linux has only Ctrl+Space, and Alt is held instead of
  // Ctrl.
  expect(editorCommandsFor(press('A', '\u00a0'), 'linux', {})).toEqual([]);
});

test('the letters of a binding don’t depend on the language of the system', () => {
  const turkish = vi.spyOn(String.prototype, 'toLocaleLowerCase').mockReturnValue('ı');
  expect(editorCommandsFor(press('C', 'i'), 'linux', {})).toEqual(['editor.italic']);
  turkish.mockRestore();
});

test('a command’s bindings come from the person, then from the table', () => {
  // Stored hotkeys may hold something other than text. The cast lets null through, and the default
  // must then apply.
  const odd = { 'editor.bold': null } as unknown as Hotkeys;
  expect(effectiveBindings('editor.bold', 'linux', odd)).toEqual(['Mod+B']);
  expect(effectiveBindings('editor.redo', 'linux')).toEqual(['Mod+Y', 'Mod+Shift+Z']);
  // A binding of the person's own replaces the alternates as well, not just the default.
  expect(effectiveBindings('editor.redo', 'linux', { 'editor.redo': 'Mod+R' })).toEqual(['Mod+R']);
  // An empty default is filtered out, so a command without keys gives an empty list, not a list
  // with an empty text.
  expect(effectiveBindings('editor.drawing', 'linux')).toEqual([]);
  // The key that accepts a suggestion comes from the settings, not from the hotkeys.
  expect(effectiveBindings('autocomplete.accept', 'linux', {}, { assistantAcceptKey: 'Ctrl+ArrowRight' })).toEqual([
    'Ctrl+ArrowRight',
  ]);
  // Only global commands come back, so the entry for bold is dropped. The empty text for translate
  // stays, unlike in effectiveBindings.
  expect(effectiveGlobalHotkeys({ dictate: 'F9', translate: '', 'editor.bold': 'F2' })).toEqual({
    dictate: 'F9',
    read_clipboard: 'Ctrl+Shift+R',
    stt_paste: 'Alt+Shift+S',
    translate: '',
    overlay_toggle: 'Alt+W',
  });
  // Storing the default again is no change, while taking the binding away is one.
  expect(isShortcutCustomized('editor.bold', { 'editor.bold': 'Mod+B' })).toBe(false);
  expect(isShortcutCustomized('editor.bold', { 'editor.bold': '' })).toBe(true);
  expect(() => shortcutCommand('editor.bolt' as ShortcutId)).toThrow('Unknown shortcut command: editor.bolt');
});

test('the editor’s keymaps get its own key names', () => {
  // Only a single capital at the end becomes small; names such as "Enter" keep their case.
  expect(editorKeymapKey('editor.quote')).toBe('Mod-Shift-b');
  expect(editorKeymapKey('editor.heading1')).toBe('Mod-Alt-1');
  expect(editorKeymapKeys('editor.codeBlockExit')).toEqual(['Mod-Enter', 'Shift-Enter', 'Escape']);
});

test('bindings are shown as each system writes them', () => {
  // Each row is one binding, each column one system.
  const shown = ['Mod+Shift+B', 'Alt+ArrowLeft', 'Meta+Escape', 'MetaLeft', 'AltRight', ''].map((binding) =>
    (['mac', 'windows', 'linux'] as const).map((platform) => formatShortcut(binding, platform)),
  );
  expect(shown).toEqual([
    ['⌘⇧B', 'Ctrl+Shift+B', 'Ctrl+Shift+B'],
    ['⌥←', 'Alt+←', 'Alt+←'],
    ['⌘Esc', 'Win+Esc', 'Super+Esc'],
    ['Left Command', 'Left Win', 'Left Super'],
    ['Right Option', 'Right Alt', 'Right Alt'],
    ['—', '—', '—'],
  ]);
});

test('texts name the keys that the person has now', () => {
  const text = 'Code ({shortcut}), out with {exitShortcut}';
  expect(fillShortcutHint('editor.tb.codeBlock', text, 'mac')).toBe('Code (⌘⌥C), out with ⌘Enter');
  // In a plain replacement text "$&" would insert the matched placeholder again; it must come out
  // as written.
  expect(fillShortcutHint('editor.tb.codeBlock', text, 'linux', { 'editor.codeBlock': 'Mod+$&' })).toBe(
    'Code (Ctrl+$&), out with Ctrl+Enter',
  );
  expect(fillShortcutHint('editor.tb.bold', '{shortcut}', 'linux', { 'editor.bold': '' })).toBe('—');
  // Of several bindings a hint shows the first, which on a Mac is Alt+Space.
  expect(fillShortcutHint('notes.assistantAutocompleteHint', '{shortcut}', 'mac')).toBe('⌥Space');
  // A text key outside the table leaves the text alone, placeholders included.
  expect(fillShortcutHint('other.key', text, 'linux')).toBe(text);
});
