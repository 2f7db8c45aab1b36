import { expect, test } from 'vitest';
import { webFetchResult } from './page-text';

const read = (raw: string, { contentType = 'text/html; charset=utf-8', maxChars = 1_000 } = {}) => {
  const page = { finalUrl: 'https://a.example/b/c', status: 200, contentType, raw, truncatedByBytes: false };
  return webFetchResult(new URL('https://a.example'), page, maxChars);
};

test('a page gives its text, and the pictures that may be shown', () => {
  const { title, text, images } = read(`<title> Beans </title>
    <meta property="og:image" content="/cover.png"><meta property="og:title" content="All
    about beans"><style>p {}</style><h1>Beans</h1><p>want <b>sun</b>.</p><ul><li>and<li>rain</ul>
    <script>steal()</script><template>no</template>
    <img src="dot.png" width="1"><img src="http://a.example/plain.png"><img src="https://ana:1@a.example/x.png">
    <img src="small.png" srcset="small.png 1x, large.png 2x" alt=" A  bean "><img src="/cover.png">
    ${Array.from({ length: 12 }, (_, index) => `<img data-src="${index}.png" src="data:,">`).join('')}`);
  expect([title, text]).toEqual(['Beans', 'Beans\nwant sun.\nand\nrain']);
  expect(images).toHaveLength(11);
  expect(images.slice(0, 3)).toEqual([
    { src: 'https://a.example/cover.png', alt: 'All about beans' },
    { src: 'https://a.example/b/large.png', alt: 'A bean' },
    { src: 'https://a.example/b/0.png', alt: '' },
  ]);
});

test('other texts come as they are, cut to their length, and documents are refused', () => {
  const json = read('{"beans":   3}\n\n\n\n', { contentType: 'application/ld+json', maxChars: 8 });
  expect(json).toMatchObject({ text: '{"beans"', chars: 8, truncated: true, title: null, images: [] });
  expect(() => read('%PDF', { contentType: 'application/pdf' })).toThrow('web.fetch cannot extract "application/pdf"');
});
