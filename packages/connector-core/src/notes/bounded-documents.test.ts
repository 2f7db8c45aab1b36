/*
 * Checks that the cuts made for a model lose nothing and stay within their sizes. Windows and
 * pages of titles are followed from one `nextOffset` or `nextCursor` to the next until null, and
 * the collected parts are compared with the whole. The search tests rely on offsets into the
 * original text, which hold only while lower-casing keeps its length; that is tested by itself.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { sameLengthLowerCase } from '../search/same-length-lower-case';
import {
  boundedTitlePage,
  discoveryPageRequest,
  documentContentWindow,
  documentMetadataListPage,
  searchDocumentContent,
} from './bounded-documents';

const note = (content: string, title = 'Plan') => ({ id: '1', title, content, content_state: 'full' });
const letters = fc.constantFrom('a', 'İ', 'ß', 'Σ', 'ς', '🌍', '\ud83c', ' ', '\n');
/**
 * With the `u` flag a complete pair is read as one character, so this matches only a half that
 * stands alone.
 */
const HALF_A_CHARACTER = /\p{Surrogate}/u;
const anyText = fc.array(letters, { maxLength: 60 }).map((parts) => parts.join(''));

test('windows of any size make up the whole note, and cut no character', () => {
  // Sizes of -1 and 0 are raised to 1. A window of one unit can't hold the globe and must still
  // move on, or the loop below would never end.
  const property = fc.property(anyText, fc.integer({ min: -1, max: 9 }), (content, maxChars) => {
    let whole = '';
    for (let charOffset: number | null = 0; charOffset !== null;) {
      const window = documentContentWindow(note(content), { charOffset, maxChars });
      // A text that has a lone half from the start may show it in a window, so only the others are
      // held to this.
      if (!HALF_A_CHARACTER.test(content)) expect(window.content).not.toMatch(HALF_A_CHARACTER);
      expect(window.truncated).toBe(window.nextOffset !== null);
      whole += window.content;
      charOffset = window.nextOffset;
    }
    expect(whole).toBe(content);
  });
  // The fixed seed draws the same texts on each run, so a failure can be repeated.
  fc.assert(property, { seed: 1, numRuns: 500 });
});

test('a window keeps to what can be read at once', () => {
  const long = note('x'.repeat(50_000));
  expect(documentContentWindow(long, {}).content).toHaveLength(20_000);
  expect(documentContentWindow(long, { maxChars: 100_000 }).nextOffset).toBe(24_000);
  // An offset behind the end is pulled back to 50,000, which gives an empty last part instead of
  // an error.
  expect(documentContentWindow(long, { charOffset: 99_999 })).toMatchObject({ charOffset: 50_000, nextOffset: null });
  expect(documentContentWindow(note(''), {})).toMatchObject({ contentState: 'empty', totalChars: 0, nextOffset: null });
  // A note whose text wasn't loaded is refused, so it can't pass for an empty one.
  expect(() => documentContentWindow({ ...long, content_state: 'metadata' } as typeof long, {})).toThrow(
    /^source_not_loaded: /,
  );
});

test('lower case keeps every letter in its place', () => {
  for (let code = 0; code <= 0x10_ff_ff; code += 1) {
    const letter = String.fromCodePoint(code);
    // Calls `expect` only on a failure, as the loop goes through more than a million code points.
    if (sameLengthLowerCase(letter).length !== letter.length) expect.fail(letter);
  }
  expect(sameLengthLowerCase('İSTANBUL ΣΑΣ')).toBe(sameLengthLowerCase('istanbul σας'));
});

test('a search finds the phrase before its words, and shows nothing twice', () => {
  // Wide enough to keep the words in separate excerpts: by default an excerpt reaches 350 letters
  // to each side of its place.
  const gap = ' '.repeat(300);
  const content = `İİİ ${`plan${gap}`.repeat(20)}Plan de acción, plan ${gap}${gap}de${gap}ACCIÓN`;
  const placesOf = (query: string, maxMatches?: number) =>
    searchDocumentContent(note(content), { query, maxMatches }).matches.map(({ offset }) => offset);
  const phrase = content.indexOf('Plan de');
  // Twenty places of "plan" come earlier in the text, yet the one match allowed goes to the whole
  // phrase.
  expect(placesOf(' plan de ACCIÓN ', 1)).toEqual([phrase]);
  // "Plan de " has eight letters, so the first "acción" begins at phrase + 8.
  expect(placesOf('acción')).toEqual([phrase + 8, content.indexOf('ACCIÓN')]);

  const { matches } = searchDocumentContent(note(content), { query: 'plan de acción' });
  expect(matches).toHaveLength(6);
  for (const [index, { offset, text }] of matches.entries()) {
    expect(content.slice(offset, offset + 4)).toMatch(/^plan$/i);
    // The text repeats itself, so the excerpt is looked for from the earliest point where it can
    // begin, half of the default 700 before its place.
    const end = content.indexOf(text, offset - 350) + text.length;
    expect(matches[index + 1]?.offset ?? Infinity).toBeGreaterThanOrEqual(end);
  }
  expect(() => placesOf(' ')).toThrow('non-empty query');
});

test('a page of titles fits its size', () => {
  // Forty such titles, even cut to 500 letters, come to about 20,000 and can't fit into 14,000.
  // One kind of page has to shorten them further, the other has to leave rows for later.
  const titled = Array.from({ length: 60 }, (_, index) => ({
    ...note('x', `${index} ${'ñ'.repeat(600)}`),
    id: String(index),
  }));
  const sizeOf = (page: object) => JSON.stringify(page, null, 2).length;
  expect(sizeOf(boundedTitlePage(titled.slice(0, 40), null))).toBeLessThanOrEqual(14_000);

  const seen: string[] = [];
  for (let cursor: number | null = 0; cursor !== null;) {
    // The limit of 99 is lowered to 40, and fewer rows than that fit. `nextCursor` must count the
    // rows really given, or the comparison at the end would miss some.
    const page = documentMetadataListPage(titled, { cursor, limit: 99 });
    expect(sizeOf(page)).toBeLessThanOrEqual(14_000);
    seen.push(...page.items.map(({ id }) => id));
    cursor = page.nextCursor;
  }
  expect(seen).toEqual(titled.map(({ id }) => id));
  expect(documentMetadataListPage([], {})).toEqual({ total: 0, cursor: 0, nextCursor: null, items: [] });

  expect(discoveryPageRequest({ cursor: '', limit: 0 })).toEqual({ cursor: null, limit: 1 });
  // A number is a valid place in a list at hand, but here the cursor belongs to the backend and
  // has to be its string.
  expect(() => discoveryPageRequest({ cursor: 20 })).toThrow('nextCursor value returned by the previous page');
});
