/*
 * Opens a note whose second block is long enough to be drawn in several runs, reads from the page
 * where those runs meet, and works at just those places. One test edits there with keys, typing
 * and composition, and compares the text around the caret. It undoes each change before the next
 * case, so that one note and its measured borders serve them all. The other moves the caret across
 * a border with the arrow keys.
 */
import { type OpenNote, openNote } from '@dev/testing/editor';
import { TextSelection } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';

/**
 * Three words with a space as glue give "w0 w1 w2 ". The numbers make each word differ, so a lost
 * or misplaced piece shows in a comparison.
 */
const words = (count: number, glue: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => `w${index}${glue(index)}`).join('');

/** Each is drawn in several runs. */
const TEXTS = {
  'a line without end': words(6_000, () => ' '),
  'lines in one paragraph': words(6_000, (index) => (index % 7 ? ' ' : '\n')),
  links: words(3_000, (index) => (index % 3 ? ' ' : ` [to ${index}](x) `)),
  'lines of code': `\`\`\`\n${words(4_000, (index) => (index % 5 ? ' ' : '\n'))}\n\`\`\``,
  'data in one line': `\`\`\`\n${words(4_000, () => ',')}\n\`\`\``,
};

/** Where its runs meet, as positions in the note. */
function borders({ view }: OpenNote): number[] {
  // The paragraph "before" is child 0, so the long text is child 1.
  const block = view.dom.children[1];
  const host = block?.querySelector('.qv-code-lines') ?? block;
  const slots = Array.from(host?.shadowRoot?.querySelectorAll('slot') ?? []);
  // The first slot has no run before it: three slots give two borders.
  return slots.slice(1).flatMap((slot) => {
    const [first] = slot.assignedNodes();
    return first ? [view.posAtDOM(first, 0)] : [];
  });
}

test.each(Object.entries(TEXTS))('%s: keys change what they should, also where two runs meet', async (_name, text) => {
  const note = await openNote(`before\n\n${text}\n\nafter\n`);
  const { view } = note;
  const places = borders(note);
  // The selection further down reaches from the first border beyond the second.
  expect(places.length).toBeGreaterThan(1);
  const textAt = (from: number, to: number) => view.state.doc.textBetween(from, to, '|', '\n');
  const select = (anchor: number, head = anchor) => {
    view.focus();
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, anchor, head)));
  };

  // One place before the border, the border itself, and two behind it.
  for (const offset of [-1, 0, 1, 6]) {
    const place = (places[0] ?? 0) + offset;
    const { size } = view.state.doc.content;
    const [before, after] = [textAt(place - 20, place), textAt(place, place + 20)];
    for (const [keys, expected] of [
      [['Backspace'], before.slice(0, -1) + after],
      [['Delete'], before + after.slice(1)],
      [['x', 'y', 'Backspace'], `${before}x${after}`],
    ] as const) {
      note.pause();
      select(place);
      for (const key of keys) await note.press(key);
      // The range is as long as the expected text: 39 characters after Backspace end at place +
      // 19, and 41 after "x" at place + 21.
      expect(textAt(place - 20, place + 20 + expected.length - 40)).toBe(expected);
      while (view.state.doc.content.size !== size || textAt(place - 20, place + 20) !== before + after) {
        await note.press('Control+z');
      }
    }
  }

  // From one run into the next but one.
  const [from, to] = [(places[0] ?? 0) - 5, (places[1] ?? 0) + 5] as const;
  for (const replace of [() => note.type('x'), () => note.compose('k', 'ko'), () => note.press('Delete')]) {
    note.pause();
    const { size } = view.state.doc.content;
    const [before, after] = [textAt(from - 20, from), textAt(to, to + 20)];
    select(from, to);
    await replace();
    // What the replacement takes up: 1 for "x", 0 for Delete.
    const written = view.state.selection.head - from;
    expect([textAt(from - 20, from), textAt(from + written, from + written + 20)]).toEqual([before, after]);
    // With 4,010 places selected, typing "x" leaves the note 4,009 smaller.
    expect(view.state.doc.content.size).toBe(size - (to - from) + written);
    while (view.state.doc.content.size !== size) await note.press('Control+z');
  }
  note.close();
});

test.each(Object.entries(TEXTS))('%s: arrows lead from one run into the next, line by line', async (_name, text) => {
  const note = await openNote(`before\n\n${text}\n\nafter\n`);
  const { view } = note;
  const [place = 0] = borders(note);
  const headAfter = async (start: number, key: string) => {
    view.focus();
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, start)).scrollIntoView());
    await note.press(key);
    return view.state.selection.head - start;
  };
  const lineLength = 250;
  for (const offset of [-3, 3]) {
    for (const [key, direction] of [
      ['ArrowDown', 1],
      ['ArrowUp', -1],
      ['Shift+ArrowDown', 1],
      ['Shift+ArrowUp', -1],
    ] as const) {
      // The sign turns a way up into a positive number: 80 places back are -80, times -1.
      const moved = direction * (await headAfter(place + offset, key));
      expect(moved, `${key} from ${offset}`).toBeGreaterThan(0);
      expect(moved, `${key} from ${offset}`).toBeLessThan(lineLength);
    }
  }
  note.close();
});
