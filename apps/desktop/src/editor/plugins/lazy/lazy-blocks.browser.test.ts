/*
 * Opens a note of a thousand paragraphs for each test and checks that drawing it in parts changes
 * nothing for whoever reads, edits, selects or scrolls it. The tests share `note`, which is opened
 * anew before each and closed after it, and the helpers read its live elements. An index is the
 * place of a paragraph in the note as it is now, so it matches the number in the text only until
 * lines are added or moved. Painting is settled as frames are rendered, so tests that depend on it
 * wait for some first.
 */
import { type OpenNote, openNote } from '@dev/testing/editor';
import { TextSelection } from '@milkdown/kit/prose/state';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';

/**
 * Well above the 100 blocks from which a note is gathered in runs. With 32 to a run, this gives 31
 * full ones and a last one of 8.
 */
const COUNT = 1_000;
const words = (index: number) => `Line ${index}. ${'and more '.repeat(index % 40)}`.trim();

let note: OpenNote;
const page = document.documentElement;

beforeEach(async () => {
  note = await openNote(Array.from({ length: COUNT }, (_, index) => words(index)).join('\n\n'));
  page.scrollTop = 0;
});

afterEach(() => note.close());

const frames = async (count: number) => {
  for (let frame = 0; frame < count; frame += 1) await new Promise(requestAnimationFrame);
};

function paragraph(index: number): Element {
  const found = note.view.dom.children[index];
  if (!found) throw new Error(`There is no paragraph ${index}.`);
  return found;
}

const isPainted = (element: Element) => element.checkVisibility({ contentVisibilityAuto: true });

/** The lines that don't stand below the one before them, once the whole note is laid out. */
function misplacedLines(): number[] {
  page.dataset['lazy'] = 'false';
  const tops = [...note.view.dom.children].map((element) => element.getBoundingClientRect().top);
  delete page.dataset['lazy'];
  // A top equal to the one before counts as misplaced too: 0, 20, 20 gives [2]. The first line is
  // compared with -Infinity and so passes.
  return tops.flatMap((top, index) => (top <= (tops[index - 1] ?? -Infinity) ? [index] : []));
}

test('only what is near the screen and at the ends is painted, and every block is shown once, in its order', async () => {
  await frames(2);
  const painted = [...note.view.dom.children].filter(isPainted);
  expect(painted.length).toBeLessThan(400);
  expect([0, COUNT - 1].map((index) => isPainted(paragraph(index)))).toEqual([true, true]);
  expect(misplacedLines()).toEqual([]);
});

test('keys lead to the ends and over the borders of what is painted, with and without Shift', async () => {
  note.select('Line 0.', 'after');
  await note.press('Control+End');
  const { selection } = note.view.state;
  expect(selection.$head.index(0)).toBe(COUNT - 1);
  const caret = note.view.coordsAtPos(selection.head);
  expect(caret.bottom).toBeLessThanOrEqual(innerHeight);

  note.select('Line 480.', 'after');
  const lines = () => [note.view.state.selection.$anchor, note.view.state.selection.$head].map((at) => at.index(0));
  for (let press = 0; press < 3; press += 1) await note.press('Shift+ArrowUp');
  expect(lines()).toEqual([480, 479]);
  for (let press = 0; press < 8; press += 1) await note.press('Shift+PageUp');
  expect(lines()[0]).toBe(480);
  // The run before begins at 14 × 32 = 448, so the selection has to pass all of it.
  expect(lines()[1]).toBeLessThan(448);
});

test('lines that are added, moved and taken away stand where the note has them', async () => {
  note.select('Line 500.', 'after');
  for (let line = 0; line < 40; line += 1) await note.press('Enter');
  const { state } = note.view;
  const { schema, doc } = state;
  const moved = doc.child(300);
  const lines = Array.from({ length: 100 }, (_, index) => schema.node('paragraph', null, schema.text(`new ${index}`)));
  const start = (index: number) => doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0);
  // All positions come from the old document, so the steps go from its end to its beginning: each
  // changes only what lies behind the next one's place.
  note.view.dispatch(
    state.tr
      .delete(start(700), start(790))
      .insert(start(600), lines)
      .delete(start(300), start(301))
      .insert(start(20), moved),
  );
  expect(misplacedLines()).toEqual([]);
  expect(paragraph(20).textContent).toBe(moved.textContent);
});

test('the caret goes into new lines when they are shown, not before', async () => {
  note.select('Line 999.', 'after');
  const { collapse } = Selection.prototype;
  const shown: unknown[] = [];
  // Looks at the slots at the very moment the caret is set, then lets the real `collapse` do its
  // work.
  const moves = vi.spyOn(Selection.prototype, 'collapse').mockImplementation(function (this: Selection, place, offset) {
    const slots = [...note.view.dom.children].map(({ assignedSlot }) => assignedSlot);
    shown.push([slots.every(Boolean), slots.at(-1)?.part.contains('kept')]);
    collapse.call(this, place, offset);
  });
  const { schema, tr, doc } = note.view.state;
  const lines = Array.from({ length: 200 }, (_, index) => schema.node('paragraph', null, schema.text(`new ${index}`)));
  tr.insert(doc.content.size, lines);
  note.view.dispatch(tr.setSelection(TextSelection.atEnd(tr.doc)));
  moves.mockRestore();
  // One move of the caret, made when every block had a slot and the last run was already marked as
  // kept.
  expect(shown).toEqual([[true, true]]);
});

test('when all is selected what is on the screen comes first, and the rest in the next pause', async () => {
  // A block that no slot holds has no box, and so no rectangles.
  const laidOut = () => [...note.view.dom.children].filter((line) => line.getClientRects().length > 0).length;
  note.select('Line 500.', 'after');
  await note.press('x');
  await frames(4);
  const { scrollHeight } = page;
  // The note has some 180,000 letters, far more than the 50,000 from which the distant runs are
  // left out for a while.
  await note.press('Control+a');
  await frames(2);
  expect(laidOut()).toBeLessThan(400);
  // Each emptied slot keeps its former height, so the page doesn't shrink.
  expect(page.scrollHeight).toBe(scrollHeight);
  await expect.poll(laidOut, { timeout: 3_000 }).toBe(COUNT);
  expect(getSelection()?.toString()).toContain('Line 700.');

  // Ends the large selection, so that the next one leaves runs out again. This time the menu event
  // has them drawn at once, without the pause.
  await note.press('ArrowLeft');
  await note.press('Control+a');
  dispatchEvent(new Event('contextmenu'));
  expect(laidOut()).toBe(COUNT);
  await note.press('Backspace');
  await note.press('y');
  expect(note.text().trim()).toBe('y');
});

test('a place far down is reached and stays, though what lies before it had guessed heights', async () => {
  const target = paragraph(700);
  await new Promise<void>((resolve) => scrollIntoViewFolded(target, { block: 'start' }, resolve));
  expect(target.getBoundingClientRect().top).toBeCloseTo(0, 0);
  // Gives the lines around the target time to get their real heights, which must not push it away.
  await frames(10);
  expect(target.getBoundingClientRect().top).toBeCloseTo(0, 0);
});

test('who reads upwards from a place far down sees every line move as far as the page is scrolled', async () => {
  page.scrollTop = page.scrollHeight / 2;
  await frames(4);
  const { scrollHeight } = page;
  const step = innerHeight / 4;
  const moves = new Set<number>();
  for (let steps = 0; steps < 150; steps += 1) {
    const line = lineAt(innerHeight / 2);
    const { top } = line.getBoundingClientRect();
    page.scrollBy(0, -step);
    await frames(2);
    // 1 means that the line moved as far as the page did, to within half a step. A jump caused by
    // a corrected height would add another number to the set.
    moves.add(Math.round((line.getBoundingClientRect().top - top) / step));
  }
  expect([...moves]).toEqual([1]);
  // Shows that guessed heights were in fact replaced on the way; otherwise the check above would
  // prove little.
  expect(page.scrollHeight).not.toBe(scrollHeight);
});

/** Asked from the screen: whoever measures a line that isn't painted has it laid out. */
function lineAt(top: number): Element {
  // The point may fall between two paragraphs, so it goes up by 4 pixels until it meets one.
  for (let place = top; place > 0; place -= 4) {
    const line = document.elementFromPoint(40, place)?.closest('.ProseMirror > p');
    if (line) return line;
  }
  throw new Error('There is no line on the screen.');
}
