/*
 * Covers a passage's way from the Tab key to the handler, how it is followed while the note
 * changes, and the element that is anchored below a selection. Each test starts with the same note
 * and a fresh mock as the handler. Positions are checked by reading the text between them, so a
 * range that shifted wrongly shows up as other letters.
 */
import { TextSelection } from '@milkdown/kit/prose/state';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { closeInlineAiAnchor, inlineAiRange, openInlineAiAnchor } from './inline-ai-anchor';
import { type ImproveSelectionHandler, trackedSelection } from './selection-improve';

const TEXT = 'One two\n\nThree `code` and [[Note]]\n\n- Four\n- Five\n\nSix at ana@example.org\n';

let note: OpenNote;
const improve = vi.fn<ImproveSelectionHandler>();

beforeEach(async () => {
  improve.mockReset();
  note = await openNote(TEXT, { documentId: 'n', onImproveSelection: improve });
  // The component hands it on once it knows the editor.
  await settled();
});
afterEach(() => note.close());

test('Tab hands a selected passage over, and it is followed while the person writes elsewhere', async () => {
  note.select('Six at ana@example.org');
  await note.press('Tab');
  const [request] = improve.mock.calls[0] ?? [];
  expect(request).toMatchObject({
    ownerId: 'n',
    text: 'Six at ana@example.org',
    protectedTokens: ['ana@example.org'],
    sensitive: true,
  });
  const tracked = () => trackedSelection(note.view.state, request?.id ?? '');
  const trackedText = () => note.view.state.doc.textBetween(tracked()?.from ?? 0, tracked()?.to ?? 0);

  // The eleven new characters stand before the passage, so both of its ends have to move by
  // eleven.
  note.select('One', 'after');
  await note.type(' and a half');
  expect(trackedText()).toBe('Six at ana@example.org');
  // Deleting letters at the edge of the passage shortens it without making it stale.
  note.select('Six ');
  await note.press('Delete');
  expect(trackedText()).toBe('at ana@example.org');
  note.select('at ana@example.org');
  await note.press('Delete');
  // With all its text gone the passage is marked as stale, but it is still known by its id.
  expect(tracked()?.stale).toBe(true);
});

test('a selection that ends before the first letter of a block means no letter of it', async () => {
  note.select('One two');
  const { doc, tr } = note.view.state;
  // "One two" fills positions 1 to 8 and its paragraph has the size 9, so the selection ends at
  // 10, before the "T" of "Three". The end is drawn back to 8.
  note.view.dispatch(tr.setSelection(TextSelection.create(doc, 1, doc.child(0).nodeSize + 1)));
  await note.press('Tab');
  expect(improve.mock.calls[0]?.[0].text).toBe('One two');
});

// The rows stand for code alone, for text with code in its middle, and for two items of a list.
test.each([
  ['code', 'code'],
  ['Three', 'and'],
  ['Four', 'Five'],
])('from "%s" to "%s" there is more than text, and Tab keeps its usual meaning', async (first, last) => {
  note.selectThrough(first, last);
  await note.press('Tab');
  expect(improve).not.toHaveBeenCalled();
});

test('an element stands below the block of the selection, and keeps the range with it', async () => {
  note.select('Four');
  const host = document.createElement('input');
  openInlineAiAnchor(note.view, host);
  // The anchor goes behind the outermost block, so the element follows the whole list and not the
  // item "Four".
  expect(host.previousElementSibling?.textContent).toContain('Five');
  note.select('One', 'after');
  await note.type('!!');
  const { from, to } = inlineAiRange(note.view.state) ?? { from: 0, to: 0 };
  expect(note.view.state.doc.textBetween(from, to)).toBe('Four');
  // The element is drawn beside the document and isn't part of it, so the Markdown gains just the
  // two typed marks.
  expect(note.text()).toBe(TEXT.replace('One', 'One!!'));
  closeInlineAiAnchor(note.view);
  expect(host.isConnected).toBe(false);
});
