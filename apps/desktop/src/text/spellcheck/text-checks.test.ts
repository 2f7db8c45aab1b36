/*
 * Checks the functions that surround a correction: what must survive it, whether a text is
 * private, how its lines become paragraphs, and how its changes are split and shown. They turn a
 * value into a result without shared state, so the tests need no setup and can run in any order.
 */
import { expect, test } from 'vitest';
import { editorialHunks, hasVisibleChange } from './editorial-hunks';
import { paragraphBreaksFromLines } from './paragraph-breaks';
import { looksSensitive, protectedTokens } from './text-checks';

test('a correction keeps links, addresses and numbers as they are', () => {
  // Tokens come by kind, not by place: note links, web addresses, mail addresses, then numbers.
  // "12.5." loses its last dot, the address also yields its "1", "2nd" yields nothing because a
  // letter follows the digit, and "50%" is listed twice.
  const text =
    'On 12.5. josé.v@example.org (HTTPS://a.org/x?y=1) paid 50% of 1,200.50 for [[Plan|a b]] at 9:30, 2nd, 50%.';
  expect(protectedTokens(text)).toEqual([
    '[[Plan|a b]]',
    'HTTPS://a.org/x?y=1',
    'josé.v@example.org',
    '12.5',
    '1',
    '50%',
    '1,200.50',
    '9:30',
    '50%',
  ]);
});

// The "N" with a separate tilde matches only because the text is composed first. "tokenñ" and
// "tokens" are longer words than the one looked for.
test.each([
  ['Call +34 600 123 456', true],
  ['(4111 1111-1111 1111)', true],
  ['mail eva@example.org', true],
  ['My API-Key is', true],
  ['la contraseña', true],
  ['La CONTRASEN\u0303A.', true],
  ['el diagnostico', true],
  ['In 2024 we sold 1200 pieces', false],
  ['tokens and secretary, tokenñ', false],
])('%j is private: %s', (text, isPrivate) => {
  expect(looksSensitive(text)).toBe(isPrivate);
});

// Guards the running time: a pattern that searched on to the end from each piece would take
// quadratic time here.
test.each(['a.', '-', 'a@', '[', '[[a '])('many of %j are looked through before anybody gives up', (piece) => {
  const text = piece.repeat(100_000);
  expect([looksSensitive(`x${text}x`), protectedTokens(`x${text}x`)]).toEqual([false, []]);
});

// A blank line above the delimiter row means there is no table, so "1 | 2" becomes a paragraph.
// Three backticks don't close a fence of four.
test.each([
  ['a\nb\n\n\nc', 'a\n\nb\n\nc'],
  ['Text\n| a | b |\n| --- | :-: |\n| 1 | 2 |\nmore', 'Text\n\n| a | b |\n| --- | :-: |\n| 1 | 2 |\n\nmore'],
  ['a | b\n--- | ---\n1 | 2\nend', 'a | b\n--- | ---\n1 | 2\n\nend'],
  ['a | b\n\n--- | ---\n1 | 2', 'a | b\n\n--- | ---\n\n1 | 2'],
  ['a\n````js\nx\n```\n\n\ny\n````\nb\nc', 'a\n\n````js\nx\n```\n\n\ny\n````\n\nb\n\nc'],
  ['```x``` is code\nb\nc', '```x``` is code\n\nb\n\nc'],
])('the lines of %j become paragraphs', (text, paragraphs) => {
  expect(paragraphBreaksFromLines(text)).toBe(paragraphs);
});

test('each change of a correction can be taken by itself', () => {
  const current = 'She go home. It were late, and she [smile](x).';
  const hunks = editorialHunks(current, 'She goes home. It was late, and she [smiles](y).');
  expect(hunks[0]).toEqual({
    id: 'editorial-hunk-1',
    originalFrom: 4,
    originalTo: 6,
    originalText: 'go',
    proposedText: 'goes',
  });
  // From the last change to the first, since "goes" for "go" would move all later offsets by two.
  const corrected = hunks.reduceRight(
    (text, { originalFrom, originalTo, proposedText }) =>
      text.slice(0, originalFrom) + proposedText + text.slice(originalTo),
    current,
  );
  expect(corrected).toBe('She goes home. It was late, and she [smiles](y).');
  expect(new Set(hunks.map(({ id }) => id)).size).toBe(hunks.length);
});

// Where inner changes exist, they decide, whatever the outer one says. An empty list counts as
// none.
test.each([
  [{}, true],
  [{ silent: true }, false],
  [{ silent: true, innerChanges: [{ silent: true }, {}] }, true],
  [{ innerChanges: [{ silent: true }] }, false],
  [{ innerChanges: [] }, true],
])('the change %j is shown: %s', (change, isShown) => {
  expect(hasVisibleChange(change)).toBe(isShown);
});
