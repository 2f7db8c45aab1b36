/*
 * Checks that a folded heading survives editing and rewriting, and which wrappers count as a fold
 * when a note is read. Each test opens a note from Markdown text and then looks at the document,
 * the drawn element or the text written back.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

const FOLDED = `<div data-qv-collapsed="true" data-qv-fold="1">

<div data-align="center" style="text-align:center">

## Plans

</div>

</div>`;

test('a folded heading keeps its fold and its layout through edits inside and beside it', async () => {
  const note = await openNote(`Before\n\n${FOLDED}\n\nAfter\n`);
  expect(note.view.dom.querySelector('h2')?.dataset).toMatchObject({ qvCollapsed: 'true', qvFold: '1' });
  note.select('Before', 'after');
  await note.type(' it');
  note.select('Plans', 'after');
  await note.type(' for May');
  expect(note.text()).toBe(`Before it\n\n${FOLDED.replace('Plans', 'Plans for May')}\n\nAfter\n`);
});

test.each([
  [
    'one wrapper around two headings',
    '<div data-qv-collapsed="true">\n\n# a\n\nb\n\n## c\n\n</div>',
    [true, null, true],
  ],
  ['no closing tag', '<div data-qv-collapsed="true">\n\n# a', [null, false]],
  ['other text in the line of the tag', '<div data-qv-collapsed="true">\nx\n\n# a\n\n</div>', [null, false, null]],
])('%s', async (_name, text, folded) => {
  const note = await openNote(text);
  // A block without the attribute gives null, an unfolded heading false. An unclosed tag stays in
  // the document as a block of its own, hence null before false.
  expect(note.view.state.doc.children.map(({ attrs }) => attrs['collapsed'] ?? null)).toEqual(folded);
});
