/*
 * Pins how wiki links are read, alone and within a text: where one closes, what counts as its
 * target, and which label results.
 */
import { expect, test } from 'vitest';
import { findWikiLinks, parseWikiLinkSource } from './wiki-links';

test.each([
  ['[[Note#Heading]]', 'Note', 'Note#Heading'],
  ['[[Note|]]', 'Note', 'Note|'],
  ['[[Note\\|Alias]]', 'Note', 'Alias'],
  ['[[quenvarlis:note:1|a [b] c]]', 'quenvarlis:note:1', 'a [b] c'],
  ['[[quenvarlis:note:1|a\\]b]]', 'quenvarlis:note:1', 'a]b'],
])('%s is one link', (source, target, label) => {
  expect(parseWikiLinkSource(source)).toEqual({ source, target, label });
});

test.each(['[[a]b]]', '\\[[Note]]', '[[Note\n]]', '[[ |x]]', '[[#heading]]'])('%j holds no link', (text) => {
  expect(findWikiLinks(text)).toEqual([]);
});

test('a canonical link that never closes leaves the next link alone', () => {
  const text = 'See [[quenvarlis:note:1|x [[y|z]]!';
  // The inner [[ at 26 ends the first link without a close, and the search goes on one character
  // behind its start.
  expect(findWikiLinks(text)).toEqual([
    { from: 26, to: 33, inner: 'y|z', target: 'y', label: 'z', labelFrom: 30, labelTo: 31 },
  ]);
});
