/*
 * Runs whole notes through normalizeIncomingBody and checks both directions: old HTML must turn
 * into Markdown that shows the same words, and text that is to be left alone must come back letter
 * for letter. Fixed strings pin the exact output, and the parser from noteMarkdown reads it back,
 * so that the meaning is compared as well. Random texts cover combinations of characters that a
 * table of examples would miss. The tests need a DOM, because the words to expect come from the
 * browser's own parser.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { isWholeHtmlOrTable } from './html-head';
import { normalizeIncomingBody } from './legacy-html';

const { parse } = await noteMarkdown();

/**
 * Blanks don't count, as the two sides break lines differently: "Plan<br>B" has the text "PlanB"
 * in HTML, while the heading in Markdown reads "Plan B".
 */
const withoutBlanks = (text: string | null) => text?.replace(/\s/g, '');
const textOfHtml = (html: string) => new DOMParser().parseFromString(html, 'text/html').body.textContent;

/** What the old note showed is compared with what the editor shows of the new one. */
test.each([
  ['<p>Hello <b>world</b></p>', 'Hello **world**'],
  ['<h2>Plan<br>B</h2><p><br></p><div>one</div><div><br></div><div>two</div>', '## Plan B\n\none\n\ntwo'],
  [
    '<p><b>Name:</b><b>Ann</b> <i>a</i>, <s>b</s> <u>c</u> H<sub>2</sub>O <i><b>x</b></i></p>',
    '**Name:Ann** *a*, ~~b~~ <u>c</u> H<sub>2</sub>O ***x***',
  ],
  ['<p><b>Name:</b>Ann <b><b>a</b></b> <code><b>b</b></code></p>', '**Name:**&#65;nn **a** `b`'],
  [
    '<p><mark style="background-color: #ff0; color: inherit">a</mark> <span style="color: red; font-size: 9px">b</span></p>',
    '<mark style="background-color:#ff0">a</mark> <span style="font-size:9px"><span style="color:red">b</span></span>',
  ],
  [
    '<p style="text-align: center"><a href="https://a.org/?x=1&amp;y=2" title="T">a</a></p>',
    '<div data-align="center" style="text-align:center">\n\n[a](https://a.org/?x=1&y=2 "T")\n\n</div>',
  ],
  [
    '<p><img src="a b.png" alt="x" width="320"><img src="c.png" style="width: 99.5px" title="t"></p>',
    '![x](<a b.png#w=320>)![](c.png#w=99 "t")',
  ],
  [
    '<ul><li><p>a</p><ol start="9"><li>b</li><li>c<ul><li>d</li></ul></li></ol></li><ul><li>e</li></ul></ul>',
    '- a\n\n  9. b\n  10. c\n      - d\n  - e',
  ],
  [
    '<ul><li><input type="checkbox" checked>a</li><li><label><input type="checkbox"></label><div><p>b</p></div></li></ul>',
    '- [x] a\n- [ ] b',
  ],
  [
    '<div><table><tr><td colspan="2">a</td></tr><tr><td>b|c</td><td><p>d</p><p>e</p></td></tr></table></div>',
    '| a |  |\n| --- | --- |\n| b\\|c | d<br>e |',
  ],
  [
    '<pre>a\n\n  *b*<br>```</pre><pre><code class="language-js">c</code></pre><blockquote><p>d</p></blockquote>',
    '````\na\n\n  *b*\n```\n````\n\n```js\nc\n```\n\n> d',
  ],
  ['<p>See <span class="qv-wikilink" data-wikilink-source="[[Note]]">Note</span></p>', 'See [[Note]]'],
])('%s', (html, markdown) => {
  // The rows pin exact choices: a list that starts at 9 goes on with 10, a width of 99.5px is cut
  // to 99, and the "A" of "Ann" becomes "&#65;", because "**" between a colon and a letter would
  // not close the bold text.
  expect(normalizeIncomingBody(html)).toBe(markdown);
  // A second run may change nothing, or a converted note would differ again the next time it is
  // read.
  expect(normalizeIncomingBody(markdown)).toBe(markdown);
  const shown = parse(markdown);
  // A wiki link is a node without text of its own, so its label stands in for what the span said
  // in HTML.
  const text = shown.textBetween(0, shown.content.size, '', ({ type, attrs }) =>
    type.name === 'wiki_link' ? String(attrs['label']) : '',
  );
  expect(withoutBlanks(text)).toBe(withoutBlanks(textOfHtml(html)));
});

test('characters that mean something in Markdown stay characters', () => {
  const piece = fc.constantFrom(
    ...'a b 1 . ) [ ] ( * ** _ __ ` ~ ~~ # - + > < & amp; b> ! | \\ $ = == x [x]'.split(' '),
    ' ',
  );
  // The fixed seed draws the same 1000 texts in each run, so a failure can be repeated.
  fc.assert(
    fc.property(fc.array(piece, { minLength: 1, maxLength: 8 }), (pieces) => {
      // HTML shows a run of blanks as one and none at the edges, so the expected text is reduced
      // in the same way.
      const text = pieces.join('').replace(/\s+/g, ' ').trim();
      const paragraph = document.createElement('p');
      // Setting textContent leaves the escaping to the DOM: the pieces "&" and "amp;" make the
      // literal text "&amp;", which outerHTML writes as "&amp;amp;".
      paragraph.textContent = text;
      expect(parse(normalizeIncomingBody(paragraph.outerHTML)).textContent).toBe(text);
    }),
    { numRuns: 1000, seed: 1 },
  );
});

test.each<[string, string]>([
  ['a layout of today', '<div data-align="center" style="text-align:center">\n\nA\n\n</div>'],
  ['a block of today anywhere', '<p>A</p>\n\n<aside data-quenvarlis-block="callout">\n\nB\n\n</aside>'],
  ['a video', '<p>A</p><video src="a.mp4"></video>'],
  ['an open comment', '<p>A</p><!-- B'],
  ['a tag that never ends', '<p>A</p><p'],
  ['words that look like a tag', '<p-value < 0.05 or > 0.1'],
  ['HTML that Markdown has no words for, with Markdown behind it', '<p class="x">A</p>\n\nSome *Markdown*'],
  ['Markdown between tags', '<div>\n\n# Plan\n\n</div>\n\nText'],
  ...[
    ...'*a* _a_ `a` ~~a~~ [a](b) ![a][b] [[Note]] a\\*b *** <https://a.org>'.split(' '),
    'a <https://a.org>',
    'a|b\n-|-\nc|d',
    '~~~\na\n~~~',
    'a\n===',
    '- a',
    '> a',
    '1) a',
    '    a',
    'a  \nb',
    '<u>a</u> *b*',
  ].map((markdown) => [markdown, `<div>\n\n${markdown}\n\n</div>`] satisfies [string, string]),
  ['a list of HTML around Markdown', '<ul>\n<li>\n\n*a*\n\n</li>\n</ul>'],
  ['a table', '<table><tr><td>A</td></tr></table>'],
])('%s stays as it is', (_name, text) => {
  // In the generated rows Markdown begins at place 7, so the head is "<div>" and an empty line.
  // Its div is still open there, and isSimpleHtml refuses it.
  expect(normalizeIncomingBody(text)).toBe(text);
});

test('Markdown behind old HTML stays as it was written', () => {
  const markdown = 'Some *Markdown*\n\n\n<p>and <b>more</b></p>\n';
  // The empty line inside the code must not count as the start of Markdown: "c" stands in an open
  // pre, which isMarkdown skips.
  expect(normalizeIncomingBody(`<p>A</p>\n\n<pre><code>b\n\nc</code></pre>\n\n${markdown}`)).toBe(
    `A\n\n\`\`\`\nb\n\nc\n\`\`\`\n\n${markdown}`,
  );
  // The head converts to nothing and is filtered out, so no empty lines are left before the
  // Markdown.
  expect(normalizeIncomingBody(`<p><br></p>\n\n${markdown}`)).toBe(markdown);
  // An address in angle brackets looks like a tag, so ADDRESS has to be tested before the check
  // for a leading "<".
  expect(normalizeIncomingBody('<p>A</p>\n\n<https://a.org>')).toBe('A\n\n<https://a.org>');
});

test.each(['parentNode', 'nodeName', 'firstChild', 'body', 'querySelector', 'removeAttribute'])(
  'a field named %s is a field like any other',
  (name) => {
    // A form offers its fields as properties under their names, and a document its named images,
    // ahead of the built-in ones. Code that reads such a property directly would get the field or
    // the image instead.
    const fields = `<form><input name=${name}><p>A <b>b</b></p></form><img id=${name} name=${name} src="c.png">`;
    expect(normalizeIncomingBody(`<div>${fields}</div>`)).toBe('A **b**\n\n![](c.png)');
  },
);

test('what an empty note was saved as is empty', () => {
  expect(['', '<br>\n\n   <BR />  \n', '\n```js\n \n```\n'].map(normalizeIncomingBody)).toEqual(['', '', '']);
  // Four blanks before "<br>" make it a line of code in Markdown, so this note isn't empty.
  expect(['<br>\na', '    <br>', '```\na\n```'].filter((text) => normalizeIncomingBody(text) === '')).toEqual([]);
});

test('HTML from start to end is known, a table included', () => {
  expect(['<p>A</p>\n\n<p>B</p>', '<table><tr><td>A</td></tr></table>'].every(isWholeHtmlOrTable)).toBe(true);
  // Three reasons for a no: Markdown behind the HTML, a layout of the editor's own, and text
  // before the first tag.
  expect(['<p>A</p>\n\nB', '<div data-align="right">A</div>', 'A <p>B</p>'].some(isWholeHtmlOrTable)).toBe(false);
});
