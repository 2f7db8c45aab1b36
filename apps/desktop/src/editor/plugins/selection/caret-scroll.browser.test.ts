/*
 * Opens a sixty-line note in a pane 200 pixels high before each test and checks what stays in view
 * after typing, after transactions that carry the sync or preserve meta, and after a format and a
 * deletion. The checks compare scroll offsets and laid-out screen positions, so they need a real
 * browser.
 */
import { type OpenNote, openNote } from '@dev/testing/editor';
import type { Transaction } from '@milkdown/kit/prose/state';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { EXTERNAL_SYNC_META, PRESERVE_SCROLL_META } from '@/domain/transaction-meta';

let note: OpenNote;
let scroller: HTMLElement;

beforeEach(async () => {
  note = await openNote(Array.from({ length: 60 }, (_, index) => `line ${index}.`).join('\n\n'));
  scroller = note.view.dom.closest<HTMLElement>('body > div')!;
  scroller.className = 'qv-note-editor-scroll';
  scroller.style.cssText = 'height: 200px; overflow: auto';
});

afterEach(() => note.close());

const caret = () => note.view.coordsAtPos(note.view.state.selection.head);

/**
 * Inserting at position 0 pushes all other lines down. The transaction is only built here, so that
 * each test can set its own meta before dispatching it.
 */
function linesAtTop(): Transaction {
  const { tr, schema } = note.view.state;
  const line = schema.node('paragraph', null, schema.text('from elsewhere'));
  return tr.insert(0, [line, line, line]);
}

test('typing at the end keeps the caret in sight', async () => {
  note.select('line 59.', 'after');
  for (let line = 0; line < 3; line += 1) await note.press('Enter');
  expect(scroller.getBoundingClientRect().bottom - caret().bottom).toBeGreaterThanOrEqual(7.5);
});

test.each(['with the caret in sight', 'while reading elsewhere'])(
  'a change from elsewhere moves nothing that the person sees, %s',
  async (where) => {
    note.select('line 30.', 'after');
    if (where !== 'with the caret in sight') scroller.scrollTop += 600;
    await new Promise(requestAnimationFrame);
    const { top, height } = scroller.getBoundingClientRect();
    // If no paragraph is hit, the last check compares undefined and fails.
    const seen = document.elementFromPoint(20, top + height / 2)?.closest('p');
    const before = seen?.getBoundingClientRect().top;
    note.view.dispatch(linesAtTop().setMeta(EXTERNAL_SYNC_META, true));
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    // Zero digits of precision let a difference below half a pixel pass.
    expect(seen?.getBoundingClientRect().top).toBeCloseTo(before ?? 0, 0);
  },
);

test('a change that promises to keep the offset keeps it', () => {
  note.select('line 59.', 'after');
  scroller.scrollTop = 100;
  note.view.dispatch(linesAtTop().setMeta(PRESERVE_SCROLL_META, true).scrollIntoView());
  expect(scroller.scrollTop).toBe(100);
});

test('a format leaves the reader in the midst of what is selected; what replaces it is shown', async () => {
  note.selectThrough('line 10.', 'line 50.');
  scroller.scrollTop = 600;
  await note.press('Control+b');
  expect(scroller.scrollTop).toBe(600);
  await note.press('Backspace');
  const { top, bottom } = scroller.getBoundingClientRect();
  expect(caret().top).toBeGreaterThan(top);
  expect(caret().bottom).toBeLessThan(bottom);
});
