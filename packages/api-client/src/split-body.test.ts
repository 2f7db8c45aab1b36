/*
 * Checks that the parts of a split text join up to the same text, stay within the byte limit, and
 * break neither a link nor a character.
 */
import { expect, test } from 'vitest';
import { splitBody, utf8Bytes } from './split-body';

const PART = 256_000;
const LONG_LINK = `https://example.org/${'a'.repeat(100_000)}`;

// Sizes are in bytes. In the third row the cut moves back to just after "(", at 200,001, because
// the link would cross the border.
test.each([
  ['blanks', `${'a'.repeat(99)} `.repeat(6_000), [256_000, 256_000, 88_000]],
  ['no blanks', 'a'.repeat(300_000), [PART, 44_000]],
  ['a link across the border', `${'a'.repeat(200_000)}(${LONG_LINK})`, [200_001, 100_021]],
  ['a blank too far from the border', `a ${'b'.repeat(PART)}`, [PART, 2]],
  ['a link that fills a part', `(https://${'a'.repeat(PART - 8)}) and more`, [1, PART, 10]],
])('%s', (_, text, sizes) => {
  const parts = splitBody(text);
  expect(parts.join('') === text).toBe(true);
  expect(parts.map(utf8Bytes)).toEqual(sizes);
});

test('characters are never cut, whatever stands before them', () => {
  // Starts of 0 to 3 bytes shift the four-byte characters against the border.
  for (const start of ['', 'a', 'é', '語']) {
    const text = start + '🌱'.repeat(100_000);
    const parts = splitBody(text);
    expect(parts.join('') === text).toBe(true);
    expect(parts.filter((part) => /^[\uDC00-\uDFFF]/.test(part) || utf8Bytes(part) > PART)).toEqual([]);
  }
});

// Both links are over the limit, the second by three bytes: 255,999 and then a character of four.
test.each([`see https://example.org/${'a'.repeat(PART)}`, `(https://${'a'.repeat(PART - 9)}🌱`])(
  'a link that no part can hold is refused',
  (text) => {
    expect(() => splitBody(text)).toThrow('A document reference exceeds the supported part size');
  },
);
