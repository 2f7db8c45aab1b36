/*
 * Opens a note with office anchors in an editor, edits it by keys, phone input, paste and undo,
 * and compares its Markdown and anchors with what they were. Fixed cases pin single edits; two
 * seeded random walks then mix such edits and look at the anchors after each step. The tests share
 * one notifications store, and the plugin's module remembers the time of its last notice.
 */
import { type OpenNote, openNote, pasteData, phoneKeyboard } from '@dev/testing/editor';
import { TextSelection } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const HASH = 'a'.repeat(64);
const link = (anchor: string) => `[](quenvarlis-office:${anchor})`;
const source = (id: number, text: string) => `${link(`p:${id}`)}${text}${link(`end:${id}`)}`;
const bold = `${link(`mark:1:0:bold:start:${HASH}`)}**bold**${link(`mark:1:0:bold:end:${HASH}`)}`;

/**
 * 'own line' has no anchors, so edits there are left to the editor. Id 2 is an empty source
 * paragraph: its two anchors touch.
 */
const NOTE = [
  link(`blocks:b-1:${HASH}`),
  `# ${source(0, 'Title')}`,
  source(1, `plain ${bold} text`),
  source(2, ''),
  'own line',
  `- ${source(3, 'item')}\n- ${source(4, 'other item')}`,
  `| ${source(5, 'head')} | ${source(6, 'er')} |\n| --- | --- |\n| ${source(7, 'left')} | ${source(8, 'right')} |`,
  `${source(9, 'last')}\n`,
].join('\n\n');

/** The anchors in their order, each textblock with its own. */
function anchors({ view }: OpenNote): string[] {
  // The values of one textblock form one string, so an anchor that slips into the next block shows
  // even where the order stays the same. Textblocks without anchors leave no entry.
  const found: string[] = [];
  view.state.doc.descendants((node) => {
    if (!node.isTextblock) return true;
    const values = node.children.flatMap(({ type, attrs }) => (type.name === 'office_anchor' ? [attrs['value']] : []));
    if (values.length > 0) found.push(values.join(' '));
    return false;
  });
  return found;
}

beforeEach(() => useNotificationsStore.getState().clear());

const notices = () => useNotificationsStore.getState().items.map(({ context }) => context);

test('a note with anchors is what it was, and takes words between them', async () => {
  const note = await openNote(NOTE);
  expect(note.text()).toBe(NOTE);
  note.select('plain', 'after');
  await note.type('er');
  expect(note.text()).toBe(NOTE.replace('plain', 'plainer'));
  note.close();
});

// Backspace steps over the closing anchor of the bold word and takes the 'd', Delete over the
// opening one and takes the 'b'.
test.each([
  ['Enter breaks the line', 'plain', 'after', 'Enter', '[](quenvarlis-office:p:1)plain\\\n[]('],
  ['Backspace passes the anchor of a format', ' text', 'before', 'Backspace', '**bol**'],
  ['Delete passes the anchor of a format', 'plain ', 'after', 'Delete', '**old**'],
] as const)('in a source paragraph %s', async (_name, words, place, key, expected) => {
  const note = await openNote(NOTE);
  const before = anchors(note);
  note.select(words, place);
  await note.press(key);
  expect(note.text()).toContain(expected);
  expect(anchors(note)).toEqual(before);
  expect(notices()).toEqual([]);
  note.close();
});

// ' text' has five characters, so the sixth ArrowLeft from the end passes the anchor and the 'd'
// together. A stop at the anchor would put the word behind the 'd'.
test.each([
  [['Home'], `${link('p:1')}wordplain`],
  [['End'], `textword${link('end:1')}`],
  [['ArrowUp'], `${link('p:0')}wordTitle`],
  [['ArrowDown'], `${link('p:2')}word${link('end:2')}`],
  [['End', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft'], '**bolwordd**'],
])('a phone writes a word once, between the anchors, behind %j', async (keys, expected) => {
  const note = await openNote(NOTE);
  note.select('plain', 'before');
  for (const key of keys) await note.press(key);
  await note.compose('w', 'wo', 'word');
  expect(note.text()).toContain(expected);
  note.close();
});

test('what would join source paragraphs changes nothing, and one notice says so', async () => {
  // The frozen clock keeps all four refusals within one notice pause, and 1e9 lies far past
  // earlier notices, so the first is shown. The plugin keeps that time: a later test that expects
  // a notice needs a clock beyond it.
  vi.spyOn(performance, 'now').mockReturnValue(1e9);
  const note = await openNote(NOTE);
  note.select('other', 'before');
  await note.press('Backspace');
  note.select('item', 'after');
  await note.press('Delete');
  note.selectThrough('Title', 'text');
  await note.type('x');
  await note.press('Control+x');
  expect(note.text()).toBe(NOTE);
  expect(notices()).toEqual(['editor.officeBoundary']);
  vi.restoreAllMocks();
  note.close();
});

test('lines that are pasted stay in the source paragraph, and a copy has no anchors', async () => {
  const note = await openNote(NOTE);
  note.select('last', 'after');
  // The plain text is taken, not the HTML: its last line break is trimmed, and the one between the
  // lines becomes a hard break, as a second paragraph would part the source paragraph.
  pasteData(note, { 'text/plain': ' one\r\ntwo\n', 'text/html': '<p> one</p><p>two</p>' });
  expect(note.text()).toContain(`last one\\\ntwo${link('end:9')}`);
  note.selectThrough('other', 'item');
  note.selectThrough('plain', 'text');
  await note.press('Control+c');
  note.select('own line', 'after');
  await note.press('Control+v');
  expect(note.text()).toContain('\n\nown lineplain **bold** text\n\n');
  note.close();
});

// Bringing anchors back fails the comparison of anchors, so this undo gets through only as a
// change of the whole note.
test('the app may put another text in the place of the note, and undo brings the old one back', async () => {
  const note = await openNote(NOTE);
  note.handle.setBodyMarkdown('new\n');
  expect(note.text()).toBe('new\n');
  note.handle.undo();
  expect(note.text()).toBe(NOTE);
  note.close();
});

const KEYS =
  'Enter Enter Shift+Enter Control+Enter Backspace Backspace Delete Delete Control+Backspace Control+Delete Tab Shift+Tab ' +
  'Control+x Control+c Control+v Control+v Control+a Control+z Control+z Control+z Control+y Control+b Alt+ArrowUp ' +
  'Alt+ArrowDown ArrowLeft ArrowRight Home End';

const ACTS: Readonly<Record<string, (note: OpenNote) => unknown>> = {
  type: (note) => note.type('w x'),
  compose: (note) => note.compose('wo', 'word'),
  'a phone erases': () => phoneKeyboard.erase(),
  'a phone breaks the line': () => phoneKeyboard.breakLine(),
  'paste lines': (note) => pasteData(note, { 'text/plain': 'one\n\ntwo' }),
  'paste blocks': (note) => pasteData(note, { 'text/html': '<h2>one</h2><ul><li>two</li></ul>', 'text/plain': '' }),
  'paste cells': (note) => pasteData(note, { 'text/html': '<table><tr><td>1</td><td>2</td></tr></table>' }),
  ...Object.fromEntries(KEYS.split(' ').map((key) => [key, (note: OpenNote) => note.press(key)])),
};

/**
 * Keys are drawn from both lists, which makes repeated ones likelier: 'Control+z' stands there
 * four times, 'Home' twice. Without an anchor the act starts from the selection that the last one
 * left.
 */
const step = fc.record({
  act: fc.constantFrom(...Object.keys(ACTS), ...KEYS.split(' ')),
  anchor: fc.option(fc.nat(999)),
  head: fc.option(fc.nat(999)),
});

test.each([1, 2])('no key, paste or undo moves an anchor: walk %i', async (seed) => {
  const note = await openNote(NOTE);
  const before = anchors(note);
  const taken: string[] = [];
  for (const { act, anchor, head } of fc.sample(step, { numRuns: 70, seed })) {
    const { doc, tr } = note.view.state;
    // A share of the note as it is now: 500 in a note of size 200 is position 100. It may fall
    // between blocks, from where TextSelection.between finds a place in text.
    const placeOf = (share: number) => doc.resolve(Math.floor((share / 1_000) * doc.content.size));
    if (anchor !== null) {
      const selection = TextSelection.between(placeOf(anchor), placeOf(head ?? anchor));
      note.view.dispatch(tr.setSelection(selection));
    }
    const { from, to } = note.view.state.selection;
    taken.push(`${act} at ${from} to ${to}`);
    await ACTS[act]?.(note);
    expect(anchors(note), taken.join('\n')).toEqual(before);
  }
  // Taken before the undoing, which goes back to the start; the reopened note below must show that
  // the edited Markdown still holds the anchors.
  const written = note.text();
  for (let count = 0; count < 200; count += 1) note.handle.undo();
  expect(note.text(), taken.join('\n')).toBe(NOTE);
  note.close();
  const again = await openNote(written);
  expect(anchors(again), again.text()).toEqual(before);
  again.close();
});
