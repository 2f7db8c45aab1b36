import { expect, test } from 'vitest';
import {
  ensureVaultNoteIdentity,
  newVaultNoteId,
  readVaultNoteId,
  setVaultNoteId,
  UnterminatedFrontmatterError,
} from './vault-note-identity';

test.each([
  ['quenvarlis-id: qn_1 # mine', 'qn_1'],
  ['"quenvarlis-id" : "qn_#1" # mine', 'qn_#1'],
  ["'quenvarlis-id':'qn_1'", 'qn_1'],
  // Ordinary lists, and a line that was damaged, don't hide the id.
  ['tags:\n- garden\nquenvarlis-id: qn_1', 'qn_1'],
  ["quenvarlis-id: 'qn_0\nquenvarlis-id: qn_1", 'qn_1'],
  ['# quenvarlis-id: qn_1', null],
  ['source:\n  quenvarlis-id: qn_1', null],
  ['quenvarlis-id: # none', null],
  ['quenvarlis-id: ""', null],
  ['my-quenvarlis-id: qn_1', null],
])('the id in %j is %s', (yaml, id) => {
  expect(readVaultNoteId(`\uFEFF---\n${yaml}\n---  \nText`)).toBe(id);
});

test.each([
  ['Text', '---\nquenvarlis-id: qn_1\n---\nText'],
  ['\uFEFFOne\r\nTwo\n', '\uFEFF---\r\nquenvarlis-id: qn_1\r\n---\r\nOne\r\nTwo\n'],
  ['One\rTwo', '---\rquenvarlis-id: qn_1\r---\rOne\rTwo'],
  ['--- \nText', '---\nquenvarlis-id: qn_1\n---\n--- \nText'],
  ['---\r\n---\r\nText', '---\r\nquenvarlis-id: qn_1\r\n---\r\nText'],
  ['\uFEFF---\na: ---\n---  ', '\uFEFF---\na: ---\nquenvarlis-id: qn_1\n---  '],
])('%j gets an id once, and nothing else changes', (text, content) => {
  expect(ensureVaultNoteIdentity(text, 'qn_1')).toEqual({ content, id: 'qn_1', changed: true });
  expect(ensureVaultNoteIdentity(content)).toEqual({ content, id: 'qn_1', changed: false });
});

test('another id takes the place of the old one', () => {
  const note = (line: string) => `---\r\n${line}\r\ntags: [a]\r\n---\r\nquenvarlis-id: qn_1`;
  expect(setVaultNoteId(note(`"quenvarlis-id" :  'qn_1'  # mine`), 'qn_$&')).toBe(
    note('"quenvarlis-id" :  qn_$&  # mine'),
  );
  expect(setVaultNoteId('Text', 'qn_2')).toBe('---\nquenvarlis-id: qn_2\n---\nText');
});

test('a note whose front matter never ends is left alone', () => {
  const text = '---\nquenvarlis-id: qn_1\nText';
  expect(readVaultNoteId(text)).toBeNull();
  expect(() => ensureVaultNoteIdentity(text)).toThrow(UnterminatedFrontmatterError);
  expect(() => setVaultNoteId(text, 'qn_2')).toThrow(UnterminatedFrontmatterError);
});

test('new ids are never the same', () => {
  expect(newVaultNoteId()).toMatch(/^qn_[0-9a-f]{32}$/);
  expect(newVaultNoteId()).not.toBe(newVaultNoteId());
});
