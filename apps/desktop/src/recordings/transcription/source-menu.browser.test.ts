/*
 * Checks where the source menu opens and which anchor a transcription would find, using a real
 * editor. The store holds the request with its coordinates, while the anchor lives beside it and
 * is read through its own function.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import {
  openTranscriptionSourceMenu,
  transcriptionSourceAnchor,
  useTranscriptionSourceMenu,
  withTranscriptionSourceAnchor,
} from './source-menu';

const request = () => useTranscriptionSourceMenu.getState();
const middle = Math.round(window.innerHeight / 3);
/**
 * Without a caret, upper and lower edge are the same line, a third of the way down.
 */
const centred = { left: Math.round(window.innerWidth / 2 - 172), top: middle, bottom: middle };

test('the menu is asked for at a place in the note, or in the middle of the window', async () => {
  const { view, select, close } = await openNote('One\n\nTwo');
  select('Two', 'before');
  const { from } = view.state.selection;
  openTranscriptionSourceMenu(view);
  expect(transcriptionSourceAnchor()?.pos).toBe(from);
  const { left, top, bottom } = view.coordsAtPos(from);
  expect(request()).toMatchObject({ open: true, step: 'source', coords: { left, top, bottom } });

  view.dispatch(view.state.tr.insertText('A text that arrives. ', 1));
  // The inserted text has 21 characters, and the anchor reads the selection anew each time.
  expect(transcriptionSourceAnchor()?.pos).toBe(from + 21);

  // The note has no position 999, so finding its coordinates fails and the middle is used.
  openTranscriptionSourceMenu(view, 999);
  expect(request().coords).toEqual(centred);
  openTranscriptionSourceMenu();
  expect([request().coords, transcriptionSourceAnchor()]).toEqual([centred, null]);
  close();
});

test('an anchor holds for one action, also when that fails', async () => {
  const { view, close } = await openNote('One');
  openTranscriptionSourceMenu(view, 1);
  expect(withTranscriptionSourceAnchor(view, 3, () => transcriptionSourceAnchor()?.pos)).toBe(3);
  const fail = () => {
    throw new Error('offline');
  };
  expect(() => withTranscriptionSourceAnchor(view, 3, fail)).toThrow('offline');
  // The earlier anchor is back although the action threw.
  expect(transcriptionSourceAnchor()?.pos).toBe(1);
  close();
});
