import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test('what plugins bring late is there for each note that the editor shows', async () => {
  const note = await openNote('One\n', { documentId: 'first' });
  await note.give({ documentId: 'second', content: '* Two\n\nThree\n' });
  expect(document.querySelectorAll('.qv-block-handle')).toHaveLength(1);
  note.select('Three', 'before');
  await note.press('Backspace');
  expect(note.text()).toBe('* TwoThree\n');
  note.close();
  expect(document.querySelector('.qv-block-handle')).toBeNull();
});
