import { expect, test } from 'vitest';
import { hasRightToLeftText, textDirectionOf } from './text-direction';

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
