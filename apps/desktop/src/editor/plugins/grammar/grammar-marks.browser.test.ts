/*
 * Marks words of an open note as grammar findings and follows the marks through typing, composing,
 * late results, corrections and switching the check off. `openMarked` sets the shared `note` that
 * the helpers work on and that is closed after each test, so it has to run first. Most tests
 * compare the marked elements on the page, and where words change also the note's text.
 */
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { afterEach, expect, test } from 'vitest';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { replaceMisspellingInEditor, replaceWords } from '../../document/words-in-place';
import { setGrammarPhase, useGrammarIssue, useGrammarPhase } from './grammar-check';
import { changeGrammarMarks, clearGrammarMarks, type GrammarMark, grammarMarkAt } from './grammar-marks';

let note: OpenNote;
afterEach(() => note.close());

/** Opens a note and marks these words in it. */
async function openMarked(text: string, ...words: string[]): Promise<void> {
  note = await openNote(text);
  changeGrammarMarks(note.view, { kind: 'set', marks: words.map(markOf) });
}

/**
 * Finds the place by selecting the words, so it moves the selection and needs the note to be open.
 * The words also serve as the id by which a test can resolve the mark.
 */
function markOf(words: string): GrammarMark {
  note.select(words);
  const { from, to } = note.view.state.selection;
  return { id: words, from, to, find: words, replace: 'better', kind: 'grammar', note: `Why not ${words}` };
}

/**
 * A mark that crosses a change of format is drawn in pieces, as `there today` is with its bold
 * first word. That is why some tests join the list.
 */
const marked = () => Array.from(note.view.dom.querySelectorAll('.qv-grammar-issue'), ({ textContent }) => textContent);

function rightClick(element: Element | null | undefined, at: 'start' | 'end' = 'start'): void {
  const { left, right, top, height } = element!.getBoundingClientRect();
  const init = {
    clientX: at === 'start' ? left + 1 : right,
    clientY: top + height / 2,
    bubbles: true,
    cancelable: true,
  };
  const event = new MouseEvent('contextmenu', init);
  element!.dispatchEvent(event);
  // The mark only takes note of the click; the menu that belongs to it must still be able to open.
  expect(event.defaultPrevented).toBe(false);
}

test('a mark moves with its words, and goes with the first letter that changes in them', async () => {
  await openMarked('He have alot of them.\n\nThey was **there** today.\n', 'have', 'alot', 'They was', 'there today');
  expect(marked().join('')).toBe('havealotThey wasthere today');
  note.select('He', 'before');
  await note.type('x ');
  await note.press('Enter');
  // This letter touches the mark's edge but is not part of its words, so the mark stays.
  note.select('have', 'before');
  await note.type('-');
  expect(marked().join('')).toBe('havealotThey wasthere today');

  note.select('al', 'after');
  await note.type('l');
  note.select('They was', 'after');
  await note.press('Backspace');
  expect(marked().join('')).toBe('havethere today');
  note.select('have');
  await note.press('Delete');
  note.select('there');
  // Bold changes the format and no letter, so this mark outlives it.
  await note.press('Control+b');
  expect(marked().join('')).toBe('there today');
});

// Each row holds the texts that the keyboard shows one after another, then the marks that are
// left. `allot` no longer contains `alot`, so that mark goes; `alotss` still begins with it, so
// the mark stays on those four letters.
test.each([
  [['alott', 'allot'], ['more']],
  [['a', 'a lot'], ['more']],
  // The marked words still stand there.
  [
    ['alots', 'alotss'],
    ['alot', 'more'],
  ],
])('a word that is composed over a mark keeps its letters: %j', async (steps, left) => {
  await openMarked('So alot of them and more.\n', 'alot', 'more');
  note.select('alot', 'after');
  for (const [index, step] of steps.entries()) {
    // The range counts characters in the paragraph from 0: `alot` stands at 3 to 7 behind `So `.
    // As a document position its start would be 4. Later steps replace what is being composed.
    await phoneKeyboard.show(step, index === 0 ? { from: 3, to: 7 } : undefined);
  }
  await phoneKeyboard.take(steps.at(-1) ?? '');
  await settled();
  await note.type('!');
  expect([note.text(), marked()]).toEqual([`So ${steps.at(-1)}! of them and more.\n`, left]);
});

test('marks that go while a word is composed leave the word alone', async () => {
  await openMarked('So alot of them.\n', 'alot');
  note.select('alot', 'after');
  await phoneKeyboard.show('s');
  // Happens between two steps of the composition, when redrawing the word could cut it short or
  // double its letters.
  clearGrammarMarks(note.view);
  await phoneKeyboard.show('so');
  await phoneKeyboard.take('so');
  await settled();
  expect([note.text(), marked()]).toEqual(['So alotso of them.\n', []]);
});

test('results that come late are left out where other words stand by now', async () => {
  await openMarked('One two three.\n');
  // Measured before the insertion: `two` is at 5 to 8 now, but with the `x` in front that range
  // holds a blank and `tw`.
  const late = markOf('two');
  const { tr } = note.view.state;
  note.view.dispatch(tr.insertText('x', 1));
  // `three` is measured after the insertion and fits. The range from 90 to 99 lies beyond the end
  // of the note and has to be left out without an error.
  changeGrammarMarks(note.view, { kind: 'set', marks: [late, markOf('three'), { ...late, from: 90, to: 99 }] });
  expect(marked()).toEqual(['three']);
  changeGrammarMarks(note.view, { kind: 'resolve', id: 'three' });
  expect(marked()).toEqual([]);
});

test('a right click on a mark tells what it is about, also at its very end, and one beside it tells nothing', async () => {
  await openMarked('So alot of them.\n\nOther\n', 'alot');
  rightClick(note.view.dom.querySelector('p:last-child'));
  expect(useGrammarIssue.getState()).toBeNull();
  for (const at of ['start', 'end'] as const) {
    rightClick(note.view.dom.querySelector('.qv-grammar-issue'), at);
    expect(useGrammarIssue.getState()).toMatchObject({
      issueId: 'alot',
      original: 'alot',
      note: 'Why not alot',
      from: 4,
    });
    // Emptied so that the second click can't pass with what the first one left.
    useGrammarIssue.setState(null, true);
  }
});

test('switching the check off takes the marks away for good', async () => {
  // The check has to be on first, because only the change from on to off calls back.
  useSettingsStore.setState({ grammarCheck: true });
  await openMarked('So alot.\n', 'alot');
  setGrammarPhase('done', 1);
  useSettingsStore.setState({ grammarCheck: false });
  expect([marked(), useGrammarPhase.getState()]).toMatchObject([[], { phase: 'idle', count: 0 }]);
  useSettingsStore.setState({ grammarCheck: true });
  // Position 5 lies within `alot`, which starts at 4, so a mark that had come back would be found
  // here.
  expect(grammarMarkAt(note.view.state, 5)).toBeUndefined();
  useSettingsStore.setState({ grammarCheck: false });
});

test('a correction keeps the format of its words and is one step to undo', async () => {
  await openMarked('The [teh](https://a.org) and [[Plan]]teh, tehran.\n', 'teh');
  const { view } = note;
  // `doc` is the document in which the place was found; by default that is the present one.
  const correct = (place: number, doc = view.state.doc) => replaceMisspellingInEditor(view, place, 'teh', 'the', doc);
  const before = view.state.doc;
  note.select('tehran', 'after');
  await note.type('s');
  // The place comes from the document before the `s` was typed, so it is refused, although `teh`
  // still stands at 5.
  expect(correct(5, before)).toBe(false);
  expect(correct(5)).toBe(true);
  expect([note.text(), marked()]).toEqual(['The [the](https://a.org) and [[Plan]]teh, tehrans.\n', []]);
  await note.type('!');
  await note.press('Control+z');
  // The first undo takes back the `!` and this one the correction. The `s` typed earlier stays, so
  // the correction is a step of its own.
  await note.press('Control+z');
  expect(note.text()).toBe('The [teh](https://a.org) and [[Plan]]teh, tehrans.\n');

  // The caret stands at the end of `teh` here, which finds the word as well as its start does.
  note.select(', ', 'before');
  expect(correct(view.state.selection.from)).toBe(true);
  // In `tehrans` the letters `teh` are only the beginning of a longer word, so nothing is
  // replaced.
  note.select('hrans', 'before');
  expect(correct(view.state.selection.from)).toBe(false);
  // Positions 1 to 5 hold `The ` with its blank, the words expected there; an empty replacement
  // deletes them.
  expect(replaceWords(view, { from: 1, to: 5 }, 'The ', '')).toBe(true);
  expect(note.text()).toBe('[teh](https://a.org) and [[Plan]]the, tehrans.\n');
});
