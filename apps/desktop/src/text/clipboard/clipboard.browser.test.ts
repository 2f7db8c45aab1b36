/*
 * Checks a copy from end to end: markdown is parsed into a note, the whole note is serialized as a
 * selection, and the HTML, plain text and RTF that come out are compared with what other programs
 * should get. Flattening, sanitizing and both text writers are thus tested together through one
 * helper. Plain text and RTF are compared as whole strings, so a changed blank or line break on
 * that path shows up here.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { expect, test } from 'vitest';
import { closedSlice } from './slice-store';
import { serializeSelectionForClipboard } from './portable-clipboard';

const { parse } = await noteMarkdown();

/** The whole note as it is copied. */
function copied(markdown: string) {
  const document = parse(markdown);
  return serializeSelectionForClipboard(closedSlice(document), document.type.schema);
}

/**
 * The section that opens in the third entry closes in the fifth, so that both turns stand inside
 * it. The entries can't be reordered freely.
 */
const OWN_BLOCKS = [
  '> [!warning] Careful\n> with [[Other note|this note]] and `[[code]]`',
  '<details class="qv-toggle" data-quenvarlis-block="toggle">\n\nAlways seen\n\nFolded away\n\n</details>',
  '<section class="qv-transcription-block" data-label="Monday &amp; more">',
  '<div class="qv-turn" data-name="speaker 2" data-time="1:05" data-ord="2">\n\nHello\n\n</div>',
  '<div class="qv-turn" data-name="Ana">\n\n你好\n\n</div>\n\n</section>',
  '<!-- secret -->',
  '| Name | **Amount** |\n|---|--:|\n| a | 1 |',
].join('\n\n');

test('callouts, toggles, transcripts and tables leave as ordinary HTML that reads as they did', () => {
  const { html, text, internal } = copied(OWN_BLOCKS);
  expect(html).not.toMatch(/qv-|class=|data-(?!quenvarlis-clipboard)|<aside|<details|secret/);
  expect(html).toContain(`<div data-quenvarlis-clipboard="${internal}"><blockquote><p>Careful`);
  expect(html).toContain(
    '<section><p><strong>Monday &amp; more</strong></p><div><p><strong>Speaker 2</strong> (1:05)</p><p>Hello</p></div>',
  );
  expect(html).toMatch(/<table><tbody><tr><th[^>]*><p>Name<\/p><\/th>/);
  // Ana has no time, so no brackets follow her name. The link in code keeps its double brackets,
  // while the one in the text becomes its label.
  expect(text).toBe(
    [
      'Careful\n\nwith this note and [[code]]',
      'Always seen\n\nFolded away',
      'Monday & more\n\nSpeaker 2 (1:05)\n\nHello\n\nAna\n\n你好',
      'Name\tAmount\na\t1',
    ].join('\n\n'),
  );
});

test('lists keep their signs, and code its indentation', () => {
  const list = '3. three\n4. four\n   - [x] done\n   - [ ] open\n\n     more';
  const code = '```py\nif a:\n    b()\n\n\n\tc()\n```';
  // The three line breaks in the code survive, though `tidyText` folds as many to two elsewhere.
  // `more` is a second paragraph two lists deep, hence four blanks.
  expect(copied(`${list}\n\n${code}\n\none\\\ntwo`).text).toBe(
    '3. three\n4. four\n  - [x] done\n  - [ ] open\n    more\n\nif a:\n    b()\n\n\n\tc()\n\none\ntwo',
  );
});

test('nothing that leaves can run, and an image that nobody else can load is named', () => {
  const { html, text } = copied(
    '![](https://a.example/cat%20one.png?x=1) ![](blob:x/dog.png) ![Sun](qv-vault://s.png) ![](data:image/svg+xml;base64,x)\n\n' +
      '[script](quenvarlis:x) [mail](mailto:a@b.example)\n\n<span style="color:red">red</span>',
  );
  expect(html.match(/src="[^"]*"|href="[^"]*"/g)).toEqual([
    'src="https://a.example/cat%20one.png?x=1"',
    'href="mailto:a@b.example"',
  ]);
  expect(html).toContain('style="color: red;"');
  // The first image stays in the HTML, but plain text names it by its file, just like those that
  // were replaced.
  expect(text).toBe('cat one.png\n\ndog.png\n\nSun\n\nImage\n\nscript mail\n\nred');
});

test('RTF holds all letters and formats, and each paragraph ends once', () => {
  const { rtf } = copied(
    '# Título\n\n**bold** *it* ~~no~~ {a\\b} 😀 你\n\n- one\n  - two\n\n> quote\n\n[a"b](https://a.example/"x)\n\n| a | b |\n|-|-|\n| c | d |\n\n```\nx\n  y\n```',
  );
  // The emoji is two units, 55357 and 56832; both exceed 32767, so 65536 is taken off, which gives
  // -10179 and -8704. The inner list ends its own paragraph, and the item around it adds no second
  // `\par`.
  expect(rtf).toBe(
    '{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0 Arial;}{\\f1 Courier New;}}\\uc1 ' +
      '{\\pard\\b\\fs40 T\\u237?tulo\\par}' +
      '{\\b bold} {\\i it} {\\strike no} \\{a\\\\b\\} \\u-10179?\\u-8704? \\u20320?\\par ' +
      '- one\\par {\\pard\\li360 - two\\par }' +
      '{\\pard\\li720 quote\\par }' +
      '{\\field{\\*\\fldinst HYPERLINK "https://a.example/\\\\"x"}{\\fldrslt a"b}}\\par ' +
      'a\\tab b\\par c\\tab d\\par ' +
      '{\\pard\\f1 x\\line   y\\par}}',
  );
});
