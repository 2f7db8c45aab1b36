/*
 * Holds toMediaProxyUrl to two tables: addresses with their exact results, and spellings of the
 * page's own journal path that must all come back empty.
 */
import { expect, test } from 'vitest';
import { toMediaProxyUrl } from './media-url';

test('pictures come from the web through the app, from beside the page, and never from the journal', () => {
  const { host, origin } = location;
  // Journal addresses pass unchanged on another host or below another folder.
  const shown = [
    ['HTTPS://x.org/a b.png', '/media?u=HTTPS%3A%2F%2Fx.org%2Fa%20b.png'],
    ...['http://x.org/journal/a.png', '/media?u=a', 'journal.png', '/notes/journal/a.png', 'data:,x', '100%.png'].map(
      (url) => [url, url],
    ),
  ];
  expect(shown.map(([url = '']) => [url, toMediaProxyUrl(url)])).toEqual(shown);

  // `/a%2f%2e.%2fjournal/` decodes to `/a/../journal/`, which only a second parse turns into
  // `/journal/`.
  const refused = [
    '/journal/',
    ' /\tJournal/',
    '/./journal/',
    '/a/../journal/',
    '/.//journal/',
    '\\journal\\',
    '/%6aournal/',
    '/a%2f%2e.%2fjournal/',
    `//${host}/journal/`,
    `${origin}/journal/`,
    `https://${host}/journal/`,
  ];
  expect(refused.map((path) => toMediaProxyUrl(`${path}append?message=x`)).join('')).toBe('');
});
