import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { isPrivateHost } from './private-hosts';
import { nextRedirectUrl, parseWebFetchUrl } from './web-address';
import { fetchPageDirect } from './web-fetch';
import { filterByRecency, publishedDateOf } from './web-search';

test('whatever isn’t clearly public is private', () => {
  const hosts = {
    private:
      'localhost LOCALHOST. home.arpa printer nas.lan a.internal x.localhost 10.1.2.3 127.0.0.1 172.31.0.1 100.64.0.1 169.254.169.254 192.168.0.1 0.0.0.0 198.19.0.1 224.0.0.1 255.255.255.255 1.2.3 999.1.1.1 [::1] :: fc00::1 fe80::1%eth0 ::ffff:192.168.1.1 [::ffff:c0a8:101] 64:ff9b::10.0.0.1 2002:7f00:1::1 2001:db8::1 2001::1 1:2:3 ::1::2 12345::1',
    public:
      '8.8.8.8 172.32.0.1 100.128.0.1 2a00::1 [2606:4700::1111] ::ffff:8.8.8.8 64:ff9b::808:808 example.org mylan.example',
  };
  const isPrivate = (list: string) => list.split(' ').filter(isPrivateHost);
  expect(isPrivate(hosts.private)).toEqual(hosts.private.split(' '));
  expect(isPrivate(hosts.public)).toEqual([]);
  expect(isPrivateHost(' ')).toBe(true);
});

test('an address is checked in the form in which it would be opened', () => {
  const refusal = (address: string) => {
    try {
      return parseWebFetchUrl(address).href;
    } catch (failure) {
      return (failure as Error).message;
    }
  };
  for (const house of [
    'http://127.1',
    'http://2130706433',
    'http://0177.0.0.1',
    'http://１２７.0.0.1',
    'http://a@10.0.0.1',
    'http://localhost%2e/',
  ]) {
    expect(refusal(house), house).toMatch(/so it was not opened/);
  }
  expect(refusal(' https://example.org/a b ')).toBe('https://example.org/a%20b');
  expect(refusal('ftp://example.org')).toBe('web.fetch only supports http(s) URLs, got protocol "ftp:".');
  expect(refusal('')).toBe('web.fetch needs an absolute http(s) URL, got: (empty)');
  expect(nextRedirectUrl('https://example.org/a/b', '../c').href).toBe('https://example.org/c');
  expect(() => nextRedirectUrl('https://example.org', '//10.0.0.1/x')).toThrow('so it was not opened');
  expect(() => nextRedirectUrl('https://example.org', null)).toThrow('without a Location');
});

let server: Server | undefined;
afterEach(() => void server?.close());

/** What is asked of the sites of the world comes to this server. */
async function serve(answer: (path: string) => { status: number; location?: string; body?: string | Uint8Array }) {
  const asked: string[] = [];
  server = createServer(({ url = '' }, response) => {
    const { status, location, body } = answer(url);
    response.writeHead(status, { 'content-type': 'text/plain', ...(location && { location }) }).end(body);
  });
  await new Promise<void>((ready) => server?.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  const send = globalThis.fetch;
  vi.stubGlobal('fetch', async (url: URL, init: RequestInit) => {
    asked.push(url.href);
    return send(`http://127.0.0.1:${port}${url.pathname}`, init);
  });
  return asked;
}

test('five redirects are followed, each of them checked, and a long page is cut', async () => {
  const asked = await serve((path) => {
    const left = Number(path.slice(1));
    if (path === '/house') return { status: 302, location: 'http://192.168.1.1/' };
    if (path === '/long') return { status: 200, body: new Uint8Array(3_000_000).fill(65) };
    return left > 0 ? { status: 301, location: `/${left - 1}` } : { status: 200, body: 'There.' };
  });
  const load = (path: string, signal?: AbortSignal) => fetchPageDirect(new URL(path, 'https://example.org'), signal);
  expect(await load('/5')).toMatchObject({ raw: 'There.', contentType: 'text/plain', truncatedByBytes: false });
  await expect(load('/6')).rejects.toThrow('web.fetch exceeded 5 redirects at example.org.');
  await expect(load('/house')).rejects.toThrow('so it was not opened');
  expect(asked.filter((url) => !url.startsWith('https://example.org/'))).toEqual([]);
  const long = await load('/long');
  expect([long.truncatedByBytes, long.raw.length <= 2_000_000, long.raw.length > 1_000_000]).toEqual([
    true,
    true,
    true,
  ]);
  await expect(load('/5', AbortSignal.abort())).rejects.toThrow('web.fetch cancelled for example.org.');
});

test('what is older than the week is counted, and what has no date comes last', () => {
  const result = (title: string, publishedDate: string | null) => ({ title, url: '', snippet: '', publishedDate });
  const all = [
    result('none', null),
    result('monday', '2027-01-04'),
    result('sunday', '2027-01-03'),
    result('today', '2027-01-11'),
  ];
  const { results, staleDropped } = filterByRecency(all, 'week', '2027-01-11');
  expect([results.map(({ title }) => title), staleDropped]).toEqual([['today', 'monday', 'none'], 1]);
  const dates = [
    publishedDateOf('Published 2026-05-01T10:00', ''),
    publishedDateOf('last spring', 'https://example.org/2026/5/1/beans'),
    publishedDateOf('', 'https://example.org/news/2026-05-1'),
    publishedDateOf('2026-02-31', ''),
    publishedDateOf('1999-01-01', 'https://example.org/2026/13/01/'),
  ];
  expect(dates).toEqual(['2026-05-01', '2026-05-01', '2026-05-01', null, null]);
});
