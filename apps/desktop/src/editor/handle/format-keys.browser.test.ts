import { openNote } from '@dev/testing/editor';
import { afterEach, expect, test } from 'vitest';
import { useSettingsStore } from '@/foundation/settings/settings-store';

afterEach(() => useSettingsStore.setState({ hotkeys: {} }));

test.each([
  ['Control+b', '**one**'],
  ['Control+u', '<u>one</u>'],
  ['Control+Alt+1', '# one'],
  ['Control+Alt+7', '1. one'],
  ['Control+Alt+8', '* one'],
  ['Control+Shift+B', '> one'],
  ['Control+Alt+c', '```\none\n```'],
])('%s makes a format and takes it away again', async (key, expected) => {
  const note = await openNote('one\n');
  note.select('one');
  await note.press(key);
  expect(note.text().trim()).toBe(expected);
  await note.press(key);
  expect(note.text().trim()).toBe('one');
  note.close();
});

test('a command has the keys that the person gives it, from the next press on, and no others', async () => {
  const note = await openNote('one two\n');
  const press = async (key: string): Promise<string> => {
    note.select('one');
    await note.press(key);
    return note.text();
  };
  useSettingsStore.setState({ hotkeys: { 'editor.bold': 'Mod+Shift+1', 'editor.redo': 'Mod+R' } });
  expect(await press('Control+b')).toBe('one two\n');
  // The digit's key types "!" with Shift.
  expect(await press('Control+Shift+Digit1')).toBe('**one** two\n');
  await note.press('Control+z');
  await note.press('Control+y');
  await note.press('Control+Shift+Z');
  expect(note.text()).toBe('one two\n');
  await note.press('Control+r');
  expect(note.text()).toBe('**one** two\n');

  useSettingsStore.setState({ hotkeys: { 'editor.bold': '', 'editor.italic': 'Mod+B' } });
  expect(await press('Control+b')).toBe('***one*** two\n');
  expect(await press('Control+i')).toBe('***one*** two\n');
  note.close();
});

test('a format that the note’s file can’t hold has no keys', async () => {
  const note = await openNote('one\n', { documentFormat: 'docx' });
  note.select('one');
  for (const key of ['Control+e', 'Control+Alt+8', 'Control+Shift+B', 'Control+i']) await note.press(key);
  expect(note.text()).toBe('*one*\n');
  note.close();
});
