/*
 * Checks how quick styles are brought into a valid shape, and how they are stored for each
 * account. The first tests hand raw objects to the normalizers, as storage might give them. The
 * last goes through saving, loading and listening, with localStorage emptied before each test so
 * that the starters show.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type FormatPreset, newFormatPreset, normalizeFormatPreset, normalizeFormatPresets } from './preset';
import { loadFormatPresets, saveFormatPresets, subscribeFormatPresets } from './storage';

beforeEach(() => localStorage.clear());

const given = (fields: object) => ({ id: 'a', name: 'A', operations: [{ key: 'bold' }], ...fields });

// The later of subscript and superscript wins and takes its own place, after bold. A repeated bold
// keeps its first place, and "constructor" is no known format, though every plain object has a
// property of that name.
test.each([
  [
    ['subscript', 'bold', 'superscript'],
    ['bold', 'superscript'],
  ],
  [
    ['bold', 'italic', 'bold', 'constructor'],
    ['bold', 'italic'],
  ],
])('of the formats %j stay %j', (keys, kept) => {
  const preset = normalizeFormatPreset(given({ operations: keys.map((key) => ({ key })) }));
  expect(preset?.operations.map(({ key }) => key)).toEqual(kept);
});

test('a colour that the picker lacks is left out, and so is a style with nothing in it', () => {
  const colour = { key: 'textColor', value: 'url(https://example.org)' };
  expect(normalizeFormatPreset(given({ operations: [colour, { key: 'bold' }] }))?.operations).toEqual([
    { key: 'bold' },
  ]);
  // Each case spoils one field: the only format is dropped, the formats are no list, the name is
  // blank, or the id is no text.
  for (const fields of [{ operations: [colour] }, { operations: 1 }, { name: ' ' }, { id: 5 }]) {
    expect(normalizeFormatPreset(given(fields))).toBeNull();
  }
});

test('styles keep their order, the older first, and one id belongs to one style', () => {
  // The second "late" has order 0 and would come first, but it is dropped as a duplicate before
  // sorting. The two with order 5 are told apart by createdAt, 10 before 30.
  const list = [
    given({ id: 'late', order: 5, createdAt: 30 }),
    given({ id: 'early', order: 5, createdAt: 10 }),
    given({ id: 'first', order: 2, createdAt: 20 }),
    given({ id: 'late', name: 'again', order: 0 }),
    null,
  ];
  const sorted = normalizeFormatPresets(list);
  expect(sorted.map(({ id, order, name }) => [id, order, name])).toEqual([
    ['first', 0, 'A'],
    ['early', 1, 'A'],
    ['late', 2, 'A'],
  ]);
});

test('each account has its own styles, and starts with three', () => {
  const heard = vi.fn<(accountId: string | null) => void>();
  const unsubscribe = subscribeFormatPresets(heard);
  const starters = loadFormatPresets('ana');
  expect(starters).toHaveLength(3);
  const own: FormatPreset = { ...newFormatPreset([{ key: 'bold' }]), name: 'Mine', order: 9 };
  saveFormatPresets('ana', [...starters, own]);
  // The starters hold 0 to 2, so the given order 9 becomes 3.
  expect(loadFormatPresets('ana').at(-1)).toEqual({ ...own, order: 3 });
  expect(loadFormatPresets(null)).toEqual(starters);
  // One call, from the save: loading tells nobody.
  expect(heard.mock.calls).toEqual([['ana']]);
  // Broken JSON in storage has to lead back to the starters, not to an error.
  localStorage.setItem('quenvarlis-format-presets-v1:ana', '{');
  expect(loadFormatPresets('ana')).toEqual(starters);
  unsubscribe();
});
