/*
 * Checks how addresses in Markdown are found and replaced. One intricate note is rewritten whole
 * and compared with a plain string replacement, smaller texts cover the rewrite options, and
 * random addresses are written and then read back through the same finder.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { parseMarkdownTree } from './markdown-tree';
import { findMarkdownUrlRefs, rewriteMarkdownUrls } from './url-refs';

/** Each address that is to change begins with "old"; nothing else does. */
const README = `\uFEFF# Project ![logo](old/logo.png "A \\"title\\"") \r
\r
[![build](old/build.svg)](old/build) and ![b](<old/my file.png>), [c]( old/c_(1).html 'x' )
<p align="center"><img alt='src="no.png"' src="old/a.png?x=1&amp;y=2" width=3><a href='old/d'>d</a></p>

![shot][Shot] ![shot][] [text][page] [unused]: no.png <https://no.example> https://no.example
| a | b |
|---|---|
| ![x\\|y](old/t.png) | \`![no](no.png)\` |

> ![quoted](
> old/quoted.png)

\`\`\`md
![no](no.png) <img src="no.png">
\`\`\`

    [no]: no.png
\\![no]\\(no.png) \`[no](no.png)\` \`\`<img src="no.png">\`\`

[shot]: <old/shot.png>  "Shot"
[page]:
  old/page
[nobody]: no.png
[shot]: no-second.png
`;

test('the addresses of a strange note change, and not one byte else', () => {
  const references = findMarkdownUrlRefs(README);
  expect(references.map(({ start, end }) => README.slice(start, end))).toEqual(references.map(({ raw }) => raw));
  // The second definition of shot is found too, since a use counts for each definition of that
  // name, while the unused nobody is not.
  expect(references.filter(({ url }) => !url.startsWith('old'))).toMatchObject([{ url: 'no-second.png' }]);

  const urls = new Map(
    references.filter(({ url }) => url.startsWith('old')).map(({ url }) => [url, `new${url.slice(3)}`]),
  );
  const expected = README.replaceAll('old/', 'new/');
  expect(rewriteMarkdownUrls(README, urls)).toBe(expected);
  // Here no.png stands only in code, in escaped or plain text, in another attribute's value and in
  // an unused definition.
  expect(rewriteMarkdownUrls(README, new Map([['no.png', 'changed']]))).toBe(README);
});

test('an image gets its own address where a link uses the same definition', () => {
  const text = '![*a*\\] b][r] ![r] ![R][] [r] [l](a.png) ![i](a.png)\n\n[r]: a.png "T &amp; \\"U\\""\n';
  // Built from the parsed title, so the character reference becomes a bare ampersand, and the
  // quotes get their backslashes again.
  const title = '"T & \\"U\\""';
  expect(rewriteMarkdownUrls(text, new Map([['a.png', 'data:x']]), { inlineReferenceImages: true })).toBe(
    `![*a*\\] b](data:x ${title}) ![r](data:x ${title}) ![R](data:x ${title}) [r] [l](a.png) ![i](data:x)\n\n` +
      '[r]: a.png "T &amp; \\"U\\""\n',
  );
});

test('angle brackets stay, or go where nothing needs them', () => {
  const text = '![a](<b c.png>) ![d](e.png)';
  // The key b%20c.png matches the written b c.png, because a lookup that fails is tried again with
  // the encoded address.
  const rewrite = (url: string, bareAngleUrls: boolean) =>
    rewriteMarkdownUrls(
      text,
      new Map([
        ['b%20c.png', url],
        ['e.png', url],
      ]),
      { bareAngleUrls },
    );
  expect(rewrite('f.png', false)).toBe('![a](<f.png>) ![d](f.png)');
  expect(rewrite('f.png', true)).toBe('![a](f.png) ![d](f.png)');
  // The blank and the unpaired parenthesis force angle brackets, even where none stood before.
  expect(rewrite('f (1.png', true)).toBe('![a](<f (1.png>) ![d](<f (1.png>)');
});

test('any new address reads back as it is', () => {
  // An empty address would count as none and leave the old one in place.
  const url = fc
    .string({ unit: fc.constantFrom(...'ab \\<>()"\'&;#1[]*_%é'.split('')), minLength: 1 })
    .filter((text) => text.trim() === text);
  fc.assert(
    fc.property(url, (address) => {
      const written = rewriteMarkdownUrls('[a](b) <img src="b">\n\n[c]\n\n[c]: b', new Map([['b', address]]));
      expect(findMarkdownUrlRefs(written).map((reference) => reference.url)).toEqual([address, address, address]);
      // Equal addresses alone wouldn't show that the blocks around them kept their kinds and
      // order.
      expect(parseMarkdownTree(written).children.map(({ type }) => type)).toEqual([
        'paragraph',
        'paragraph',
        'definition',
      ]);
    }),
    { seed: 1 },
  );
});
