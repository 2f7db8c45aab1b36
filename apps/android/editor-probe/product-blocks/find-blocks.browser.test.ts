/*
 * Checks on plain strings, without an editor, where a desktop block begins and ends and how its
 * HTML becomes text that can be edited. The first tables pair a body with the blocks expected in
 * it, or with none. The timed cases guard the regular expressions against input that would make
 * them read the same stretch again and again.
 */
import { expect, test } from 'vitest';
import { findDesktopBlocks, toEditableBlockSource } from './index';

const kinds = (body: string) => findDesktopBlocks(body).map(({ kind, raw }) => [kind, raw]);

// A tag inside a quoted value, in code or behind a backslash doesn't count towards the closing
// tag. Without a closing tag the block takes the rest of the note, while a void element such as
// `img` ends with its own tag.
test.each<[string, string, string]>([
  [
    '<DIV class="a qv-processing-block"><div>b</div></DIV> c',
    'processing',
    '<DIV class="a qv-processing-block"><div>b</div></DIV>',
  ],
  [
    'x\n   <p data-quenvarlis-block=\'new\' title="</p>">b</p>',
    'new',
    '<p data-quenvarlis-block=\'new\' title="</p>">b</p>',
  ],
  ['<div data-qv-collapsed="true">\n\n# a\n\n</div>', 'heading', '<div data-qv-collapsed="true">\n\n# a\n\n</div>'],
  [
    '<aside class="qv-callout">\n\n`<aside>`\n\n</aside>\n',
    'callout',
    '<aside class="qv-callout">\n\n`<aside>`\n\n</aside>',
  ],
  ...[
    'use a \\<details> here',
    '`` <details> ` ``',
    '```\n</details>\n```',
    '~~~\n</details>\n\n~~~',
    '~~~\r\n</details>\r\n~~~\r',
    '```\nnever closed',
    '<!-- a',
  ].map((text) => {
    // The text below has backticks of its own, which an unfinished fence inside the block must not
    // take for its end.
    const toggle = `<details class="qv-toggle">\n\n${text}\n\n</details>`;
    return [`${toggle}\n\nbelow \`it\``, 'toggle', toggle] satisfies [string, string, string];
  }),
  ['<aside class="qv-callout">\n\nrest\n', 'callout', '<aside class="qv-callout">\n\nrest\n'],
  ['<img class="qv-attachment">\n\nrest\n', 'attachment', '<img class="qv-attachment">'],
])('%j holds a block', (body, kind, raw) => {
  expect(kinds(body)).toEqual([[kind, raw]]);
});

// Two tildes don't close a fence of three, so that one hides everything behind it. In the last
// case the kind has no quotes and is therefore not read, and the class `mine` stands for no kind.
test.each([
  '~~~\n<div data-quenvarlis-block="x"></div>\n~~\n',
  '    <div data-quenvarlis-block="x"></div>',
  'text <div data-quenvarlis-block="x"></div>',
  '<!--\n<div data-quenvarlis-block="x"></div>\n-->',
  '<div data-quenvarlis-block=x class="mine"></div>',
])('%j holds none', (body) => {
  expect(kinds(body)).toEqual([]);
});

test.each([
  ['an attribute', `<div ${'a'.repeat(100_000)}>`],
  ['comments without an end', `<div class="qv-toggle">\n${'<!--'.repeat(25_000)}`],
  ['tags without an end', `<div class="qv-toggle">\n${'<div '.repeat(20_000)}`],
  ['quotes without an end', "<div \"\n'<div '\n".repeat(6_000)],
  ['fences', `<div class="qv-toggle">\n${'~~~\n```\n'.repeat(12_000)}`],
  ['backticks', `<div class="qv-toggle">\n${'` `` '.repeat(20_000)}`],
])('%s: a long text is searched at once', (_name, body) => {
  const start = performance.now();
  findDesktopBlocks(body);
  expect(performance.now() - start).toBeLessThan(2_000);
});

// Only a transcript's heading moves into a label; a callout keeps its own as HTML. The indent
// before the second paragraph has to go, or Markdown would read the line as code.
test.each([
  [
    '<section class="qv-transcription-block"><h3>A "b"</h3><div class="qv-transcription-body"><div class="qv-turn" data-name="Ana"><p>Hi<br>you &lt;b&gt;</p>\n    <p>there</p></div></div></section>',
    '<section class="qv-transcription-block" data-label="A &quot;b&quot;">\n\n<div class="qv-turn" data-name="Ana">\n\nHi\nyou &lt;b&gt;\n\n\nthere\n\n</div>\n\n</section>',
  ],
  ['<aside class="qv-callout"><h3>T</h3><p>x</p></aside>', '<aside class="qv-callout">\n\n<h3>T</h3>\n\nx\n\n</aside>'],
])('text in HTML becomes Markdown between tags', (raw, editable) => {
  expect(toEditableBlockSource(raw)).toBe(editable);
});

// The empty line behind the inner tag marks its content as Markdown. Parsed as HTML, `a<b` would
// begin a tag and the `&` would come back escaped.
test('Markdown between tags stays as it is', () => {
  const raw =
    '<section class="qv-transcription-block">\n\n<div class="qv-turn">\n\n> `a<b` & c\n\n</div>\n\n</section>';
  expect(toEditableBlockSource(raw)).toBe(raw);
});
