/*
 * Publishes drawings into an open note, with the app's files and the uploads kept in memory.
 * Before a test, a journal is opened and a context built around it; tests swap the context's
 * `upload` or `persist` for one that misbehaves and then publish again with the same journal. The
 * queue entry in that journal, the uploaded files and the note's Markdown together show how far an
 * attempt got and what the next one could reuse.
 */
import { drawingFilesInMemory, sceneOf, stroke } from '@dev/testing/drawings';
import { openNote, type OpenNote } from '@dev/testing/editor';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { DrawingContext } from '@/editor/plugins/drawing/drawing-context';
import { readDrawingPng } from '@/editor/plugins/drawing/drawing-engine';
import {
  callDrawingStore,
  DrawingJournal,
  findDrawingSession,
  setDrawingStoreHost,
} from '@/editor/plugins/drawing/drawing-journal';
import { publishDrawing } from '@/editor/plugins/drawing/drawing-publish';
import { drawingAnchorOf, setDrawingAnchor } from '@/editor/plugins/drawing/drawing-anchor';
import { drawingError } from '@/text/images/drawing-error';
import { createDrawingSessionStore } from './drawing-store';

const owner = { accountId: 'ana', kind: 'document', id: 'note', panelId: 'note' } as const;
const first = sceneOf(
  stroke('a', [
    [0, 0],
    [50, 50],
  ]),
);
const second = sceneOf(
  ...first.elements,
  stroke('b', [
    [9, 0],
    [0, 9],
  ]),
);

let note: OpenNote;
let journal: DrawingJournal;
let context: DrawingContext;
let isOpen: boolean;
/** What the app holds, by addresses. */
let stored: Map<string, File>;
let files: ReturnType<typeof drawingFilesInMemory>;

// The store's host must be set before the `open` request at the end, which goes through it.
// Position 7 is the gap between the paragraphs: the text "Above" runs from 1 to 6, and the end of
// its block brings 7.
beforeEach(async () => {
  isOpen = true;
  stored = new Map();
  const imageDisplayResolver = (src: string) => URL.createObjectURL(stored.get(src) ?? new Blob());
  note = await openNote('Above\n\nBelow', { imageDisplayResolver });
  const { view } = note;
  files = drawingFilesInMemory();
  setDrawingStoreHost({ bridge: createDrawingSessionStore(files), identity: () => 'ana' });
  setDrawingAnchor(view, { pos: 7, source: null, missing: false });
  context = {
    owner,
    documentId: 'note',
    view,
    pos: 7,
    source: null,
    annotate: false,
    title: 'Note',
    close: () => {},
    isCurrent: () => isOpen,
    persist: async () => note.text(),
    report: () => {},
    download: false,
    upload: async (file) => {
      // The count keeps uploads of the same name apart: the first has 0 in its address, the next
      // 1.
      const address = `https://files.example.org/${stored.size}/${file.name}`;
      stored.set(address, file);
      return address;
    },
  };
  const target = { pos: 7, source: null, document: 'digest' };
  journal = new DrawingJournal(await callDrawingStore({ kind: 'open', owner, target, scene: first }), () => {});
});
afterEach(() => note.close());

/**
 * Address and title of the pictures in the order of the note, read from its Markdown.
 */
const pictures = () =>
  Array.from(note.text().matchAll(/!\[.*?\]\((\S+)#w=640 "(.*?)"\)/g), ([, src, title]) => [src, title]);
const lastEntry = () => journal.session.queue;

test('a finished drawing is stored under its name and stands in the note, and undo takes it back alone', async () => {
  note.select('Above', 'before');
  await note.type('Typed ');
  // The typed text has moved the gap from 7 to 13 while `context.pos` still says 7. The picture
  // stands between the paragraphs only because the anchor has moved along.
  await publishDrawing(context, journal, first);
  const [[address = '', file] = []] = stored;
  const id = lastEntry()?.id;
  expect(file).toMatchObject({ name: `dibujo-${id}.png`, type: 'image/png' });
  expect((await readDrawingPng(file ?? new Blob())).elements).toMatchObject([{ id: 'a' }]);
  expect(note.text()).toBe(`Typed Above\n\n![Drawing](${address}#w=640 "quenvarlis-drawing:${id}")\n\nBelow`);
  expect(drawingAnchorOf(note.view.state)).toBeNull();
  // The entry is confirmed by now, so the store no longer counts this session as unfinished.
  expect(await findDrawingSession(owner, null)).toBeNull();

  await note.press('Control+z');
  expect(note.text()).toBe('Typed Above\n\nBelow');
});

test('a stored file with one wrong byte never comes into the note, and the next try stores it anew', async () => {
  const { upload } = context;
  const damaging = async (file: File) => {
    const bytes = new Uint8Array(await file.arrayBuffer());
    // Flips the lowest bit in a copy, so the file's name and length stay as they were.
    bytes[200]! ^= 1;
    return (await upload?.(new File([bytes], file.name))) ?? '';
  };
  await expect(publishDrawing({ ...context, upload: damaging }, journal, first)).rejects.toThrow(
    drawingError('verifyFile'),
  );
  expect(note.text()).toBe('Above\n\nBelow');
  // The placeholder is in the editor's view alone; the Markdown checked above doesn't have it.
  expect(note.view.dom.textContent).toContain('Inserting the drawing');
  await publishDrawing(context, journal, first);
  // Index 1 is the second upload, as the damaged file still lies at 0.
  expect(pictures()).toEqual([[[...stored.keys()][1], `quenvarlis-drawing:${lastEntry()?.id}`]]);
  expect(lastEntry()?.status).toBe('confirmed');
});

test('when the note could not be stored, trying again brings neither a second file nor a second picture', async () => {
  const failing = { ...context, persist: () => Promise.reject(new Error('disk_full')) };
  await expect(publishDrawing(failing, journal, first)).rejects.toThrow('disk_full');
  // This one resolves, but with a text that lacks the picture. A resolved promise isn't enough,
  // then: the text that comes back has to show the picture.
  const forgetful = { ...context, persist: async () => 'Above' };
  await expect(publishDrawing(forgetful, journal, first)).rejects.toThrow(drawingError('confirmNote'));
  expect(lastEntry()?.status).toBe('applied');
  await publishDrawing(context, journal, first);
  expect(stored.size).toBe(1);
  expect(pictures()).toHaveLength(1);
});

test('whoever draws on after a failure replaces the picture that is in the note already', async () => {
  const failing = { ...context, persist: () => Promise.reject(new Error('disk_full')) };
  await expect(publishDrawing(failing, journal, first)).rejects.toThrow('disk_full');
  await expect(publishDrawing(failing, journal, second)).rejects.toThrow('disk_full');
  expect(pictures()).toEqual([[[...stored.keys()][1], `quenvarlis-drawing:${lastEntry()?.id}`]]);

  // The person has copied it meanwhile, so one must say which is meant.
  const { state } = note.view;
  // Child 1 is the picture between the two paragraphs, and its copy goes to the end of the note.
  note.view.dispatch(state.tr.insert(state.doc.content.size, state.doc.child(1)));
  await expect(publishDrawing(context, journal, first)).rejects.toThrow(drawingError('chooseAnchor', 'choose-anchor'));
  setDrawingAnchor(note.view, { pos: 0, source: null, missing: false });
  await publishDrawing(context, journal, first);
  // The picture, its copy, and a new one at the chosen place 0: an anchor without a source
  // replaces nothing.
  expect(pictures()).toHaveLength(3);
});

test('a note that is closed on the way gets nothing', async () => {
  const closing = async () => {
    // The note closes while the upload runs, so a look at `isCurrent` before the upload would
    // still pass. It has to be asked again afterwards.
    isOpen = false;
    return 'https://files.example.org/late.png';
  };
  await expect(publishDrawing({ ...context, upload: closing }, journal, first)).rejects.toThrow(
    drawingError('noteChanged'),
  );
  expect(note.text()).toBe('Above\n\nBelow');
});
