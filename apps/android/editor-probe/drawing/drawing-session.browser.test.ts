/*
 * Drives drawing sessions over an open note and a store in memory, and checks the session's state,
 * the journal's lines and the anchor in the note. `openDrawings` sets up the shared parts, and
 * each call of its `open` makes a new session over the same store, as when the whiteboard is shown
 * again. What a later session finds therefore comes from the store and the note, not from the
 * earlier session object.
 */
import { drawingFilesInMemory, stroke } from '@dev/testing/drawings';
import { openNote } from '@dev/testing/editor';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { DrawingContext } from '@/editor/plugins/drawing/drawing-context';
import { setDrawingStoreHost } from '@/editor/plugins/drawing/drawing-journal';
import { createDrawingSession } from '@/editor/plugins/drawing/drawing-session';
import { drawingAnchorOf } from '@/editor/plugins/drawing/drawing-anchor';
import { createDrawingSessionStore } from './drawing-store';

const a = stroke('a', [[0, 0]]);
const b = stroke('b', [[0, 0]]);
const c = stroke('c', [[0, 0]]);

async function openDrawings() {
  const { view, close } = await openNote('Above\n\nBelow');
  onTestFinished(close);
  const files = drawingFilesInMemory();
  setDrawingStoreHost({ bridge: createDrawingSessionStore(files), identity: () => 'ana' });
  const context: DrawingContext = {
    owner: { accountId: 'ana', kind: 'document', id: 'note', panelId: 'note' },
    documentId: 'note',
    view,
    pos: 7,
    source: null,
    annotate: false,
    title: 'Note',
    close: () => {},
    isCurrent: () => true,
    persist: async () => '',
    report: () => {},
    download: false,
  };
  const open = async (pos = 7) => {
    const session = createDrawingSession({ ...context, pos });
    await session.getState().open(new AbortController().signal);
    return session;
  };
  return { view, files, open };
}

test('strokes are steps of their own however fast they follow, and what failed to be stored is stored on the next try', async () => {
  const { files, open } = await openDrawings();
  const session = await open();
  const { change, retry } = session.getState();
  // False stands for a stroke that is still being drawn, true for one that is finished.
  change([a], false);
  change([a], true);
  change([a, b], false);
  change([a, b], true);
  await vi.waitFor(() => expect(session.getState()).toMatchObject({ pending: false, canUndo: true, empty: false }));
  // Four changes make two lines, one for each finished stroke, and `order` names all strokes up to
  // then.
  expect(files.journal.map((line) => JSON.parse(line).patch.order.join())).toEqual(['a', 'a,b']);

  const { append } = files;
  // Replaced on the object itself, which works because the store looks up `files.append` at each
  // call.
  files.append = async () => Promise.reject(new Error('ENOSPC'));
  change([a, b, c], true);
  await vi.waitFor(() => expect(session.getState()).toMatchObject({ error: 'ENOSPC', errorCode: 'disk' }));
  files.append = append;
  await retry();
  expect(session.getState()).toMatchObject({ error: '', pending: false });
  const again = await open();
  expect(again.getState()).toMatchObject({ recovered: true, canUndo: true });
  expect(again.getState().settle().elements).toMatchObject([{ id: 'a' }, { id: 'b' }, { id: 'c' }]);
});

test('a drawing goes below the line where it was begun, however the note has changed since', async () => {
  const { view, open } = await openDrawings();
  const write = (text: string, pos: number) => view.dispatch(view.state.tr.insertText(text, pos));
  // Somebody looks at the whiteboard, goes back and writes on.
  await open();
  write('All ', 1);
  // "All " has moved the gap to 11, and 17 is the end of "Below". Nothing was drawn at the first
  // place, so the new one counts.
  const session = await open(17);
  expect(drawingAnchorOf(view.state)).toMatchObject({ pos: 17, missing: false });
  session.getState().change([a], true);
  await session.getState().flush();
  const below = () => {
    const { pos, missing } = drawingAnchorOf(view.state) ?? { pos: 0 };
    return missing ? null : view.state.doc.resolve(pos).parent.textContent;
  };
  // Asks for 7, but the drawing has a stroke now and keeps its own place.
  await open();
  expect(drawingAnchorOf(view.state)).toMatchObject({ pos: 17, missing: false });
  write('And ', 1);
  write(' it', view.state.doc.content.size - 1);
  await open();
  expect(below()).toBe('Below it');
  // By now 15 is the gap after "And All Above", and the size less 1 is 24, the end of "Below it".
  // So all the text around the anchor goes.
  view.dispatch(view.state.tr.delete(15, view.state.doc.content.size - 1));
  await open();
  expect(below()).toBeNull();
});
