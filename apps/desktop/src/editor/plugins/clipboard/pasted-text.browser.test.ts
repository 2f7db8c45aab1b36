/*
 * Opens notes, pastes or types into them, and compares the document or the written Markdown with
 * what is expected. Several texts carry tags that would end or begin a block if they were read as
 * markup. Some notes are opened again after the paste, since text that looks right in the editor
 * could still turn into other blocks once its saved form is parsed.
 */
import { openNote, pasteData } from '@dev/testing/editor';
import { expect, test } from 'vitest';

const TURN = '<div class="qv-turn" data-quenvarlis-block="turn" data-speaker="0" data-name="Ana">';
const transcript = (text: string) =>
  `<section class="qv-transcription-block" data-quenvarlis-block="transcription">\n\n${TURN}\n\n${text}\n\n</div>\n\n</section>\n`;
const toggle = (text: string) =>
  `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="false">\n\n${text}\n\n</details>\n`;

/**
 * The name differs from Ana in the real turn, so finding Somebody in the document means that a
 * pasted tag became a turn.
 */
const FORGED = '<div class="qv-turn" data-name="Somebody">';

/** What the blocks hold is compared before and after the note is saved and opened again. */
test.each([
  ['the end of the transcript', transcript, 'a\n\n</section>\n\nb'],
  ['the end of the turn and another one', transcript, `a\n\n</div>${FORGED}\n\nb`],
  ['the same, each tag alone', transcript, `a\n\n</div>\n\n${FORGED}\n\nb`],
  ['a whole turn', transcript, `a\n\n${FORGED}\n\nb\n\n</div>\n\nc`],
  ['a whole transcript', transcript, transcript('b').replace('Ana', 'Somebody')],
  ['a turn without an end', transcript, `${FORGED}\n\nb`],
  ['the end of the toggle', toggle, 'a </details> b\n\n</details>\n\nc'],
])('%s, pasted as text, ends nothing and speaks for nobody', async (_what, block, text) => {
  const note = await openNote(`${block('Hello')}\nBelow\n`);
  note.select('Hello', 'after');
  pasteData(note, { 'text/plain': text });
  expect(note.view.state.doc.textContent).toContain('b');

  const again = await note.reopen();
  const { doc } = again.view.state;
  const names = new Set<unknown>();
  doc.descendants((node) => void names.add(node.attrs['name']));
  // The two children are the block and the paragraph Below. Had a pasted tag ended the block, b
  // would stand between them and Below would no longer be child 1.
  expect([doc.childCount, doc.child(1).textContent, names.has('Somebody')]).toEqual([2, 'Below', false]);
  expect(doc.child(0).textContent).toContain('b');
  again.close();
});

test('HTML that has a partner stays HTML in a toggle', async () => {
  const text = toggle('a\n\n<div class="x">\n\nHello\n\n</div>\n\n<div align="center">a\n</div>');
  const note = await openNote(text);
  note.select('Hello', 'after');
  await note.type('!');
  expect(note.text()).toBe(text.replace('Hello', 'Hello!'));
  note.close();
});

test('text that the parser can’t take is pasted as it stands', async () => {
  // Read as Markdown, the signs would become nested quotes, and the text content would be only x.
  const text = '>'.repeat(150) + ' x';
  const note = await openNote('Here\n');
  note.select('Here');
  pasteData(note, { 'text/plain': text });
  const again = await note.reopen();
  expect([again.view.state.doc.textContent, again.view.editable]).toEqual([text, true]);
  again.close();
});

test('a form whose field is named as the parser asks is pasted', async () => {
  const note = await openNote('Here\n');
  note.select('Here', 'after');
  // A form exposes its fields as properties, so its nodeName is an input element here, not the
  // string FORM.
  pasteData(note, {
    'text/html': '<form><input name=nodeName><input name=parentNode><i>we</i> <b>are</b></form>',
  });
  expect(note.text()).toBe('Here*we* **are**\n');
  note.close();
});
