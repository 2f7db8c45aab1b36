import { TextSelection } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { type OpenNote, openNote } from '@dev/testing/editor';
import { mixedNotes } from '@dev/testing/mixed-notes';
import { randomFrom } from '@dev/testing/random';

const labels = (note: OpenNote) => [...note.view.dom.querySelectorAll('li')].map((item) => item.dataset['label']);
const ids = (note: OpenNote) => [...note.view.dom.querySelectorAll('h1, h2')].map((heading) => heading.id);

test('items keep the numbers and the kind of their list', async () => {
  const note = await openNote('4. a\n5. b\n6. c\n\n- d\n');
  note.select('a', 'after');
  await note.press('Enter');
  expect(labels(note)).toEqual(['4.', '5.', '6.', '7.', '•']);
  await note.press('Control+z');
  expect(labels(note)).toEqual(['4.', '5.', '6.', '•']);

  // A numbered item that comes to stand first takes its list along.
  const { doc, tr } = note.view.state;
  const bullets = doc.child(0).nodeSize;
  note.view.dispatch(tr.insert(bullets + 1, doc.child(0).child(2)));
  expect(note.text()).toBe('4. a\n5. b\n6. c\n\n1) c\n2) d\n');
  expect(labels(note)).toEqual(['4.', '5.', '6.', '1.', '2.']);
  note.close();
});

test('a list that was begun by composition is numbered by it, too', async () => {
  const note = await openNote('a\n');
  note.select('a', 'after');
  await note.press('Enter');
  await note.compose('1.');
  await note.compose(' ');
  await note.compose('w', 'word');
  await expect.poll(() => labels(note)).toEqual(['1.']);
  expect(note.text()).toBe('a\n\n1. word\n');
  note.close();
});

test('a format over several lines leaves their breaks out', async () => {
  const note = await openNote('one\\\ntwo\nthree\n');
  note.view.focus();
  await note.press('Control+a');
  await note.press('Control+b');
  expect(note.text()).toBe('**one**\\\n**two\nthree**\n');
  note.close();
});

test('every heading has an id of its own while headings come, go and change', async () => {
  const note = await openNote('# A\n\n# A\n\n## B\n\n> # A\n\nx\n');
  expect(ids(note)).toEqual(['a', 'a-#2', 'b', 'a-#3']);
  note.select('B');
  await note.type('A');
  expect(ids(note)).toEqual(['a', 'a-#2', 'a-#3', 'a-#4']);
  await note.compose('n', 'new');
  expect(ids(note)).toEqual(['a', 'a-#2', 'anew', 'a-#3']);
  expect(note.text()).toContain('## Anew\n');
  note.select('new', 'before');
  await note.press('Enter');
  expect(ids(note)).toEqual(['a', 'a-#2', 'a-#3', 'new', 'a-#4']);
  await note.press('Control+z');
  await note.press('Control+z');
  expect(ids(note)).toHaveLength(4);
  expect(new Set(ids(note)).size).toBe(4);
  note.close();
});

test('the rules that a typed letter passes by would have changed nothing', async () => {
  const random = randomFrom(7);
  for (const { text } of mixedNotes(60, 7)) {
    const note = await openNote(text);
    const { view } = note;
    const type = (place: number, isPlain: boolean) => {
      const tr = view.state.tr.insertText('x', place);
      if (!isPlain) tr.setMeta('asks-every-rule', true);
      view.dispatch(tr.setSelection(TextSelection.create(tr.doc, place + 1)));
    };
    // The first edit of all also looks after the note's end.
    view.dispatch(view.state.tr.insertText('x', view.state.selection.from));
    const places: number[] = [];
    view.state.doc.descendants((node, position) => {
      if (node.isText) places.push(position + random(node.nodeSize + 1));
    });
    for (const place of places) {
      const before = view.state;
      type(place, true);
      const passed = view.state.doc;
      view.updateState(before);
      type(place, false);
      expect(passed.toString(), `${place} in ${text}`).toBe(view.state.doc.toString());
      expect(passed.eq(view.state.doc), `${place} in ${text}`).toBe(true);
      view.updateState(before);
    }
    note.close();
  }
});
