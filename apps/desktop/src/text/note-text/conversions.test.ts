/*
 * Runs the conversions between notes, HTML and plain text on small examples and compares the exact
 * results. Ranges are compared by cutting them out of the text, so a failure shows the passage and
 * not two numbers. Some inputs are long, unfinished markup, for which it matters that the work
 * ends in time.
 */
import { expect, test } from 'vitest';
import { htmlToLinedText, htmlToPlainText } from './html-to-text';
import { stripImportAnchors } from './import-anchors';
import { looksLikeMarkdown } from './looks-like-markdown';
import { escapeHtmlCodeSpans, findWikiLinksOutsideOpaque, scanMarkdownRanges } from './markdown-ranges';
import { findNoteBlockRanges } from './note-blocks';
import { preservedOfficePartsMarkdown } from './office-parts';
import { textToHtmlParagraphs } from './text-to-html';

test('HTML becomes text', () => {
  // References such as `&amp;` are not decoded, and a `<` before a blank opens no tag.
  expect(htmlToPlainText('<p>One <b>bold</b>\n word &amp; 1 < 2</p><p>x</p>')).toBe('One bold word &amp; 1 < 2 x');
  expect(htmlToLinedText('<ul><li class="a">one</li><li>two  three </li></ul>')).toBe('- one\n- two three');
  expect(htmlToLinedText('a<br><br/>\r\n<BR><br>b<p>c</p>')).toBe('a\n\nbc');
  // No tag is ever closed, so all 200,000 characters are text and stay.
  expect(htmlToPlainText('<a'.repeat(100_000))).toHaveLength(200_000);
});

test.each([
  ['an address', 'Ana Pérez\nCalle Mayor 3, 2.º\n28013 Madrid'],
  ['a poem', 'Two roads diverged in a wood, and I—\r\nI took the one less traveled by,\r\n\r\n1 * 2 * 3 < 4'],
  ['a file name', 'my__init__file.py ~~ a - b'],
])('%s is no Markdown and keeps its lines', (_name, text) => {
  expect(looksLikeMarkdown(text)).toBe(false);
  // A single line break and an empty line both count as one cut here, as the pattern `[\r\n]+`
  // takes a whole run of breaks in the source.
  const lines = textToHtmlParagraphs(text).split(/<br>|<\/p><p>/);
  expect(lines.map((line) => line.replace(/<\/?p>/g, '').replace('&lt;', '<'))).toEqual(text.split(/[\r\n]+/));
});

test.each([
  '## a',
  'x\n  - a',
  '1. a',
  '> a',
  '~~~',
  '* * *',
  'a **b\nc** d',
  '__init__',
  '[a](b)',
  '~~a~~',
  'a|b\n-|-',
])('%j looks like Markdown', (text) => expect(looksLikeMarkdown(text)).toBe(true));

// Nothing is expected of the answers: only the time limit of the test runner can fail this. The
// `x` at the end keeps each run from ending with its own sign.
test('hostile text is judged as quickly as any other', () => {
  for (const part of ['[', '[a](', '**a', ' __a', '~~a', '- ', '\n* ', '# ', '-', '-|'])
    looksLikeMarkdown(part.repeat(50_000) + 'x');
});

test('wiki links in code, HTML, images and links are none', () => {
  const text =
    '[[a]] `[[no]]` [x [[no]]](b) ![[[no]]](b) <img alt="[[no]]"> <code>[[no]]</code> [[b]]\r\n\r\n' +
    '```\r\n[[no]]\r\n```\r\n\r\n<pre>\r\n\r\n[[no]]\r\n\r\n</pre>\r\n\r\n[[c|<code>]] [[d]]\n\n<div>[[no]]</div>';
  // `d` is only found if the `<code>` in the label of `[[c|<code>]]` opens no code; otherwise the
  // rest of the text would count as code.
  expect(findWikiLinksOutsideOpaque(text).map(({ target }) => target)).toEqual(['a', 'b', 'c', 'd']);
  const { htmlCode } = scanMarkdownRanges(text);
  expect(htmlCode.map(({ from, to }) => text.slice(from, to))).toEqual([
    '<code>[[no]]</code>',
    '<pre>\r\n\r\n[[no]]\r\n\r\n</pre>',
  ]);
});

test('code between HTML tags stays as it is written', () => {
  // Only signs between the tags become references, as `*b*` becomes `&#42;b&#42;`. The reference
  // `&lt;`, the inner tag, and the tags that stand in backticks stay.
  expect(escapeHtmlCodeSpans('*a* <code class="x">*b* &lt; <b>_c_</b>é</code> `<code>*d*</code>`')).toBe(
    '*a* <code class="x">&#42;b&#42; &lt; <b>&#95;c&#95;</b>é</code> `<code>*d*</code>`',
  );
  const code = '<pre>\n\n  a\r\n</pre>';
  expect([code, 'a <codex> *b*'].map(escapeHtmlCodeSpans)).toEqual([code, 'a <codex> *b*']);
});

test('what importers leave behind goes, and ordinary comments stay', () => {
  const text = [
    '[](quenvarlis-office:p:12)One <a id="x" href="quenvarlis-odf:mark:a"> </a>two<!-- quenvarlis-odf-end:3 -->',
    '  <!-- quenvarlis-pdf-layout:v2 -->  ',
    '<!-- mine --> [](other:p:1) <!--quenvarlis-office:v1--> in a line',
    '<!--quenvarlis-structured:json:a_b-->',
    '<!--quenvarlis-office-p:4-->',
  ].join('\n');
  // The comment alone on the second line leaves an empty line behind, while those at the end go
  // together with their line breaks. The third line stays whole: its marker has words behind it,
  // and the other anchor has a foreign prefix.
  expect(stripImportAnchors(text)).toBe('One two\n\n<!-- mine --> [](other:p:1) <!--quenvarlis-office:v1--> in a line');
});

test('parts of an office file become sections', () => {
  // The comment has neither text nor image and gets no section. `toString` is a name that every
  // plain object inherits, so a careless lookup of its title would find a function instead of
  // nothing.
  const parts = [
    { kind: 'header', author: 'A*n\na', text: 'Page' },
    { kind: 'comment' },
    { kind: 'toString', imageDataUri: 'data:x' },
  ];
  expect(preservedOfficePartsMarkdown(parts)).toBe(
    '\n\n### Encabezado: A n a\n\nPage\n\n### Contenido conservado\n\n\n\n![Contenido conservado](data:x)',
  );
});

test('an image belongs to the block of its text', () => {
  const text = '# T\n\none\n![a](b)\n\n\n\ntwo';
  // The image follows after a single line feed and stays in the block; the three empty lines make
  // no block of their own. Because of `trim`, a range may also hold the breaks around its block.
  expect(findNoteBlockRanges(text).map(({ start, end }) => text.slice(start, end).trim())).toEqual([
    '# T',
    'one\n![a](b)',
    'two',
  ]);
});
