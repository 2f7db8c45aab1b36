/*
 * Checks what the package derives from a note: its listing and preview, the links it contains, and
 * whether its text was read at all. The tests pass texts or records straight to the functions and
 * compare the results, with no backend, sharing only one generated picture. Several inputs are
 * built around limits in the projection code, so changing a limit there may call for new numbers
 * here.
 */
import { expect, test } from 'vitest';
import {
  buildDocumentListing,
  documentContentState,
  noteInternalReferences,
  noteWikiLinkTargets,
  requireLoadedContent,
} from './index';

const PICTURE = `data:image/png;base64,${'A'.repeat(100_000)}`;

test('a listing tells what a note says, how large it is, and what it links to', () => {
  // The picture stands here twice, once with a width after the hash. That ending is cut off before
  // sizes are added up, so its 100,000 base64 characters count once, as 75,000 bytes.
  const body = [
    `![Garden](${PICTURE}#w=320)`,
    `<img src="${PICTURE}">`,
    '<div class="qv-attachment" data-url="https://files.example.org/plan.pdf" data-size="2048"></div>',
    '<div class="qv-attachment" data-url="https://files.example.org/odd.pdf" data-size="abc"></div>',
    `<div class="qv-attachment" data-url="data:text/plain,x" data-size="3"></div>`,
    '<audio src="https://files.example.org/talk.mp3"></audio>',
    'The <b>garden</b> plan, see [the shop](https://shop.example.org/seeds "Seeds") 🌱.',
  ].join('\n\n');
  // The extra byte is the data attachment: one character after the comma gives 0.75, rounded to 1.
  // The file with size "abc" stays in refs but gets no entry in attachments.
  expect(buildDocumentListing(body)).toEqual({
    preview: 'The garden plan, see [the shop](https://shop.example.org/seeds "Seeds") 🌱.',
    // With the picture's Markdown, which has no tags.
    words: 9,
    textBytes: expect.any(Number),
    dataBytes: 75_000 + 1,
    refs: [
      'https://files.example.org/talk.mp3',
      'https://files.example.org/plan.pdf',
      'https://files.example.org/odd.pdf',
      'https://shop.example.org/seeds',
    ],
    refsComplete: true,
    attachments: [{ url: 'https://files.example.org/plan.pdf', bytes: 2_048 }],
  });
});

test('a note with very many or very long links has a short listing that says so', () => {
  const links = Array.from({ length: 1_001 }, (_, i) => `[${i}](https://example.org/${i})`).join(' ');
  const { refs, refsComplete } = buildDocumentListing(links);
  expect([refs.length, refsComplete]).toEqual([1_000, false]);
  // One address over 2,048 characters is left out whole rather than shortened, and that alone
  // makes the listing incomplete.
  expect(buildDocumentListing(`[a](https://example.org/${'a'.repeat(3_000)})`)).toMatchObject({
    refs: [],
    refsComplete: false,
  });
});

test('a preview ends with a whole character', () => {
  // The words take 175 characters and the digits 4, so the plant is the 180th and last. It fills
  // two UTF-16 units, and a cut by units would halve it.
  const { preview } = buildDocumentListing(`${'word '.repeat(35)}1234🌱 and more`);
  expect(preview.endsWith('1234🌱')).toBe(true);
});

test('a preview reads as the note does, also where that is stored as HTML', () => {
  // Tags go before entities are decoded, so the written-out b tag survives. Decoding is a single
  // pass, which is why the doubly escaped sign at the end is decoded only once.
  const { preview } = buildDocumentListing('<p>Write &lt;b&gt; &amp; &quot;beans&quot;,&nbsp;not &amp;lt;</p>');
  expect(preview).toBe('Write <b> & "beans", not &lt;');
});

test('links to other places are found by what they name', () => {
  const text = String.raw`[[quenvarlis:note:abc|Our [old] \] plan]] [[Plan#Goals|goals]] [[ ]] ![x](quenvarlis://ref/v1/note/a)
[a \] b](quenvarlis://ref/v1/note/abc)`;
  // The target ends at the bar or hash, and the blank link is dropped.
  expect(noteWikiLinkTargets(text)).toEqual(['quenvarlis:note:abc', 'Plan']);
  expect(noteInternalReferences(text)).toEqual([{ href: 'quenvarlis://ref/v1/note/abc', label: 'a ] b' }]);
});

test('a bracket that nobody closes does no harm in a very long note', () => {
  // Some 20 million characters follow the open link, which must not swallow the closed one at the
  // end.
  const text = `[[quenvarlis:note:abc|Pl ${'word '.repeat(4_000_000)} [[Plan]]`;
  expect(noteWikiLinkTargets(text)).toEqual(['Plan']);
});

test('a note whose text was not read is never taken for an empty one', () => {
  // Any content_state but "full", or a contentBodyId, outweighs the content, even if that holds
  // text.
  const states = [
    null,
    { content: '   ' },
    { content: 'Hello' },
    { content: 'Hello', content_state: 'metadata' },
    { content: '', contentBodyId: 'b1' },
  ].map(documentContentState);
  expect(states).toEqual(['not_loaded', 'empty', 'loaded', 'not_loaded', 'not_loaded']);
  expect(requireLoadedContent({ content: '' }, 'n1')).toBe('');
  expect(() => requireLoadedContent({ content: '', content_state: 'preview' }, 'n1')).toThrow(
    'source_not_loaded: The full content of note n1 is not loaded.',
  );
});
