/*
 * Formats links and parses them back, then feeds the parser texts that each break a rule and must
 * give null, not an exception. Splitting a bookmark's id is tested apart from links.
 */
import { expect, test } from 'vitest';
import {
  formatInternalReference,
  type InternalReference,
  parseBookmarkReferenceId,
  parseInternalReference,
} from './internal-references';

const PREFIX = 'quenvarlis://ref/v1/';

test.each<InternalReference>([
  { kind: 'note', id: 'vault:garden/plan 1.md?#~%' },
  { kind: 'module-view', id: 'tasks:inbox' },
  { kind: 'vault-folder', vaultId: 'vlt_1', folderId: 'vaultdir:a/b' },
])('a link to $kind leads there again', (reference) => {
  expect(parseInternalReference(formatInternalReference(reference))).toEqual(reference);
});

// `note/a/` fails because its empty second id decodes to null, not undefined. The 700 escapes make
// 2,100 characters, over the limit of 2,048 before anything is decoded.
test.each([
  'https://example.org/note/a',
  PREFIX,
  `${PREFIX}note`,
  `${PREFIX}note/`,
  `${PREFIX}note/a/b`,
  `${PREFIX}note/a/`,
  `${PREFIX}task/a`,
  `${PREFIX}toString/a`,
  `${PREFIX}vault-folder/a`,
  `${PREFIX}vault-folder/a/b/c`,
  `${PREFIX}note/a?b`,
  `${PREFIX}note/a#b`,
  `${PREFIX}note/%0A`,
  `${PREFIX}note/%E0%A4`,
  `${PREFIX}note/${'a'.repeat(513)}`,
  `${PREFIX}note/${'%61'.repeat(700)}`,
])('%s leads nowhere', (text) => {
  expect(parseInternalReference(text)).toBeNull();
});

test('a bookmark is found by the last tilde of its id', () => {
  expect(parseBookmarkReferenceId('a~b~c')).toEqual({ noteId: 'a~b', bookmarkId: 'c' });
  // Both sides of the tilde need at least one character.
  expect(['abc', '~abc', 'abc~'].map(parseBookmarkReferenceId)).toEqual([null, null, null]);
});
