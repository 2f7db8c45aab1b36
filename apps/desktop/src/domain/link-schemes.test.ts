/*
 * Runs lists of addresses through both link checks and compares what each lets through with what
 * it must refuse.
 */
import { expect, test } from 'vitest';
import { isExternalLink, isSafeLinkHref } from './link-schemes';

test('only known schemes become live, however an address is dressed up', () => {
  const safe = ['HTTPS://a.org', 'mailto:a@b.org', 'tel:+34600', 'qv-vault:a.md', '#part', '../notes/a:b.md', ''];
  const unsafe = [
    'javascript:x',
    '  JavaScript:x',
    'java\tscr\nipt:x',
    '\u0001data:text/html,x',
    'file:///etc/hosts',
    null,
    7,
  ];
  // Filtering leaves the offenders themselves in the failure. The path '../notes/a:b.md' passes
  // because it begins with a dot, so its colon ends no scheme.
  expect(safe.filter((href) => !isSafeLinkHref(href))).toEqual([]);
  expect(unsafe.filter(isSafeLinkHref)).toEqual([]);
});

test('the system gets complete addresses only', () => {
  expect(['https://a.org', 'MAILTO:a@b.org', 'tel:112'].every(isExternalLink)).toBe(true);
  expect(['quenvarlis://ref/v1/x', 'file:///x', ' javascript:x', 'a.org', '#part'].some(isExternalLink)).toBe(false);
});
