import { type OpenNote, openNote } from '@dev/testing/editor';
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  captureScrollPosition,
  findScrollContainer,
  isCaretInScroller,
  restoreScrollPosition,
} from './editor-caret-scroll';

const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}.`);

let note: OpenNote;
let scroller: HTMLElement;

beforeEach(async () => {
  note = await openNote(lines(60).join('\n\n'));
  scroller = note.view.dom.closest<HTMLElement>('body > div')!;
  scroller.className = 'qv-note-editor-scroll';
  scroller.style.cssText = 'height: 200px; overflow: auto';
});

afterEach(() => note.close());

/** Replaces the whole note by one with as many lines more at its start, and puts the caret behind a word. */
function replaceNote(added: number, caretBehind: string): void {
  const { state } = note.view;
  const { schema } = state;
  const paragraphs = [...lines(added).map((text) => `new ${text}`), ...lines(60)].map((text) => {
    return schema.node('paragraph', null, schema.text(text));
  });
  note.view.dispatch(state.tr.replaceWith(0, state.doc.content.size, paragraphs));
  note.select(caretBehind, 'after');
}

test("the note's own scrolling element counts before one that scrolls inside it, and any other does without", () => {
  note.view.dom.style.overflow = 'auto';
  expect(findScrollContainer(note.view.dom)).toBe(scroller);
  scroller.className = '';
  expect(findScrollContainer(note.view.dom)).toBe(note.view.dom);
  note.view.dom.style.overflow = '';
  expect(findScrollContainer(note.view.dom)).toBe(scroller);
});

test('a longer note stays where it was while the caret is in sight', () => {
  replaceNote(0, 'line 20.');
  const caret = note.view.coordsAtPos(note.view.state.selection.head);
  scroller.scrollTop += caret.top - scroller.getBoundingClientRect().top - 50;
  const snapshot = captureScrollPosition(note.view);
  replaceNote(1, 'line 20.');
  scroller.scrollTop = 0;
  restoreScrollPosition(note.view, snapshot);
  expect(scroller.scrollTop).toBe(snapshot?.scrollTop);
  expect(scroller.scrollTop).toBeGreaterThan(0);
});

test.each([
  ['line 59.', 'bottom', -8],
  ['new line 4.', 'top', 8],
] as const)('it moves just enough to show the caret behind "%s"', (words, edge, margin) => {
  scroller.scrollTop = 600;
  const snapshot = captureScrollPosition(note.view);
  replaceNote(5, words);
  scroller.scrollTop = 600;
  expect(isCaretInScroller(note.view)).toBe(false);
  restoreScrollPosition(note.view, snapshot);
  const caret = note.view.coordsAtPos(note.view.state.selection.head);
  expect(caret[edge]).toBeCloseTo(scroller.getBoundingClientRect()[edge] + margin, 0);
});

test('where nothing around the note scrolls, the page does', () => {
  scroller.removeAttribute('class');
  scroller.removeAttribute('style');
  const page = document.scrollingElement!;
  note.select('line 59.', 'after');
  page.scrollTop = 0;
  expect(captureScrollPosition(note.view)).toEqual({ scroller: page, scrollTop: 0 });
  expect(isCaretInScroller(note.view)).toBe(false);
  restoreScrollPosition(note.view, { scroller: page, scrollTop: 0 });
  expect(isCaretInScroller(note.view)).toBe(true);
});
