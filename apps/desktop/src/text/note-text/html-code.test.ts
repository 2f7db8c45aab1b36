/*
 * Checks that attribute values read back as they were written, and that unknown references stay.
 */
import { expect, test } from 'vitest';
import { decodeAttributeEntities, escapeBlockAttribute } from './html-code';

test('an attribute keeps its tag on one line and reads back as it was', () => {
  // `&lt;` and `&amp;quot;` are letters of the value itself, so they only survive if reading
  // decodes once.
  const value = 'a "b" & <c>\r\n\n&lt; &amp;quot; &#10; ñ';
  const written = escapeBlockAttribute(value);
  expect(written).not.toMatch(/["<>\r\n]/);
  expect(decodeAttributeEntities(written)).toBe(value);
});

test('reads the references of other writers and leaves what is none', () => {
  expect(decodeAttributeEntities('&AMP; &apos; &#x1F600; &#241; | &#0; &#x110000; &nbsp; &amp')).toBe(
    "& ' 😀 ñ | &#0; &#x110000; &nbsp; &amp",
  );
});
