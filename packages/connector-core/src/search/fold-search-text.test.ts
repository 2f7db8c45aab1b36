/*
 * Checks that folding drops capitals and accents, but keeps ñ even where its tilde comes as a
 * character of its own.
 */
import { expect, test } from 'vitest';
import { foldSearchText } from './fold-search-text';

test.each([
  ['Shopping LIST', 'shopping list'],
  ['Canción', 'cancion'],
  ['ÁRBOL', 'arbol'],
  ['España', 'españa'],
  ['MAN\u0303ANA, pingu\u0308ino', 'mañana, pinguino'],
  ['Việt Nam', 'viet nam'],
  ['İzmir 한국어', 'izmir 한국어'],
])('%s is searched as %s', (text, folded) => {
  expect(foldSearchText(text)).toBe(folded);
});
