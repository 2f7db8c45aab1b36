import { connectToCloud } from '@dev/testing/cloud-page';
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { anchorForDocRange, type BookmarkAnchor } from './anchor';

const cloud = await connectToCloud();
const bookmarks = await import('./backend');
const { placeBookmarkMarks } = await import('./marks');
const { backendQuery } = await import('@/foundation/cloud/backend/backend-client');

const listed = async () =>
  bookmarks.readBookmarkRows(await backendQuery(bookmarks.NOTE_BOOKMARKS_LIST, { noteKey: 'n1' }));

test('bookmarks follow their words through edits, with their chapters, and tell when the words are gone', async () => {
  await cloud.signIn('ana@example.org');
  const note = await openNote(
    'First the plan.\n\n## Sea\n\nWe swim.\n\n## Hills\n\nWe walk up to the old tower before noon.',
  );
  const { view } = note;
  const anchorOf = (words: string): BookmarkAnchor => {
    note.select(words);
    const { from, to } = view.state.selection;
    const anchor = anchorForDocRange(view.state.doc, from, to);
    if (!anchor) throw new Error('No words');
    return anchor;
  };
  await bookmarks.createNoteBookmark('n1', anchorOf('We walk up to the old tower before noon.'), { name: 'Tower' });
  await bookmarks.createNoteBookmark('n1', anchorOf('We swim.'));
  await bookmarks.createNoteBookmark('n1', anchorOf('the plan'));
  await bookmarks.createNoteBookmark('n2', anchorOf('First'));

  note.select('old');
  await note.type('new');
  note.select('We swim.');
  await note.press('Delete');
  const { marks, missing } = placeBookmarkMarks(view.state.doc, await listed());
  const shown = marks.map(({ from, to, chapter, chapterTitle, row: { name } }) => {
    return [view.state.doc.textBetween(from, to), chapter, chapterTitle, name];
  });
  expect(shown).toEqual([
    ['the plan', 0, '', null],
    ['We walk up to the new tower before noon.', 2, 'Hills', 'Tower'],
  ]);
  expect(missing.map(({ quote }) => quote)).toEqual(['We swim.']);

  await note.press('Control+z');
  expect(placeBookmarkMarks(view.state.doc, await listed()).missing).toEqual([]);
  expect(anchorForDocRange(view.state.doc, 0, 0)).toMatchObject({ quote: 'F' });
  note.close();
});

test('a note has one place where the person stopped listening', async () => {
  await cloud.signIn('ben@example.org');
  const place = { quote: 'one', prefix: '', suffix: ' two', hint: 0 };
  await bookmarks.saveNoteReadingPlace('n1', place);
  await bookmarks.saveNoteReadingPlace('n1', { ...place, quote: 'two' });
  const [row, ...others] = await listed();
  expect([row?.kind, row?.quote, others]).toEqual(['place', 'two', []]);
  await bookmarks.updateNoteBookmark(row?.id ?? '', { note: 'here' });
  expect((await listed())[0]?.note).toBe('here');
  await bookmarks.removeNoteBookmark(row?.id ?? '');
  expect(await listed()).toEqual([]);
});
