/*
 * Types inside a paragraph that is stored in a layout `div`, and expects the same wrapper around
 * the changed words and the alignment still on the drawn paragraph.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

const CENTRED = `<div data-align="center" data-indent="1" style="text-align:center;margin-inline-start:2em">

A centred line

</div>
`;

test('a layout survives an edit inside its block', async () => {
  const note = await openNote(`# Title\n\n${CENTRED}`);
  note.select('centred', 'after');
  await note.type(' and changed');
  expect(note.text()).toBe(`# Title\n\n${CENTRED.replace('centred', 'centred and changed')}`);
  expect(note.view.dom.querySelector('p')?.style.textAlign).toBe('center');
});
