/*
 * Checks that an entity survives the way into a link target and back, and that malformed targets
 * give null instead of an error.
 */
import { expect, test } from 'vitest';
import { entityWikiTarget, entityWikiToken, parseEntityWikiTarget } from './note-links';

test('a link names its entity by id and keeps brackets in its title', () => {
  // The colon, slash, brackets and bar in this id would break the link if they weren't encoded.
  const entity = { entityType: 'note', entityId: 'vault:a b/[1]|ñ.md' } as const;
  expect(entityWikiToken(entity, 'Plan [B] \\o/')).toBe(
    '[[quenvarlis:note:vault%3Aa%20b%2F%5B1%5D%7C%C3%B1.md|Plan \\[B\\] \\\\o/]]',
  );
  expect(parseEntityWikiTarget(entityWikiTarget(entity))).toEqual(entity);
});

test('a target that names no entity is none', () => {
  // They fail in turn on the prefix, an empty id, a missing colon, an empty type, an unknown type
  // and an encoding that can't be decoded.
  const targets = [
    'Plan',
    'quenvarlis:note:',
    'quenvarlis:note',
    'quenvarlis::1',
    'quenvarlis:folder:1',
    'quenvarlis:note:%',
  ];
  expect(targets.filter((target) => parseEntityWikiTarget(target) !== null)).toEqual([]);
});
