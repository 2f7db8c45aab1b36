/*
 * Checks that the block of a running process keeps its place in the note and never gets into the
 * stored Markdown. The tests edit, undo, swap and close a real editor, then compare two views of
 * it: the order of blocks in the document, with a star for the process, and the Markdown text,
 * where the star must leave no trace. One process is started for each test, and place() puts its
 * block behind chosen words.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { useBackgroundProcessingStore } from '@/recordings/inline-processing/background-store';
import { insertProcessingBlock, removeProcessingBlock } from '@/recordings/inline-processing/placement';
import { placeTranscriptInContent } from '@/recordings/transcription/place-in-content';
import { useProcessesStore } from '@/workspace/processes/processes-store';

/**
 * A heading, paragraphs and a list, so that a block can be tried behind each sort of text.
 */
const TEXT = '# Plan\n\nOne\n\nTwo\n\n- Three\n- Four\n\nEnd\n';

let note: OpenNote;
let id: string;

beforeEach(async () => {
  id = useProcessesStore
    .getState()
    .start({ type: 'transcribe_file', title: 'Talk', stageLabelKey: '', documentId: 'n' });
  note = await openNote(TEXT, { documentId: 'n' });
});
afterEach(() => {
  note.close();
  useProcessesStore.getState().remove(id);
  useBackgroundProcessingStore.getState().reset();
});

/** The words of the note's blocks in their order; "*" stands for the block of the process. */
function blocks(): string {
  const words: string[] = [];
  note.view.state.doc.descendants((node) => {
    // Empty paragraphs are skipped, so the results below say nothing about them.
    if (node.isTextblock && node.textContent !== '') words.push(node.textContent);
    if (node.type.name === 'processing_block') words.push('*');
  });
  return words.join(' ');
}

/**
 * Fails at once if the block was refused, so that no later check passes without one.
 */
function place(words: string): void {
  note.select(words, 'after');
  const isPlaced = insertProcessingBlock(note.view, note.view.state.selection.from, {
    processId: id,
    ownerId: 'n',
    kind: 'transcribe',
    label: 'Talk',
  });
  expect(isPlaced).toBe(true);
}

// "On" and "Thr" end inside a word, and two of the places are in a list: neither the word nor the
// list may be split there.
test.each(['Plan', 'On', 'Two', 'Thr', 'Four', 'End'])(
  'a block behind "%s" parts no text and is never stored',
  async (words) => {
    place(words);
    expect(note.text()).toBe(TEXT);
    // Placing the block is no step of the history, so this undo must not take it out.
    await note.press('Control+z');
    expect(blocks()).toContain('*');
    removeProcessingBlock(note.view, id);
    expect(note.text()).toBe(TEXT);
  },
);

test('whatever is done around it, there is exactly one', async () => {
  place('One');
  // The selection runs from inside "One" over the block to the end of "Two", so the deletion takes
  // the block with it and it has to be put back behind "O".
  note.selectThrough('ne', 'wo');
  await note.press('Delete');
  expect(blocks()).toBe('Plan O * Three Four End');
  expect(note.text()).toBe('# Plan\n\nO\n\n- Three\n- Four\n\nEnd\n');
  // The undo brings back the deleted block while its replacement still stands; one of the two has
  // to go, and the one between "One" and "Two" stays.
  await note.press('Control+z');
  expect(blocks()).toBe('Plan One * Two Three Four End');
  await note.press('Control+Shift+z');
  expect(blocks()).toBe('Plan O * Three Four End');
  await note.press('Control+z');
  await note.press('Control+a');
  await note.press('Control+x');
  expect(blocks()).toBe('*');
  // The clipboard was filled while the block was in the selection, so pasting must not make a
  // second one. Only the number is checked here, not the place.
  await note.press('Control+v');
  await settled();
  expect(blocks().match(/\*/g)).toHaveLength(1);
  // One undo for the paste and one for the cut lead back to the start.
  await note.press('Control+z');
  await note.press('Control+z');
  expect(blocks()).toBe('Plan One * Two Three Four End');
});

test('what has ended stays away, also when the edit around it is undone', async () => {
  place('One');
  note.selectThrough('ne', 'wo');
  await note.press('Delete');
  // The block put back after the deletion now goes for good, though the history still holds the
  // deleted one.
  useProcessesStore.getState().complete(id);
  await expect.poll(blocks).toBe('Plan O Three Four End');
  // followAnchors keeps the ids of ended work and counts a block that an undo brings back for them
  // as surplus.
  await note.press('Control+z');
  expect(blocks()).toBe('Plan One Two Three Four End');
  expect(useBackgroundProcessingStore.getState().entries.size).toBe(0);
  // Typing afterwards shows that the note still takes edits and that nothing of the block is left
  // in its text.
  note.select('Plan', 'before');
  await note.type('My ');
  expect(note.text()).toBe(TEXT.replace('Plan', 'My Plan'));
});

test('it stays at its place when the host gives another text, and when the note is opened again', async () => {
  place('One');
  const changed = TEXT.replace('Two', 'Two and a half').replace('# Plan', '# Great plan');
  await note.give({ content: changed });
  expect(blocks()).toBe('Great plan One * Two and a half Three Four End');
  // The caret stands once above the block and once below it, and must make no difference to its
  // place.
  for (const caret of ['plan', 'End']) {
    note.select(caret);
    // A paragraph added above moves the block down together with "One".
    await note.give({ content: changed.replace('One', 'New\n\nOne') });
    expect(blocks()).toBe('Great plan New One * Two and a half Three Four End');
    await note.give({ content: changed });
  }
  await note.give({ documentId: 'm', content: 'Another note\n' });
  expect(blocks()).toBe('Another note');
  await note.give({ documentId: 'n', content: changed });
  // The block comes back a moment after the text, so this is polled.
  await expect.poll(blocks).toBe('Great plan One * Two and a half Three Four End');
});

test('a result finds its place in the text of a note that is open, and of one that has closed', async () => {
  place('One');
  const section = '<section class="qv-transcription-block" data-block-id="t1">\n\nWords\n\n</section>';
  // While the note is open, its blocks decide the place. The last argument is the process id by
  // which the block is found.
  const placed = placeTranscriptInContent(TEXT, section, 't1', id);
  expect(placed.indexOf('One') < placed.indexOf('Words') && placed.indexOf('Words') < placed.indexOf('Two')).toBe(true);
  // This text is not that of the open note, and the result must not land at a guessed place.
  expect(() => placeTranscriptInContent('Another text\n', section, 't1', id)).toThrow();

  note.close();
  // The surroundings of the block are remembered when the editor is destroyed, which may come
  // after close() returns.
  await expect.poll(() => note.view.isDestroyed).toBe(true);
  // Now the remembered text decides: the section lands between "One" and "Two", with one blank
  // line on either side.
  expect(placeTranscriptInContent(TEXT, section, 't1', id)).toBe(TEXT.replace('One\n', `One\n\n${section}\n`));
  expect(() => placeTranscriptInContent('Another text\n', section, 't1', id)).toThrow();
});

test('an undo after the one that brought text back around it takes back exactly what was typed', async () => {
  place('One');
  note.select('End', 'after');
  await note.type('xyz');
  // Parts the typing from the deletion, so that the first undo below takes back the deletion
  // alone.
  note.pause();
  const typed = note.text();
  note.selectThrough('ne', 'wo');
  await note.press('Delete');
  await note.press('Control+z');
  expect(note.text()).toBe(typed);
  // Putting the block back must not add a step of its own, or this undo would be spent on it and
  // "xyz" would stay.
  await note.press('Control+z');
  expect(note.text()).toBe(TEXT);
  await note.press('Control+Shift+z');
  expect(note.text()).toBe(typed);
  // The second redo repeats the deletion, and the block has to survive that as well.
  await note.press('Control+Shift+z');
  expect(blocks()).toBe('Plan O * Three Four Endxyz');
  await note.press('Control+z');
  await note.press('Control+z');
  expect(note.text()).toBe(TEXT);
});
