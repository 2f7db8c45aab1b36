/*
 * Checks which addresses are found in HTML, in Markdown and in nested values, and which of them
 * count as external. The finders report through a callback, so a small helper collects their calls
 * in order, together with the flag that tells Markdown images from HTML. The remaining cases cover
 * the decoding of entities and the listing of images with their positions and surroundings.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  collectExternalAssetReferences,
  decodeHtmlEntities,
  forEachHtmlAssetReference,
  forEachMarkdownAssetReference,
  isInternalAssetReference,
} from './asset-references';
import { extractMarkdownImages } from './markdown-images';

afterEach(() => vi.unstubAllEnvs());

function reported(forEach: typeof forEachHtmlAssetReference, text: string): [string, boolean][] {
  const found: [string, boolean][] = [];
  forEach(text, (url, isMarkdownImage) => found.push([url, isMarkdownImage]));
  return found;
}

// Addresses of plain links and tags quoted inside an attribute value are left out, while an image
// within an HTML comment is still reported.
test.each([
  ['<img srcset="a.png 1x, b.png 2x"><a href="no">', ['a.png', 'b.png']],
  ['<svg><use xlink:href=c.svg /></svg><a xlink:href="no">', ['c.svg']],
  [`<p title="<img src='no'>" style="background:url('d.png'), URL( e.png )">`, ['d.png', 'e.png']],
  ['<img alt="x"src=https&colon;//f/g.png>', ['https://f/g.png']],
  ['<video poster=h.png><td BACKGROUND="i.png"><object data=o><!-- <img src="j"> -->', ['h.png', 'i.png', 'o', 'j']],
  ['<link rel=stylesheet href=k.css><style>@import "l.css"; a { b: url(m.png) }</style>', ['k.css', 'l.css', 'm.png']],
])('%s loads %j', (html, urls) => {
  expect(reported(forEachHtmlAssetReference, html)).toEqual(urls.map((url) => [url, false]));
});

test('Markdown loads its images, also those that a definition names', () => {
  // The first definition of "r" wins, and it is reported last because references are resolved only
  // after the whole tree was walked.
  const text = '![a][r] ![b](b.png) ![c][nobody] [d](no) `![e](no)`\n\n<img src="f.png">\n\n[r]: pics/x.png\n[r]: no';
  expect(reported(forEachMarkdownAssetReference, text)).toEqual([
    ['b.png', true],
    ['f.png', false],
    ['pics/x.png', true],
  ]);
});

test('tells what leaves the note and the storage', () => {
  // Stored files are recognised by comparing protocol, host and path with the backend's address,
  // so one must be set.
  vi.stubEnv('VITE_BACKEND_URL', 'https://backend.example');
  const inside = [
    'data:image/png;base64,x',
    'blob:x',
    'qv-vault://a.png',
    'quenvarlis-media://x',
    'image:1',
    'img/x.png',
    'https://backend.example/api/storage/x',
  ];
  // Browsers read a backslash like a slash here, hosts must match whole, and "image:" needs a
  // digit behind it.
  const outside = [
    '//evil.example/x',
    '\\/evil.example',
    'C:\\img.png',
    'https://backend.example/api/other',
    'https://backend.example.evil.example/api/storage/x',
    'http://backend.example/api/storage/x',
    'image:x',
  ];
  for (const isImage of [true, false]) {
    expect(inside.filter((url) => !isInternalAssetReference(url, isImage))).toEqual([]);
    expect(outside.filter((url) => isInternalAssetReference(url, isImage))).toEqual([]);
  }
  // In HTML a remaining "&" may be an entity that wasn't decoded, so the same relative address
  // counts as external there.
  expect([true, false].map((isImage) => isInternalAssetReference('page?x=1&y=2', isImage))).toEqual([true, false]);

  const nested = (depth: number): unknown => (depth === 0 ? '![](https://deep.example)' : [nested(depth - 1)]);
  // Cleaning removes the line break and the outer blanks, so both texts under "a" give one
  // address, listed once.
  const value = { a: ['<img src=" ht\ntps://a.example ">', '![](https://a.example)', 5], b: nested(6), c: nested(8) };
  expect(collectExternalAssetReferences(value)).toEqual(['https://a.example', 'https://deep.example']);
});

test('references are read as loosely as browsers do, and unknown ones stay', () => {
  // A missing semicolon and capitals are accepted; unknown names and code points outside 1 to
  // 0x10ffff stay as written.
  expect(decodeHtmlEntities('&#x3A;&#58;&colon&SOL; &constructor; &#0; &#x110000;')).toBe(
    ':::/ &constructor; &#0; &#x110000;',
  );
});

test('lists images in their order, with what stands around them', () => {
  // The second image starts at 31: 21 characters of the first, two blanks, then "one", a line
  // break, "two" and a blank. Entries that aren't listed use up no order number.
  const text = `![ a ](x_(1).png "T")  one\ntwo <img alt='b' src="y.png"> ![c](x y.png) <img src=z.png> ![](w)`;
  expect(extractMarkdownImages(text)).toEqual([
    {
      order: 1,
      start: 0,
      src: 'x_(1).png',
      alt: 'a',
      title: 'T',
      markdown: '![ a ](x_(1).png "T")',
      nearbyText: expect.stringMatching(/^one two <img/),
    },
    {
      order: 2,
      start: 31,
      src: 'y.png',
      alt: 'b',
      title: '',
      markdown: `<img alt='b' src="y.png">`,
      nearbyText: expect.stringContaining('one two … ![c]'),
    },
    expect.objectContaining({ order: 3, src: 'w' }),
  ]);
  // None of these 100,000 openings is ever closed, so a scan that started over at each one would
  // reread the rest every time.
  expect(extractMarkdownImages('!['.repeat(50_000) + '![a]('.repeat(50_000))).toEqual([]);
});
