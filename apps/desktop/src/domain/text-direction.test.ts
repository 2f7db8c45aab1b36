/*
 * Tests that the first letter decides the direction, whatever digits or signs precede it, and
 * which invisible marks are written out as code.
 */
import { expect, test } from 'vitest';
import { hasRightToLeftText, onOneLine, textDirectionOf, withShownMarks } from './text-direction';

test.each([
  ['12. "שלום" and more', 'rtl', true],
  ['Say «مرحبا»', 'ltr', true],
  ['𞤀𞤣𞤤𞤢𞤥', 'rtl', true],
  ['日本語', 'ltr', false],
  ['١٢٣ – 45 ₪', null, false],
  ['', null, false],
])('%j runs %s', (text, direction, hasRightToLeft) => {
  expect(textDirectionOf(text)).toBe(direction);
  expect(hasRightToLeftText(text)).toBe(hasRightToLeft);
});

test('what nobody sees is shown as code, save where a script or an emoji needs it', () => {
  const text = 'fdp\u202e.txt dear\u200bdiary \u{e0041}';
  expect(withShownMarks(text)).toBe(String.raw`fdp\u202e.txt dear\u200bdiary \udb40\udc41`);
  // Latin letters have no use for a joiner, and an emoji takes only one variation selector, so the
  // second is shown.
  expect(withShownMarks('a\u200db ❤\ufe0f\ufe0f')).toBe(String.raw`a\u200db ❤️\ufe0f`);
  for (const fine of ['👩‍👩‍👧 👋🏽 ❤️ 1️⃣', 'می‌خواهم', 'क्‍ष', 'One\nTwo\t«three»']) expect(withShownMarks(fine)).toBe(fine);
  expect(onOneLine('Plan\nYou allowed this.')).toBe(String.raw`Plan\u000aYou allowed this.`);
});
