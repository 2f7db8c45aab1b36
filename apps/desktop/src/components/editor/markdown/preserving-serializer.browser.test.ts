import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

const MIXED = `Title
=====

+ one
+ two  ~gone~

1) first
2) second

A [link][ref] and a note[^1].

| a |b|
|---|:-:|
| 1 | 2 |

[ref]: https://example.org/a_b  "T"

* * *

Some *stars* and _lines_ & R&D\\
next

[^1]: The note.


last   
`;

test('an opened note is what it was, and an edit changes its own block alone', async () => {
  const note = await openNote(MIXED);
  expect(note.text()).toBe(MIXED);
  note.select('Some', 'after');
  await note.type('thing');
  expect(note.text()).toBe(MIXED.replace('Some', 'Something'));
});
