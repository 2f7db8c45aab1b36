/*
 * Runs the drawing anchor in a real editor on short Markdown notes. A test sets an anchor by hand,
 * edits the note or inserts a picture, and then checks the anchor, the Markdown or the error. An
 * insertion that succeeds clears the anchor, so a further attempt has to set it again.
 */
import { openNote, type OpenNote } from '@dev/testing/editor';
import { expect, onTestFinished, test } from 'vitest';
import { drawingError } from '@/text/images/drawing-error';
import { drawingAnchorOf, imagePositions, insertDrawingImage, setDrawingAnchor } from './drawing-anchor';

const HUT = 'https://files.example.org/hut.png';
const NEW = 'https://files.example.org/new.png';

async function open(text: string): Promise<OpenNote> {
  const note = await openNote(text);
  onTestFinished(() => note.close());
  return note;
}

test('the place of a drawing moves with what is written before it, and is lost with what stood there', async () => {
  const note = await open('Above\n\nHere\n\nBelow');
  const place = () => drawingAnchorOf(note.view.state);
  // "Here" has its text from 8 to 12, so 9 lies between its H and e. The four characters typed
  // above it make that 13.
  setDrawingAnchor(note.view, { pos: 9, source: null, missing: false });
  note.select('Above', 'after');
  await note.type(' all');
  expect(place()).toEqual({ pos: 13, source: null, missing: false });
  await note.press('Control+z');
  expect(place()?.pos).toBe(9);

  note.select('Here');
  // Deletes 8 to 12 with the anchor inside. Undo brings back the word but not the place, for
  // follow keeps missing once it is set.
  await note.press('Delete');
  await note.press('Control+z');
  expect(note.text()).toContain('Here');
  expect(place()?.missing).toBe(true);
  expect(() => insertDrawingImage(note.view, NEW, '7')).toThrow(drawingError('chooseAnchor', 'choose-anchor'));
});

test('a drawing takes the place of the picture that was drawn on, with its size, its words and its moment', async () => {
  const shot = 'quenvarlis-meeting-shot:rec:1500';
  const note = await open(`![A hut](${HUT}#w=400 "Our hut ${shot}")\n\nBelow`);
  const [pos = -1] = imagePositions(note.view, HUT);
  const anchor = { pos, source: HUT, missing: false };
  setDrawingAnchor(note.view, anchor);
  insertDrawingImage(note.view, NEW, '7');
  expect(note.text()).toBe(`![A hut](${NEW}#w=400 "quenvarlis-drawing:7 Our hut ${shot}")\n\nBelow`);

  // The same anchor again, but the picture at this position has the address NEW by now, which no
  // longer matches its source.
  setDrawingAnchor(note.view, anchor);
  expect(() => insertDrawingImage(note.view, NEW, '8')).toThrow(drawingError('originalChanged', 'choose-anchor'));
  await note.give({ readOnly: true });
  await expect.poll(() => note.view.editable).toBe(false);
  // The outdated anchor would be refused as well; the other error shows that editable is checked
  // first.
  expect(() => insertDrawingImage(note.view, NEW, '8')).toThrow(drawingError('readOnly'));
});

test('an edited drawing shows whole, whatever was cut away of the one before', async () => {
  // The two crops are written in different notations. Of either, only the width of 300 may stay.
  for (const cut of ['#w=300&h=200&c=0,5000,0,0', '#w=300&cz=2&cx=0.5&cy=0.5&ca=1']) {
    const note = await open(`![A hut](${HUT}${cut})`);
    setDrawingAnchor(note.view, { pos: imagePositions(note.view, HUT)[0] ?? -1, source: HUT, missing: false });
    insertDrawingImage(note.view, NEW, '7');
    expect(note.text()).toBe(`![A hut](${NEW}#w=300 "quenvarlis-drawing:7")`);
  }
});
