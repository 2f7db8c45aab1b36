import { openNote } from '@dev/testing/editor';
import { propose } from '@dev/testing/proposal';
import { expect, test } from 'vitest';
import { acceptReviewHunk, rejectReviewHunk } from './apply-review';

const NOTE = `---
title: Trip
---

The *first* day was long.

* one
* two

We left at nine   and came back.
`;

test('one change is taken and the other left: every other byte stays, and one undo brings the old text back', async () => {
  const note = await openNote(NOTE);
  const hunks = propose(note.view, NOTE, NOTE.replace('long', 'short').replace('nine', 'ten'));
  expect(hunks).toHaveLength(2);
  expect(acceptReviewHunk(note.view, hunks[0]!.id)).toMatchObject({ applied: true, pendingAfter: 1 });
  rejectReviewHunk(note.view, hunks[1]!.id);
  expect(note.text()).toBe(NOTE.replace('long', 'short'));
  note.handle.undo();
  expect(note.text()).toBe(NOTE);
  note.close();
});
